#include "imaging/processing/filters/Convolution.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/HueModels.h"
#include "imaging/processing/filters/GraphFilter.h"
#include "imaging/processing/pixels/AlphaPlane.h"
#include "imaging/processing/pixels/Neighbourhood.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/pixels/UnevenBlocks.h"

#include <cmath>

namespace {

template <typename Number> struct TTap
{
    int Row, Offset; // in bytes
    Number Weight;
};

// Those that count, row by row.
template <typename Number> std::vector<TTap<Number>> TapsOf(const TIEKernel& kernel, int step)
{
    std::vector<TTap<Number>> taps;
    for (int i = 0; i < kernel.Width * kernel.Height; ++i)
        if (const double weight = kernel.Values[size_t(i)]; weight != 0)
            taps.push_back(
                { i / kernel.Width - kernel.Height / 2, (i % kernel.Width - kernel.Width / 2) * step, Number(weight) });
    return taps;
}

// Tap by tap over pieces of the row whose sums stay in the cache; `level(sum)` makes the result.
template <typename Number, typename Level>
void WeighRow(const uint8_t* const* rows, std::span<const TTap<Number>> taps, uint8_t* result, int length, Level level)
{
    constexpr int Piece = 1024;
    for (int first = 0; first < length; first += Piece) {
        const int count = std::min(Piece, length - first);
        Number sums[Piece];
        std::fill_n(sums, count, 0);
        for (const TTap<Number> tap : taps) {
            const uint8_t* in = rows[tap.Row] + first + tap.Offset;
            for (int i = 0; i < count; ++i)
                sums[i] = Number(sums[i] + tap.Weight * Number(in[i]));
        }
        std::transform(sums, sums + count, result + first, level);
    }
}

template <typename Number, typename Level>
void Weigh(
    TIEBitmap& bitmap, const TIEArea& area, const TIEKernel& kernel, const TIEProgressEvent& onProgress, Level level)
{
    const int step = bitmap.BitCount() / 8;
    const std::vector<TTap<Number>> taps = TapsOf<Number>(kernel, step);
    IEFilterRows(bitmap, area, kernel.Width / 2, kernel.Height / 2, onProgress,
        [&](const uint8_t* const* rows, uint8_t* result, int width) {
            IERunVectorised([&] { WeighRow<Number>(rows, taps, result, width * step, level); });
            if (step == 4)
                for (int x = 0; x < width; ++x)
                    result[4 * x + 3] = rows[0][4 * x + 3];
        });
}

// A neighbour that shows less than the pixel itself counts so much less, and the pixel's own colour for the rest of it.
template <typename Level> void WeighVisible(TIEBitmap& part, const TIEArea& block, const TIEKernel& kernel, Level level)
{
    TIEBitmap seen = IEColorsWithAlpha(part, TIEArea::Of(part));
    const std::vector<TTap<float>> taps = TapsOf<float>(kernel, 4);
    IEFilterRows(seen, block, kernel.Width / 2, kernel.Height / 2, {},
        [&](const uint8_t* const* rows, uint8_t* result, int width) {
            std::vector<float> sums(size_t(4 * width)); // rows are made side by side
            for (const TTap<float> tap : taps)
                IERunVectorised(
                    [own = rows[0], near = rows[tap.Row] + tap.Offset, sums = sums.data(), width, weight = tap.Weight] {
                        for (int x = 0; x < width; ++x) {
                            const float alpha = IEHigher(own[4 * x + 3], uint8_t(1));
                            const float share = IELower(near[4 * x + 3] / alpha, 1.0F);
                            for (int c = 0; c < 4; ++c) {
                                const float level = own[4 * x + c];
                                sums[4 * x + c] += weight * (level + (float(near[4 * x + c]) - level) * share);
                            }
                        }
                    });
            for (int x = 0; x < width; ++x)
                std::transform(&sums[size_t(4 * x)], &sums[size_t(4 * x + 3)], result + 4 * x, level);
        });
    seen.CopyRectTo(part, 0, 0, 0, 0, part.Width(), part.Height(), false);
}

// Whole weights whose sums fit 16 bits: the same results, four times as many at once.
bool IsSmall(const TIEKernel& kernel)
{
    double total = 0;
    for (const double weight : kernel.Values.first(size_t(kernel.Width * kernel.Height))) {
        if (weight != std::trunc(weight))
            return false;
        total += std::abs(weight);
    }
    return total * 255 <= INT16_MAX;
}

// The second `level` is for sums that need more than a float.
template <typename Level, typename DoubleLevel>
void Filter(TIEBitmap& bitmap, const TIEArea& area, const TIEKernel& kernel, const TIEProgressEvent& onProgress,
    Level level, DoubleLevel levelOfDouble)
{
    IEMixByAlpha(
        bitmap, area.ClippedTo(bitmap), TIEArea::Of(bitmap), { kernel.Width / 2, kernel.Height / 2 }, onProgress,
        [&](TIEBitmap& part, const TIEArea& block) { WeighVisible(part, block, kernel, level); },
        [&](const TIEProgressEvent& onMixed) {
            if (IsSmall(kernel))
                Weigh<int16_t>(bitmap, area, kernel, onMixed, level);
            else
                Weigh<double>(bitmap, area, kernel, onMixed, levelOfDouble);
        });
}

} // namespace

void TIEKernel::Check() const
{
    if (Width % 2 != 1 || Height % 2 != 1 || Values.size() < size_t(Width) * size_t(Height))
        throw EIEException("A kernel needs an odd width and height, and a value for each place");
}

void IEConvolve(TIEBitmap& bitmap, const TIEArea& area, const TIEKernel& kernel, const TIEProgressEvent& onProgress)
{
    kernel.Check();
    if (!bitmap.CheckFormat_Exception(IEColorFormats) || kernel.Factor == 0)
        return;
    const auto level = [factor = kernel.Factor](double sum) { return IERoundToLevel(factor * sum); };
    Filter(bitmap, area, kernel, onProgress, level, level);
}

void IEApplyFilter(
    TIEBitmap& bitmap, const TIEArea& area, const TGraphFilter& filter, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception({ ie24RGB }))
        return;
    std::array<double, 9> values;
    for (size_t i = 0; i < values.size(); ++i)
        values[i] = filter.Values[i / 3][i % 3];
    const TIEKernel kernel = { values, 3, 3, 1 };
    const auto divided = [&]<typename Real>(Real) { // each is exact for the sums that it gets
        return [divisor = Real(filter.Divisor == 0 ? 1 : filter.Divisor)](
                   Real sum) { return uint8_t(int(IEWithin<Real>(std::abs(sum) / divisor + Real(0.5), 0, 255))); };
    };
    Filter(bitmap, area, kernel, onProgress, divided(0.0f), divided(0.0));
}
