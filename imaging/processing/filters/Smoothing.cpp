#include "imaging/processing/filters/Smoothing.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Vectorise.h"
#include "imaging/processing/pixels/Neighbourhood.h"

#include <cmath>
#include <numeric>
#include <vector>

namespace {

constexpr int Channels = 3;

IE_VECTORISED
void AddLevels(int32_t* sums, const uint8_t* levels, size_t count)
{
    for (size_t i = 0; i < count; ++i)
        sums[i] += levels[i];
}

IE_VECTORISED
void AddSquares(int32_t* sums, const uint8_t* a, const uint8_t* b, size_t count)
{
    for (size_t i = 0; i < count; ++i)
        sums[i] += (a[i] - b[i]) * (a[i] - b[i]);
}

// The median of a window that moves along a row: pixels come and go, and it follows by a few levels.
class TRunningMedian
{
public:
    void Add(uint8_t level, int count)
    {
        fCounts[level] += count;
        fBelow += level < fMedian ? count : 0;
    }

    uint8_t Of(int pixels)
    {
        while (fBelow > pixels / 2)
            fBelow -= fCounts[--fMedian];
        while (fBelow + fCounts[fMedian] <= pixels / 2)
            fBelow += fCounts[fMedian++];
        return uint8_t(fMedian);
    }

private:
    std::array<int, 256> fCounts = {};
    size_t fMedian = 0;
    int fBelow = 0;
};

// The weighted mean that each pixel of a row becomes.
class TWeightedRow
{
public:
    explicit TWeightedRow(int width)
        : fSums(size_t(width * Channels))
        , fWeights(size_t(width))
    { }

    void Add(int x, const uint8_t* pixel, float weight)
    {
        for (int c = 0; c < Channels; ++c)
            fSums[size_t(x * Channels + c)] += weight * pixel[c];
        fWeights[size_t(x)] += weight;
    }

    void Write(uint8_t* result) const
    {
        for (size_t i = 0; i < fSums.size(); ++i)
            result[i] = uint8_t(std::min(fSums[i] / fWeights[i / Channels] + 0.5F, 255.0F));
    }

private:
    std::vector<float> fSums, fWeights;
};

} // namespace

void IEBoxBlur(TIEBitmap& bitmap, int side, const TIEProgressEvent& onProgress)
{
    if (side < 2 || !bitmap.CheckFormat_Exception(ie24RGB))
        return;
    const int reach = side / 2, window = 2 * reach + 1, pixels = window * window;
    IEFilterRows(bitmap, TIEArea::Of(bitmap), reach, reach, onProgress,
        [=](const uint8_t* const* rows, uint8_t* result, int width) {
            std::vector<int32_t> columns(size_t((width + 2 * reach) * Channels));
            for (int dy = -reach; dy <= reach; ++dy)
                AddLevels(columns.data(), rows[dy] - reach * Channels, columns.size());
            for (int c = 0; c < Channels; ++c) {
                const auto column = [&](int x) { return columns[size_t(x * Channels + c)]; };
                int sum = 0;
                for (int x = 0; x < window - 1; ++x)
                    sum += column(x);
                for (int x = 0; x < width; ++x) {
                    sum += column(x + window - 1);
                    result[x * Channels + c] = uint8_t((sum + pixels / 2) / pixels);
                    sum -= column(x);
                }
            }
        });
}

void IEMedianBlur(TIEBitmap& bitmap, int side, const TIEProgressEvent& onProgress)
{
    if (side < 2 || !bitmap.CheckFormat_Exception(ie24RGB))
        return;
    const int reach = side / 2, window = 2 * reach + 1;
    IEFilterRows(bitmap, TIEArea::Of(bitmap), reach, reach, onProgress,
        [=](const uint8_t* const* rows, uint8_t* result, int width) {
            for (int c = 0; c < Channels; ++c) {
                TRunningMedian median;
                const auto column = [&](int x, int count) {
                    for (int dy = -reach; dy <= reach; ++dy)
                        median.Add(rows[dy][x * Channels + c], count);
                };
                for (int x = -reach; x < reach; ++x)
                    column(x, 1);
                for (int x = 0; x < width; ++x) {
                    column(x + reach, 1);
                    result[x * Channels + c] = median.Of(window * window);
                    column(x - reach, -1);
                }
            }
        });
}

void IEBilateralFilter(TIEBitmap& bitmap, double colorDeviation, const TIEProgressEvent& onProgress)
{
    constexpr int Reach = 2;
    if (!(colorDeviation > 0) || !bitmap.CheckFormat_Exception(ie24RGB))
        return;
    std::vector<float> weights(255 * Channels + 1); // by the sum of the channels' differences
    for (size_t i = 0; i < weights.size(); ++i)
        weights[i] = float(std::exp(-0.5 * double(i * i) / (colorDeviation * colorDeviation)));
    IEFilterRows(bitmap, TIEArea::Of(bitmap), Reach, Reach, onProgress,
        [&](const uint8_t* const* rows, uint8_t* result, int width) {
            TWeightedRow mean(width);
            for (int dy = -Reach; dy <= Reach; ++dy)
                for (int dx = -Reach; dx <= Reach; ++dx)
                    for (int x = 0; x < width && dx * dx + dy * dy <= Reach * Reach; ++x) {
                        const uint8_t *own = rows[0] + x * Channels, *near = rows[dy] + (x + dx) * Channels;
                        const int difference =
                            std::abs(own[0] - near[0]) + std::abs(own[1] - near[1]) + std::abs(own[2] - near[2]);
                        mean.Add(x, near, weights[size_t(difference)]);
                    }
            mean.Write(result);
        });
}

void IEDenoise(TIEBitmap& bitmap, double strength, const TIEProgressEvent& onProgress)
{
    constexpr int Around = 3, Search = 10, Window = 2 * Around + 1, Samples = Window * Window * Channels;
    if (!(strength > 0) || !bitmap.CheckFormat_Exception(ie24RGB))
        return;
    std::vector<float> weights(255 * 255 + 1); // by the mean square of the differences
    for (size_t i = 0; i < weights.size(); ++i)
        weights[i] = float(std::exp(-double(i) / (strength * strength)));
    IEFilterRows(bitmap, TIEArea::Of(bitmap), Search + Around, Search + Around, onProgress,
        [&](const uint8_t* const* rows, uint8_t* result, int width) {
            TWeightedRow mean(width);
            std::vector<int32_t> squares(size_t((width + 2 * Around) * Channels));
            for (int dy = -Search; dy <= Search; ++dy)
                for (int dx = -Search; dx <= Search; ++dx) {
                    std::ranges::fill(squares, 0);
                    for (int y = -Around; y <= Around; ++y)
                        AddSquares(squares.data(), rows[y] - Around * Channels, rows[dy + y] + (dx - Around) * Channels,
                            squares.size());
                    const int32_t* column = squares.data();
                    int sum = std::accumulate(column, column + (Window - 1) * Channels, 0);
                    for (int x = 0; x < width; ++x, column += Channels) {
                        const int32_t* last = column + (Window - 1) * Channels;
                        sum += last[0] + last[1] + last[2];
                        mean.Add(x, rows[dy] + (x + dx) * Channels, weights[size_t(sum / Samples)]);
                        sum -= column[0] + column[1] + column[2];
                    }
                }
            mean.Write(result);
        });
}
