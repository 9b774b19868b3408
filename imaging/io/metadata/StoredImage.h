// The stored image data of a file, which writing metadata leaves alone.
#pragma once

#include "platform/FileId.h"

#include <QByteArray>

class QFile;
class TSafeFile;

// Their length and a digest of parts of them; empty when the file can't be read. It takes a moment for any size. Of
// formats whose metadata aren't told apart, and of files with several pages, everything counts.
QByteArray StoredImageOf(QFile& file); // which it opens if nobody has
// Whether it begins with data that were read of a file which was still being copied. A few thousand bytes don't tell.
bool IEContinuesImage(QFile& file, const QByteArray& begun);

// What a save has put there, whatever others do to the file from then on: on a slow disk the save ends later.
struct TIESavedFile
{
    TFileStamp Stamp;
    QByteArray ImageData; // as above; of films it isn't noted
};
[[nodiscard]] bool IECommit(TSafeFile& file, TIESavedFile& saved);
