#include "imaging/processing/enhance/WhiteBalance.h"

#include "imaging/bitmap/ColorModels.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/AlphaPlane.h"

#include <mutex>

namespace {

constexpr TIEPixelFormats WithDeepColor = { ie24RGB, ie32RGB, ie48RGB };

// Of the visible pixels that `counts(TRGB)`; `none` where there isn't one.
template <typename Counts> TIEChannelValues MeansOf(const TIEBitmap& bitmap, double none, const Counts& counts)
{
    const TIEVisible visible(bitmap);
    std::atomic<uint64_t> blue = 0, green = 0, red = 0, count = 0;
    IEForColorRows(bitmap, TIEArea::Of(bitmap), {}, [&](const auto* pixels, int width, int y) {
        visible.ForRuns(y, 0, width, [&](int first, int end) {
            IERunVectorised([&, pixels, first, end] {
                uint32_t b = 0, g = 0, r = 0, n = 0;
                for (int x = first; x < end; ++x) {
                    if (counts(TRGB { pixels[x].b, pixels[x].g, pixels[x].r })) {
                        b += pixels[x].b;
                        g += pixels[x].g;
                        r += pixels[x].r;
                        ++n;
                    }
                }
                blue += b;
                green += g;
                red += r;
                count += n;
            });
        });
    });
    const auto mean = [&](uint64_t sum) { return count ? double(sum) / double(count) : none; };
    return { mean(blue), mean(green), mean(red) };
}

bool IsBrightNeutral(TRGB color)
{
    const int highest = std::max({ color.r, color.g, color.b }), lowest = std::min({ color.r, color.g, color.b });
    if (highest + lowest < 357 || (highest - lowest) * 10 > 3 * (510 - highest - lowest))
        return false; // the same bounds as below, without their cost
    double h = 0, s = 0, l = 0;
    IEColorToHSL(color, h, s, l);
    const bool skinLeavesOrSky = (h >= 0.01 && h <= 0.04) || (h >= 0.35 && h <= 0.5) || (h >= 0.57 && h <= 0.59);
    return !skinLeavesOrSky && s < 0.3 && l > 0.7;
}

// Column by column first, which needs no look at the channels.
template <typename Level> TIEChannelRanges RangesOf(const TIEBitmap& bitmap)
{
    const TIEVisible visible(bitmap);
    TIEChannelRanges ranges;
    std::mutex mutex;
    const size_t step = size_t(bitmap.ChannelCount()), count = size_t(bitmap.Width()) * step;
    IEForStripes(TIEArea::Of(bitmap), {}, [&](int first, int end, const TIERowDone&) {
        std::vector<Level> lows(count, Level(-1)), highs(count, 0);
        for (int y = first; y < end; ++y) {
            visible.ForRuns(y, 0, bitmap.Width(), [&](int from, int to) {
                IERunVectorised([row = bitmap.Scanline<Level>(y), low = lows.data(), high = highs.data(),
                                    begin = size_t(from) * step, behind = size_t(to) * step] {
                    for (size_t i = begin; i < behind; ++i) {
                        low[i] = std::min(low[i], row[i]);
                        high[i] = std::max(high[i], row[i]);
                    }
                });
            });
        }
        const std::lock_guard lock(mutex);
        for (size_t i = 0; i < count; i += step) {
            for (size_t c = 0; c < 3; ++c) {
                ranges.Min[c] = std::min<int>(ranges.Min[c], lows[i + c]);
                ranges.Max[c] = std::max<int>(ranges.Max[c], highs[i + c]);
            }
        }
    });
    return ranges;
}

// In whole numbers, so that the highest level does reach the top.
int Stretched(int level, const TIEChannelRanges& ranges, size_t channel, int top)
{
    const int span = ranges.Max[channel] - ranges.Min[channel];
    return span > 0 ? int(int64_t(level - ranges.Min[channel]) * top / span) : level;
}

void StretchWords(TIEBitmap& bitmap, const TIEChannelRanges& ranges, const TIEProgressEvent& onProgress)
{
    IEForRows(TIEArea::Of(bitmap), onProgress, [&](int y) {
        uint16_t* word = bitmap.Scanline<uint16_t>(y);
        for (int x = 0; x < bitmap.Width(); ++x)
            for (size_t c = 0; c < 3; ++c, ++word)
                *word = uint16_t(Stretched(*word, ranges, c, 65535));
    });
}

// `level(channel, level)` answers the new one.
template <typename Level> void MapChannels(TIEBitmap& bitmap, const TIEProgressEvent& onProgress, const Level& level)
{
    const auto table = [&](size_t channel) { return IEMakeLevelTable([&](int i) { return level(channel, i); }); };
    IEMapLevels(bitmap, TIEArea::Of(bitmap), table(2), table(1), table(0), onProgress);
}

// The factors that bring each of `from` to `to`; a black channel stays.
void Balance(
    TIEBitmap& bitmap, const TIEChannelValues& from, const TIEChannelValues& to, const TIEProgressEvent& onProgress)
{
    TIEChannelValues factors;
    std::ranges::transform(
        from, to, factors.begin(), [](double is, double wanted) { return is > 0 ? wanted / is : 1; });
    IEApplyChannelFactors(bitmap, factors, onProgress);
}

// Makes their common colour gray and no darker.
void BalanceToHighest(TIEBitmap& bitmap, const TIEChannelValues& means, const TIEProgressEvent& onProgress)
{
    const double highest = std::ranges::max(means);
    Balance(bitmap, means, { highest, highest, highest }, onProgress);
}

} // namespace

