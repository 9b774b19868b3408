#include "suite/metadata/PictureFile.h"

#include "suite/metadata/StoredImage.h"

#include <QFile>

#include <dirent.h>

TPictureFile::TPictureFile(const QString& path)
    : fPath(path)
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

// Moves that were done before the picture was read don't concern it.
bool TPictureFile::Follow(const TFileMoves& moves)
{
    const QString moved = NewPath(fPath, moves);
    if (moved == fPath || IsIn(fPath))
        return false;
    fPath = moved;
    return true;
}

bool TPictureFile::Find()
{
    if (IsIn(fPath))
        return true;
    const QByteArray folder = QFile::encodeName(fPath.left(fPath.lastIndexOf('/') + 1));
    DIR* const stream = fImageData.isEmpty() ? nullptr : opendir(folder.constData());
    if (!stream)
        return false;
    const auto close = qScopeGuard([stream] { closedir(stream); });
    while (const dirent* item = readdir(stream))
        if (const QByteArray path = folder + item->d_name;
            item->d_ino == fStamp.File && IEStampOfFile(path) == fStamp) {
            fPath = QFile::decodeName(path);
            return true;
        }
    return false;
}
