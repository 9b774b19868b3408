// What an XMP packet says of a picture follows the picture, or goes.
#pragma once

#include <QByteArray>
#include <QSize>

class TIEBitmap;
struct TIEPictureChange;

// `size` and `orientation` are those of the picture that is written, which `picture` may show smaller. What the packet
// tells of data behind the picture in its old file goes in any case.
QByteArray IETrueXMP(
    const QByteArray& packet, const TIEPictureChange& change, QSize size, int orientation, const TIEBitmap& picture);
