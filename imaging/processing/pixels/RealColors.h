// For long formulas in floating point. A loop from bytes to bytes would work on 32 pixels at once, far more numbers
// than there are registers; so the levels are widened, worked on and narrowed in loops of their own.
#pragma once

#include "imaging/bitmap/HueModels.h"
#include "imaging/processing/pixels/NearLevel.h"
#include "imaging/processing/pixels/PixelMaps.h"

// `map(TLevels<Real>)` gets levels from 0 to 255 and answers the new ones, within the range of int; they are rounded
// and limited. Floats are twice as fast as doubles. Like that of IEMapColors it captures numbers by value. A piece of a
// row is passed over where `mayChange(blue, green, red)` says no for all its pixels.
template <typename Real = double, typename Map, typename Test = decltype([](int, int, int) { return true; })>
void IEMapRealColors(
    TIEBitmap& bitmap, const TIEArea& area, const TIEProgressEvent& onProgress, const Map& map, Test mayChange = {})
{
    static constexpr int Piece = 512;
    IEForColorRows(bitmap, area, onProgress, [&](auto* row, int width, int) {
        for (int first = 0; first < width; first += Piece)
            IERunVectorised([pixels = row + first, count = IELower(Piece, width - first), map, mayChange] {
                int blue[Piece], green[Piece], red[Piece], changing = 0;
                for (int x = 0; x < count; ++x) {
                    blue[x] = pixels[x].b;
                    green[x] = pixels[x].g;
                    red[x] = pixels[x].r;
                    changing |= int(mayChange(blue[x], green[x], red[x]));
                }
                if (!changing)
                    return;
                for (int x = 0; x < count; ++x) {
                    const TLevels<Real> color = map(TLevels<Real> { Real(blue[x]), Real(green[x]), Real(red[x]) });
                    blue[x] = IERoundBounded(color.b);
                    green[x] = IERoundBounded(color.g);
                    red[x] = IERoundBounded(color.r);
                }
                for (int x = 0; x < count; ++x) {
                    pixels[x].b = IELimit255(blue[x]);
                    pixels[x].g = IELimit255(green[x]);
                    pixels[x].r = IELimit255(red[x]);
                }
            });
    });
}