TIEChannelValues IEChannelMeans(const TIEBitmap& bitmap)
{
    if (!bitmap.CheckFormat_Exception(IEColorFormats, 6060039))
        return {};
    return MeansOf(bitmap, 0, [](TRGB) { return true; });
}

TIEChannelRanges IEChannelMinMax(const TIEBitmap& bitmap)
{
    if (!bitmap.CheckFormat_Exception(WithDeepColor, 6060104))
        return {};
    return bitmap.PixelFormat() == ie48RGB ? RangesOf<uint16_t>(bitmap) : RangesOf<uint8_t>(bitmap);
}

void IEApplyChannelFactors(TIEBitmap& bitmap, const TIEChannelValues& factors, const TIEProgressEvent& onProgress)
{
    MapChannels(bitmap, onProgress, [&](size_t channel, int level) { return IETrunc(level * factors[channel]); });
}

void IEGrayWorldBalance(TIEBitmap& bitmap, const TIEProgressEvent& onProgress)
{
    BalanceToHighest(bitmap, IEChannelMeans(bitmap), onProgress);
}

void IEAutoWhiteBalance(TIEBitmap& bitmap, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception(IEColorFormats, 6060106))
        return;
    TIEChannelValues means = MeansOf(bitmap, 255, [](TRGB color) { return IsBrightNeutral(color); });
    // Nobody sees a hundredth of a cast, but removing it again and again burns the highlights.
    const double highest = std::ranges::max(means);
    std::ranges::replace_if(
        means, [=](double mean) { return mean > 0.99 * highest; }, highest);
    BalanceToHighest(bitmap, means, onProgress);
}

void IEWhiteAtBalance(TIEBitmap& bitmap, int whiteX, int whiteY, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception(IEColorFormats) || whiteX < 0 || whiteY < 0 || whiteX >= bitmap.Width()
        || whiteY >= bitmap.Height())
        return;
    const TRGB white = bitmap.GetPixels(whiteX, whiteY);
    const auto [blue, green, red] = IEChannelMinMax(bitmap).Max;
    Balance(bitmap, { std::max<double>(1, white.b), std::max<double>(1, white.g), std::max<double>(1, white.r) },
        { double(blue), double(green), double(red) }, onProgress);
}

void IEGainOffset(TIEBitmap& bitmap, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception(WithDeepColor, 6060105))
        return;
    const TIEChannelRanges ranges = IEChannelMinMax(bitmap);
    if (bitmap.PixelFormat() == ie48RGB)
        StretchWords(bitmap, ranges, onProgress);
    else
        MapChannels(
            bitmap, onProgress, [&](size_t channel, int level) { return Stretched(level, ranges, channel, 255); });
}
