// A transition between two pictures, of which any frame can be drawn.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/ResampleFilter.h"

// The values 1 to TransitionStyleCount are the styles of TransitionEffects.h.
enum TIETransitionType : uint8_t { iettNone = 0, iettCrossDissolve = 177, iettPanZoom = 250 };
enum TIETransitionTiming : uint8_t {
    iettLinear,
    iettExponential, // slow at first
    iettLogarithmic // slow at the end
};

struct TIETransitionParams
{
    TIETransitionTiming Timing = iettLinear;
    int PanZoomSmoothing = 255; // the opacity with which a frame is laid over the one before
    TResampleFilter PanZoomFilter = rfFastLinear;
};

class TIETransitionEffects
{
public:
    explicit TIETransitionEffects(TIETransitionType transition); // raises for a value that names no effect

    TIETransitionParams Params;

    // Of pan-and-zoom. What the rectangles cover beyond the full image is background; an empty one is the whole image.
    TIEBitmap FullImage;
    QRect StartRect, EndRect;
    TColor Background = clBlack;

    void PrepareBitmap(const TIEBitmap& source, const TIEBitmap& target); // both of the frames' size
    [[nodiscard]] QImage CreateBitmap(double progress); // 0 to 100

private:
    QImage PanZoomFrame(double share);

    TIETransitionType fTransition;
    uint32_t fSeed;
    QImage fSource, fTarget, fLastFrame;
};
