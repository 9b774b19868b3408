// Keeps the colours beneath transparent pixels out of what looks at a pixel's neighbours or counts pixels.
#pragma once

#include "imaging/bitmap/Bitmap.h"

// What becomes of them in an operation.
enum TIEHiddenPixels : uint8_t {
    iehpInStep, // the same as of the rest, for when they are uncovered: it changes each pixel by itself, or weighs what
                // it mixes by alpha
    iehpCovered, // it chooses among pixels or counts them, and shall not see these
    iehpFaintToo // it compares pixels with their neighbours, and sees faint ones only as far as they show
};

class TIEHiddenColors
{
public:
    // Gives transparent pixels the colours of the visible ones next to them, or their mean farther away; on demand also
    // those that show less than their neighbours, as far as they do. Nothing where everything is opaque, or where the
    // format has no levels to mix.
    explicit TIEHiddenColors(TIEBitmap& bitmap, TIEHiddenPixels covers = iehpCovered);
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
