#include "suite/metadata/PictureFile.h"

#include "imaging/io/metadata/StoredImage.h"
#include "platform/FileToRead.h"
#include "platform/SeekableFile.h"
#include "platform/Volumes.h"

#include <QFileInfo>

TPictureFile::TPictureFile(const QString& path, const TIESavedFile& saved)
    : fWatch(path.isEmpty() ? nullptr : WatchNames({ path }))
    , fMoves(MovedFiles().Count())
    , fStamp(saved.Stamp)
    , fImageData(saved.ImageData)
{
    SetPath(path);
    if (path.isEmpty() || !fImageData.isEmpty())
        return;
    TIEFileToRead file(path);
    fImageData = StoredImageOf(file);
    if (fStamp.Size < 0)
        fStamp = IEStampOfOpened(file);
}

TPictureFile TPictureFile::With(const QString& path, const std::function<TFileStamp()>& read)
{
    TPictureFile file(path);
    if (const TFileStamp opened = read(); opened.Size >= 0 && !opened.IsOfSameFile(file.fStamp))
        file.fImageData.clear();
    return file;
}

bool TPictureFile::IsUntouched() const
{
    return !fImageData.isEmpty() && VolumeAnswers(fPath) && IEStampOfFile(fPath) == fStamp;
}

bool TPictureFile::IsFolderThere() const
{
    return ::IsFolderThere(QFileInfo(fPath).path())
        && (MountPointOf(fPath).size() >= fMountPoint.size() || IsIn(fPath)); // some are mounted when they are used
}

void TPictureFile::SetPath(const QString& path)
{
    fPath = path;
    fMountPoint = path.isEmpty() ? QString() : MountPointOf(path);
}

bool TPictureFile::IsIn(const QString& path, bool mayHaveGrown) const
{
    QFile opened(path), file(path), grown(path); // what a network drive tells of others may be outdated
    return !fImageData.isEmpty() && VolumeAnswers(path) && opened.open(QIODevice::ReadOnly)
        && (IEStampOfFile(opened.handle()) == fStamp || StoredImageOf(file) == fImageData
            || (mayHaveGrown && IEContinuesImage(grown, fImageData)));
}

// Moves that were done before the picture was read, or found, don't concern it.
bool TPictureFile::Follow(const TFileMoves& moves)
{
    const qint64 told = MovedFiles().CountTold();
    const QString moved = NewPath(fPath, moves.last(std::clamp<qint64>(told - fMoves, 0, moves.size())));
    fMoves = std::max(fMoves, told);
    if (moved == fPath || IsIn(fPath))
        return false;
    SetPath(moved);
    return true;
}

bool TPictureFile::Find(bool mayHaveGrown)
{
    if (IsIn(fPath, mayHaveGrown))
        return true;
    const TFileMoves moves = MovedFiles().Since(fMoves);
    const QString path = NewPath(fPath, moves);
    if (path == fPath || !IsIn(path, mayHaveGrown))
        return false;
    SetPath(path);
    fMoves += moves.size();
    return true;
}
