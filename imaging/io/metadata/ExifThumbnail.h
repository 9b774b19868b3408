// The small image that an EXIF block carries in its second directory.
#pragma once

#include <QByteArray>

class TIEBitmap;
class TIETIFFIFDReader;
class TIOParams;

// Decodes the image of a directory, which may be JPEG or plain RGB, and gives the JPEG data where there is some. Larger
// images than 1024 pixels either way are no thumbnails.
bool IEReadThumbnail(const TIETIFFIFDReader& directory, TIEBitmap& bitmap, QByteArray& jpeg);

// The record's thumbnail as it has to be stored beside its orientation: the data that was read, as long as the picture
// is the same, so that it isn't compressed again with each change of the metadata. Empty when there is none.
QByteArray IEStoredThumbnail(const TIOParams& params);
