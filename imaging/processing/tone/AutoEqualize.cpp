#include "imaging/processing/tone/AutoEqualize.h"

#include "imaging/processing/analysis/Histogram.h"
#include "imaging/processing/pixels/Neighbourhood.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <numeric>

namespace {

// For each level, the first and the last of those that it is spread over.
struct TSpread
{
    TIELevelTable Left, Right;

    explicit TSpread(const TIEBitmap& bitmap)
    {
        const TIEGrayHistogram histogram = IEGetGrayHistogram(bitmap);
        const double share = std::accumulate(histogram.begin(), histogram.end(), 0.0) / 256;
        int level = 0;
        double waiting = 0;
        for (size_t i = 0; i < 256; ++i) {
            Left[i] = IELimit255(level);
            for (waiting += double(histogram[i]); waiting > share; waiting -= share)
                ++level;
            Right[i] = IELimit255(level);
        }
    }
};

void AverageOfNine(const uint8_t* const* rows, uint8_t* average, int length)
{
    IERunVectorised([above = rows[-1], row = rows[0], below = rows[1], average, length] {
        const auto column = [&](int i) { return above[i] + row[i] + below[i]; };
        for (int i = 0; i < length; ++i)
            average[i] = uint8_t(uint16_t(column(i - 3) + column(i) + column(i + 3)) / uint16_t(9));
    });
}

} // namespace

void IEHistAutoEqualize(TIEBitmap& bitmap, const TIEArea& area, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception({ ie24RGB }))
        return;
    const TSpread spread(bitmap);
    const TIEGrayWeights gray;
    IEFilterRows(bitmap, area, 1, 1, onProgress, [&](const uint8_t* const* rows, uint8_t* result, int width) {
        AverageOfNine(rows, result, 3 * width);
        const auto* pixels = reinterpret_cast<const TRGB*>(rows[0]);
        auto* averages = reinterpret_cast<TRGB*>(result);
        for (int x = 0; x < width; ++x) {
            const TRGB pixel = pixels[x];
            const int left = spread.Left[gray(pixel)], right = spread.Right[gray(pixel)], around = gray(averages[x]);
            if (left != right && around >= left && around <= right)
                continue;
            const TIELevelTable& table = left != right && around > right ? spread.Right : spread.Left;
            averages[x] = { table[pixel.b], table[pixel.g], table[pixel.r] };
        }
    });
}
