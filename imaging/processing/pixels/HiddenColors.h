// Keeps the colours beneath transparent pixels out of what looks at a pixel's neighbours or counts pixels.
#pragma once

#include "imaging/bitmap/Bitmap.h"

class TIEHiddenColors
{
public:
    // Gives transparent pixels the colours of the visible ones next to them, or their mean farther away. Nothing where
    // all or none can be seen, or where the format has no levels to mix.
    explicit TIEHiddenColors(TIEBitmap& bitmap);
    // Gives them this colour, for what is drawn with soft edges.
    TIEHiddenColors(TIEBitmap& bitmap, TColor color);

    // Puts the old colours back beneath what is still transparent, unless the image got another size or format.
    void PutBack();

private:
    bool Keep(); // false where there is nothing to cover

    TIEBitmap& fBitmap;
    TIEBitmap fBefore, fWeights;
};
