// What an XMP packet says of a picture follows the picture, or goes.
#pragma once

#include <QByteArray>
#include <QSize>

struct TIEPictureChange;

// `size` and `orientation` are those of the picture that is written. What the packet tells of data behind the picture
// in its old file goes in any case.
QByteArray IETrueXMP(const QByteArray& packet, const TIEPictureChange& change, QSize size, int orientation);
