// What a record's resolution says of a picture's shape. It is that of the picture as it was read.
#pragma once

#include <QSize>

class TIOParams;
struct TIEPictureChange;

// The file itself says that its pixels are plainly wider than high, or the other way round, as those of faxes are.
// More than 10 : 1 is taken for a mistake.
bool IEHasOblongPixels(const TIOParams& params);
// To the last pixel, also where they are nearly square. No side becomes smaller.
QSize IESizeInSquarePixels(QSize size, const TIOParams& params);

void IETurnResolution(TIOParams& params); // by 90 degrees
bool IELiesOnItsSide(const TIEPictureChange& change);
QSize IEResolutionAfter(const TIEPictureChange& change, const TIOParams& params); // of the present picture
