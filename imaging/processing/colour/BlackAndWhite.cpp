#include "imaging/processing/colour/BlackAndWhite.h"

#include "imaging/bitmap/HueModels.h"
#include "imaging/processing/analysis/Averages.h"
#include "imaging/processing/analysis/Histogram.h"
#include "imaging/processing/pixels/AlphaPlane.h"
#include "imaging/processing/pixels/ColorRows.h"

#include <QtEndian>

#include <cmath>
#include <numeric>

namespace {

// Kapur's method. An image of one level has no threshold.
int MaximumEntropyThreshold(const TIEBitmap& bitmap)
{
    const TIEGrayHistogram counts = IEGetGrayHistogram(bitmap);
    if (std::ranges::count(counts, 0) == 254) // every score is 0
        return int(std::find_if(counts.rbegin(), counts.rend(), std::identity()).base() - counts.begin()) - 1;
    const int64_t pixels = std::accumulate(counts.begin(), counts.end(), int64_t(0));
    const auto information = [pixels](int64_t count) {
        const double share = double(count) / double(pixels);
        return count == 0 ? 0 : -share * std::log(share);
    };
    double total = 0;
    for (const int64_t count : counts)
        total += information(count);

    int threshold = IEThresholdByEntropy;
    double best = 0, dark = 0;
    int64_t below = 0;
    for (size_t level = 1; level < 256; ++level) {
        below += counts[level - 1];
        dark += information(counts[level - 1]);
        if (below == 0 || below == pixels)
            continue;
        const double share = double(below) / double(pixels);
        const double score = std::log(share * (1 - share)) + dark / share + (total - dark) / (1 - share);
        if (score > best) {
            best = score;
            threshold = int(level);
        }
    }
    return threshold;
}

// What stays transparent keeps its alpha; else a transparent picture lies on white paper.
void SettleAlpha(TIEBitmap& bitmap, bool allowAlpha)
{
    if (!allowAlpha && bitmap.HasAlphaChannel(true))
        bitmap.RemoveAlphaChannel(true, clWhite);
}

// `decide(y, colors, white)` sets a byte of `white` to 0 or 1 for each pixel of row y; `colors` is room for a row.
template <typename Decide> void FillBits(TIEBitmap& dest, const TIEProgressEvent& onProgress, const Decide& decide)
{
    IEForStripes(TIEArea::Of(dest), onProgress, [&](int first, int end, const TIERowDone& rowDone) {
        std::vector<TRGB> colors(size_t(dest.Width()));
        std::vector<uint8_t> white((colors.size() + 7) / 8 * 8);
        for (int y = first; y < end; ++y) {
            decide(y, colors.data(), white.data());
            uint8_t* bits = dest.Scanline(y);
            for (size_t i = 0; i < white.size(); i += 8) // the product gathers eight lowest bits in its top byte
                *bits++ = uint8_t(qFromLittleEndian<uint64_t>(&white[i]) * 0x8040201008040201 >> 56);
            rowDone(y);
        }
    });
}

} // namespace

int IEThresholdToBitmap1Bit(
    const TIEBitmap& source, TIEBitmap& dest, int threshold, bool copyAlpha, const TIEProgressEvent& onProgress)
{
    if (source.PixelFormat() == ie1g) {
        dest.AssignEx(source);
        return -1;
    }
    if (!dest.CheckFormat_Exception({ ie1g }) || dest.Width() != source.Width() || dest.Height() != source.Height())
        return -1;
    if (threshold == IEThresholdByEntropy)
        threshold = MaximumEntropyThreshold(source);
    else if (threshold == IEThresholdByAverage)
        threshold = TIEGrayWeights()(IECalcAverageRGBAll(source));
    FillBits(dest, onProgress, [&](int y, TRGB* colors, uint8_t* white) {
        IEGetRowAsGray(source, y, colors, white);
        IERunVectorised([white, width = source.Width(), least = int16_t(std::clamp(threshold, 0, 256))] {
            for (int x = 0; x < width; ++x)
                white[x] = white[x] >= least;
        });
    });
    if (copyAlpha)
        IECarryAlpha(source, dest);
    return threshold;
}

int IEConvertToBWThreshold(TIEBitmap& bitmap, int threshold, bool allowAlpha, const TIEProgressEvent& onProgress)
{
    TIEBitmap result = IEWorkBitmap(bitmap.Width(), bitmap.Height(), ie1g);
    SettleAlpha(bitmap, allowAlpha);
    threshold = IEThresholdToBitmap1Bit(bitmap, result, threshold, allowAlpha, onProgress);
    bitmap.SwitchTo(result);
    return threshold;
}

void IEConvertToBWOrdered(TIEBitmap& bitmap, bool allowAlpha, const TIEProgressEvent& onProgress)
{
    const int width = bitmap.Width();
    TIEBitmap result = IEWorkBitmap(width, bitmap.Height(), ie1g), pattern = IEWorkBitmap(width, 8, ie8g);
    SettleAlpha(bitmap, allowAlpha);
    for (int y = 0; y < pattern.Height(); ++y)
        for (int x = 0; x < width; ++x)
            pattern.Scanline(y)[x] = uint8_t(IEBayerRank(x, y, 8));
    FillBits(result, onProgress, [&](int y, TRGB* colors, uint8_t* white) {
        bitmap.CopyColorRow(y, colors);
        IERunVectorised([=, ranks = pattern.Scanline(y % 8), gray = TIEGrayWeights()] {
            for (int x = 0; x < width; ++x) {
                const TRGB c = { colors[x].b, colors[x].g, colors[x].r };
                white[x] = uint8_t(IELower(c.r, IELower(c.g, c.b)) > 250) | (gray(c) / 4 > ranks[x]);
            }
        });
    });
    if (allowAlpha)
        IECarryAlpha(bitmap, result);
    bitmap.SwitchTo(result);
}
