#include "imaging/processing/analysis/Sample.h"

#include "imaging/processing/pixels/PixelMaps.h"

TIEBitmap IESampleOf(const TIEBitmap& bitmap)
{
    constexpr int Bands = 12, BandHeight = 16;
    const int height = std::min(bitmap.Height(), Bands * BandHeight);
    const int lastBand = std::max(bitmap.Height(), Bands * BandHeight) - BandHeight;
    TIEBitmap sample = IEWorkBitmapLike(bitmap, bitmap.Width(), height);
    for (int y = 0; y < height; ++y) {
        const int row = y / BandHeight * lastBand / (Bands - 1) + y % BandHeight;
        std::copy_n(bitmap.Scanline(row), bitmap.RowLen(), sample.Scanline(y));
    }
    return sample;
}
