// An image as GIF files hold it: indexes into at most 256 colours, one of which may be none.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Progress.h"

class TIOParams;

class TIEGIFImage
{
public:
    // With params.BitsPerSample. An image of more than two colours becomes black and white if that is 1 and
    // `mayLoseColors` is set, and has 8 bits otherwise.
    TIEGIFImage(const TIEBitmap& bitmap, const TIOParams& params, bool mayLoseColors);

    int Bits() const { return fBits; } // for each pixel, 1 to 8
    bool HasTransparency() const { return fTransparentIndex >= 0; }
    int NearestIndex(TRGB color) const;
    void PutTable(QIODevice& stream, const TProgressRec& progress) const;
    // With what says how long and where it is shown.
    void PutFrame(QIODevice& stream, const TIOParams& params, bool withTable, TProgressRec& progress) const;

private:
    bool TakeTwoColors(const TIEBitmap& bitmap, bool mayLoseColors);
    bool TakeIndexes(const TIEBitmap& bitmap, int colors);
    void TakeColors(const TIEBitmap& bitmap, int colors);

    TIEBitmap fIndexes; // ie8p
    int fBits;
    int fTransparentIndex = -1;
};
