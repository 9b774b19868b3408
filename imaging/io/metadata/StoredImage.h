// The stored image data of a file, which writing metadata leaves alone.
#pragma once

#include <QByteArray>

class QFile;

// Their length and a digest of parts of them; empty when the file can't be read. It takes a moment for any size. Of
// formats whose metadata aren't told apart, and of files with several pages, everything counts.
QByteArray StoredImageOf(QFile& file); // which it opens
