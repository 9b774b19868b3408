// Keeps the colours beneath transparent pixels out of what looks at a pixel's neighbours or counts pixels.
#pragma once

#include "imaging/bitmap/Bitmap.h"

class TIEHiddenColors
{
public:
    enum TCovers : bool { HiddenOnly, FaintToo };

    // Gives transparent pixels the colours of the visible ones next to them, or their mean farther away; on demand also
    // those that show less than their neighbours, as far as they do. Nothing where everything is opaque, or where the
    // format has no levels to mix.
    explicit TIEHiddenColors(TIEBitmap& bitmap, TCovers covers = HiddenOnly);
    // Gives them this colour, for what is drawn with soft edges.
    TIEHiddenColors(TIEBitmap& bitmap, TColor color);

    // Puts the old colours back beneath what is still transparent, and what was special about faint pixels, unless the
    // image got another size or format.
    void PutBack();

private:
    bool Keep(); // false where there is nothing to cover

    TIEBitmap& fBitmap;
    TIEBitmap fBefore, fAlpha, fCovered;
};
