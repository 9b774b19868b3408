// What an XMP packet says of a picture follows the picture, or goes.
#pragma once

#include <QByteArray>
#include <QSize>

class TIEBitmap;
class TIEPeople;
class TIOParams;
struct TIEPictureChange;

// Whoever has read a picture calls this, so that a later save knows which faces are still to be recognised.
void IERememberFaces(TIOParams& params, const TIEBitmap& picture);
bool IENamesFaces(const TIOParams& params);
// The camera's own list of faces stays only where they were. False when somebody can't be recognised any more.
bool IEKeepMakersFaces(TIOParams& record, const TIEPictureChange& change, QSize size, const TIEBitmap& picture);

// A packet of the record's. `size` is that of the picture that is written, which `picture` may show smaller. What the
// packet tells of data behind the picture in its old file goes in any case. `people` learns who has a region.
QByteArray IETrueXMP(const QByteArray& packet, const TIOParams& record, const TIEPictureChange& change, QSize size,
    const TIEBitmap& picture, TIEPeople& people);
