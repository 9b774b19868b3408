#include "imaging/processing/filters/Sharpen.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/filters/GaussianBlur.h"
#include "imaging/processing/pixels/ColumnSums.h"
#include "imaging/processing/pixels/NearLevel.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>

namespace {

TIEArea Around(const TIEArea& area, int margin, const TIEBitmap& bitmap)
{
    return TIEArea { area.x1 - margin, area.y1 - margin, area.x2 + margin, area.y2 + margin }.ClippedTo(bitmap);
}

// Sharpens rows of one source from the top down. All its rows of numbers have one for each byte of a pixel.
class TRowSharpener
{
public:
    TRowSharpener(const TIEBitmap& source, int half)
        : fSource(source)
        , fHalf(half)
        , fStep(source.BitCount() / 8)
        , fMargin(std::min(half, source.Width()) * fStep)
        , fColumns(source)
        , fBefore(size_t((source.Width() + 1) * fStep + 2 * fMargin))
    {
        for (int x = 0; x < source.Width(); ++x)
            fOtherColumns.insert(
                fOtherColumns.end(), size_t(fStep), std::min(source.Width() - 1, x + half) - std::max(0, x - half));
    }

    void Sharpen(int y, int left, int width, const double* factors, uint8_t* result)
    {
        const int top = std::max(0, y - fHalf), bottom = std::min(fSource.Height() - 1, y + fHalf);
        SumAlong(fColumns.Of(top, bottom + 1), fSource.Scanline(y));
        const int first = left * fStep;
        IERunVectorised([result, factors, count = width * fStep, step = fStep, margin = fMargin, rows = bottom - top,
                            own = fSource.Scanline(y) + first, before = fBefore.data() + fMargin + first,
                            columns = fOtherColumns.data() + first] {
            for (int i = 0; i < count; ++i) {
                const double sum = before[i + margin + step] - before[i - margin] - (before[i + step] - before[i]);
                const double mean = sum / std::max(1, columns[i] * rows);
                result[i] = IERoundLevel(own[i] + (own[i] - mean) * factors[i]);
            }
        });
    }

private:
    // For each column the sum of those before it, without the window's middle row.
    void SumAlong(const int32_t* columns, const uint8_t* middle)
    {
        double* before = fBefore.data() + fMargin + fStep;
        const int count = fSource.Width() * fStep, step = fStep;
        int64_t blue = 0, green = 0, red = 0;
        for (int i = 0; i < count; i += step) {
            before[i] = double(blue += columns[i] - middle[i]);
            before[i + 1] = double(green += columns[i + 1] - middle[i + 1]);
            before[i + 2] = double(red += columns[i + 2] - middle[i + 2]);
        }
        for (int i = count; i < count + fMargin; ++i)
            before[i] = before[i - step];
    }

    const TIEBitmap& fSource;
    int fHalf, fStep, fMargin;
    TIEColumnSums fColumns;
    std::vector<double> fBefore;
    std::vector<int> fOtherColumns;
};

// `fillFactors` keeps the factors of the row's bytes up to date; they start as 0.
void SharpenBytes(TIEBitmap& bitmap, const TIEArea& part, int neighbourhood, const TIEProgressEvent& onProgress,
    const std::function<void(int row, bool isFirst, std::span<double> factors)>& fillFactors)
{
    if (!bitmap.CheckFormat_Exception(IEColorFormats, 6060096) || part.IsEmpty())
        return;
    const int half = std::clamp(neighbourhood / 2, 0, std::max(bitmap.Width(), bitmap.Height()));
    const int step = bitmap.BitCount() / 8;
    const TIEArea reach = Around(part, half, bitmap);
    if (half == 0 || reach.Width() < 2 || reach.Height() < 2) // no window holds anything to compare with
        return;
    const TIEBitmap source = IECopyOfArea(bitmap, reach, bitmap.AlphaLocation() == iaRGBA);
    IEForStripes(part, onProgress, [&](int first, int end, const TIERowDone& rowDone) {
        TRowSharpener sharpener(source, half);
        std::vector<double> factors(size_t(part.Width() * step));
        for (int y = first; y < end; ++y) {
            fillFactors(y, y == first, factors);
            sharpener.Sharpen(
                y - reach.y1, part.x1 - reach.x1, part.Width(), factors.data(), bitmap.Scanline(y) + part.x1 * step);
            rowDone(y);
        }
    });
}

} // namespace

void IESharpen(
    TIEBitmap& bitmap, const TIEArea& area, int intensity, int neighbourhood, const TIEProgressEvent& onProgress)
{
    const size_t step = size_t(bitmap.BitCount() / 8);
    SharpenBytes(bitmap, area.ClippedTo(bitmap), neighbourhood, onProgress, [&](int, bool isFirst, auto factors) {
        for (size_t i = 0; isFirst && i < factors.size(); i += step)
            std::fill_n(&factors[i], 3, IEBoundedFactor(intensity / 10.0));
    });
}

void IESharpenByMap(TIEBitmap& bitmap, const TIEBitmap& map, const std::array<double, 256>& factorOfLevel,
    int neighbourhood, const TIEProgressEvent& onProgress)
{
    const size_t step = size_t(bitmap.BitCount() / 8);
    SharpenBytes(bitmap, TIEArea::Of(bitmap), neighbourhood, onProgress, [&](int row, bool, auto factors) {
        const uint8_t* level = map.Scanline(row);
        for (size_t i = 0; i < factors.size(); i += step)
            std::fill_n(&factors[i], 3, factorOfLevel[*level++]);
    });
}

void IEUnsharpMask(TIEBitmap& bitmap, const TIEArea& area, double radius, double amount, double threshold,
    const TIEProgressEvent& onProgress)
{
    constexpr int WidestKernel = 100;
    const TIEArea part = area.ClippedTo(bitmap);
    if (!bitmap.CheckFormat_Exception(ie24RGB, 6060097) || part.IsEmpty())
        return;
    const TIEArea reach = Around(part, WidestKernel, bitmap);
    TIEBitmap blurred = IECopyOfArea(bitmap, reach, true);
    IEGaussianBlur(blurred, radius, onProgress);
    const int limit = IETrunc(std::ceil(threshold * 255));
    IEForRows(part, {}, [&](int y) {
        IERunVectorised(
            [levels = bitmap.Scanline(y) + part.x1 * 3, count = part.Width() * 3, limit,
                blur = blurred.Scanline(y - reach.y1) + (part.x1 - reach.x1) * 3, factor = IEBoundedFactor(amount)] {
                for (int i = 0; i < count; ++i) {
                    const int difference = levels[i] - blur[i];
                    const int counted = difference & -int(std::abs(2 * difference) >= limit);
                    levels[i] = IERoundLevel(levels[i] + counted * factor);
                }
            });
    });
}
