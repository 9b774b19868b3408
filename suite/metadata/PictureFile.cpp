#include "suite/metadata/PictureFile.h"

#include "suite/metadata/StoredImage.h"

TPictureFile::TPictureFile(const QString& path)
    : fPath(path)
    , fWatch(path.isEmpty() ? nullptr : WatchNames({ path }))
    , fMoves(MovedFiles().Count())
    , fStamp(IEStampOfFile(path))
    , fImageData(path.isEmpty() ? QByteArray() : StoredImageOf(path))
{ }

bool TPictureFile::IsUntouched() const
{
    return !fImageData.isEmpty() && IEStampOfFile(fPath) == fStamp;
}

bool TPictureFile::IsIn(const QString& path) const
{
    return !fImageData.isEmpty() && (IEStampOfFile(path) == fStamp || StoredImageOf(path) == fImageData);
}

// Moves that were done before the picture was read, or found, don't concern it.
bool TPictureFile::Follow(const TFileMoves& moves)
{
    const qint64 told = MovedFiles().CountTold();
    const QString moved = NewPath(fPath, moves.last(std::clamp<qint64>(told - fMoves, 0, moves.size())));
    fMoves = std::max(fMoves, told);
    if (moved == fPath || IsIn(fPath))
        return false;
    fPath = moved;
    return true;
}

bool TPictureFile::Find()
{
    if (IsIn(fPath))
        return true;
    const TFileMoves moves = MovedFiles().Since(fMoves);
    const QString path = NewPath(fPath, moves);
    if (path == fPath || !IsIn(path))
        return false;
    fPath = path;
    fMoves += moves.size();
    return true;
}
