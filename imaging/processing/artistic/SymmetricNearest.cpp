#include "imaging/processing/artistic/SymmetricNearest.h"

#include "imaging/bitmap/Vectorise.h"
#include "imaging/processing/pixels/Plane.h"

#include <vector>

namespace {

constexpr int LargestRadius = 2048; // the sums have 32 bits

// Pixels as 0xRRGGBB, so that vectors load and choose them whole.
int Red(int32_t pixel)
{
    return pixel >> 16;
}
int Green(int32_t pixel)
{
    return pixel >> 8 & 255;
}
int Blue(int32_t pixel)
{
    return pixel & 255;
}

// The red-mean distance: red counts more among reds, blue more elsewhere.
inline int Distance(int32_t a, int32_t b)
{
    const int mean = (Red(a) + Red(b)) >> 1;
    const int red = Red(a) - Red(b), green = Green(a) - Green(b), blue = Blue(a) - Blue(b);
    return ((512 + mean) * red * red >> 8) + 4 * green * green + ((767 - mean) * blue * blue >> 8);
}

IE_VECTORISED
void AddNearer(const int32_t* middle, ptrdiff_t offset, int width, int* __restrict blues, int* __restrict greens,
    int* __restrict reds)
{
    for (int x = 0; x < width; ++x) {
        const int32_t before = middle[x - offset], after = middle[x + offset];
        const int32_t nearer = Distance(middle[x], before) < Distance(middle[x], after) ? before : after;
        blues[x] += Blue(nearer);
        greens[x] += Green(nearer);
        reds[x] += Red(nearer);
    }
}

} // namespace

void IESymmetricNearestNeighbour(TIEBitmap& bitmap, int radius, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception(ie24RGB, 6060128) || bitmap.IsEmpty() || radius <= 0)
        return;
    radius = std::min(radius, LargestRadius);
    const int width = bitmap.Width();
    TIEPlane<int32_t> padded(width + 2 * radius, bitmap.Height() + 2 * radius);
    IEForRows(padded.Area(), {}, [&](int y) { // beyond its edges the picture repeats them
        const TRGB* pixels = bitmap.Scanline<TRGB>(std::clamp(y - radius, 0, bitmap.Height() - 1));
        int32_t* row = padded[y];
        std::transform(
            pixels, pixels + width, row + radius, [](TRGB color) { return color.r << 16 | color.g << 8 | color.b; });
        std::fill_n(row, radius, row[radius]);
        std::fill_n(row + radius + width, radius, row[radius + width - 1]);
    });
    IEForRows(TIEArea::Of(bitmap), onProgress, [&](int y) {
        std::vector<int> sums(3 * size_t(width));
        int *blues = sums.data(), *greens = blues + width, *reds = greens + width;
        for (int dy = 0; dy <= radius; ++dy)
            for (int dx = dy == 0 ? 0 : -radius; dx <= radius; ++dx)
                AddNearer(padded[y + radius] + radius, ptrdiff_t(dy) * padded.Width() + dx, width, blues, greens, reds);
        IERunVectorised([=, levels = bitmap.Scanline(y), pairs = 1 + 2.0 * radius * (radius + 1)] {
            for (int x = 0; x < width; ++x) {
                levels[3 * x] = uint8_t(int(blues[x] / pairs + 0.5));
                levels[3 * x + 1] = uint8_t(int(greens[x] / pairs + 0.5));
                levels[3 * x + 2] = uint8_t(int(reds[x] / pairs + 0.5));
            }
        });
    });
}
