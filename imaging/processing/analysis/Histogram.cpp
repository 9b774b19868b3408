#include "imaging/processing/analysis/Histogram.h"

#include "imaging/bitmap/HueModels.h"
#include "imaging/processing/pixels/AlphaPlane.h"
#include "imaging/processing/pixels/ColorRows.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <mutex>
#include <numeric>

namespace {

// One thread's counters, a list for each kind.
class TCounts
{
public:
    TCounts(size_t length, THistogramKind content)
        : fContent(content)
        , fLevels(std::max<size_t>(length, 360))
        , fCounts(5 * fLevels)
    { }

    template <typename Level> void CountLevels(const Level* levels, int count)
    {
        uint32_t* gray = List(Gray);
        for (int x = 0; x < count; ++x)
            ++gray[levels[x]];
    }

    template <typename Pixel> void CountColors(const Pixel* pixels, int count)
    {
        if (fContent & ~hkHue)
            CountChannels(pixels, count);
        if (fContent & hkHue) {
            const uint16_t* hues = Computed(pixels, count, [](Pixel p) { return IEToHSV({ p.b, p.g, p.r }).h; });
            for (int x = 0; x < count; ++x)
                ++List(Hue)[hues[x]];
        }
    }

    void AddTo(TIEHistogram& histogram, bool grayImage)
    {
        if (!fPairs.empty()) {
            SplitPairs(fPairs.data(), Red, Green);
            SplitPairs(fPairs.data() + Pairs, Gray, Blue);
        }
        const auto counted = [&](TList list, size_t level) {
            return fContent & (1 << list) ? List(grayImage ? Gray : list)[level] : 0;
        };
        for (size_t level = 0; level < histogram.size(); ++level) {
            histogram[level].R += counted(Red, level);
            histogram[level].G += counted(Green, level);
            histogram[level].B += counted(Blue, level);
            histogram[level].Gray += counted(Gray, level);
        }
        for (size_t hue = 0; hue < 360; ++hue)
            histogram[hue * histogram.size() / 360].Hue += List(Hue)[hue];
    }

private:
    enum TList { Red, Green, Blue, Gray, Hue }; // in the order of the kinds' bits
    uint32_t* List(TList list) { return fCounts.data() + list * fLevels; }

    template <typename Pixel, typename Formula>
    const uint16_t* Computed(const Pixel* pixels, int count, Formula formula)
    {
        fRow.resize(std::max(fRow.size(), size_t(count)));
        IERunVectorised([=, row = fRow.data()] { std::transform(pixels, pixels + count, row, formula); });
        return fRow.data();
    }

    // Two counts for each pixel in place of four: green with red, and gray with blue.
    template <typename Pixel> void CountChannels(const Pixel* pixels, int count)
    {
        const uint16_t* grayAndBlue =
            Computed(pixels, count, [gray = TIEGrayWeights()](Pixel p) { return uint16_t(gray(p) << 8 | p.b); });
        fPairs.resize(2 * Pairs);
        uint32_t* pairs = fPairs.data();
        for (int x = 0; x < count; ++x) {
            ++pairs[pixels[x].r << 8 | pixels[x].g];
            ++pairs[Pairs + grayAndBlue[x]];
        }
    }

    void SplitPairs(const uint32_t* pairs, TList high, TList low)
    {
        uint32_t* lows = List(low);
        for (size_t level = 0; level < 256; ++level, pairs += 256) {
            List(high)[level] = std::accumulate(pairs, pairs + 256, 0u);
            std::transform(pairs, pairs + 256, lows, lows, std::plus());
        }
    }

    static constexpr size_t Pairs = 256 * 256;

    THistogramKind fContent;
    size_t fLevels;
    std::vector<uint32_t> fCounts, fPairs;
    std::vector<uint16_t> fRow;
};

void CountRun(TCounts& counts, const TIEBitmap& bitmap, int y, int first, int end)
{
    switch (bitmap.PixelFormat()) {
    case ie8g:
        return counts.CountLevels(bitmap.Scanline(y) + first, end - first);
    case ie16g:
        return counts.CountLevels(bitmap.Scanline<uint16_t>(y) + first, end - first);
    case ie24RGB:
        return counts.CountColors(bitmap.Scanline<TRGB>(y) + first, end - first);
    default:
        return counts.CountColors(bitmap.Scanline<TRGBA>(y) + first, end - first);
    }
}

} // namespace

TIEHistogram IEHistogram(
    const TIEBitmap& bitmap, const TIEArea& area, THistogramKind content, const TIESelected& selected)
{
    if (bitmap.IsEmpty() || !bitmap.CheckFormat_Exception({ ie8g, ie16g, ie24RGB, ie32RGB }))
        return {};
    const size_t levels = bitmap.PixelFormat() == ie16g ? 65536 : 256;
    TIEHistogram histogram(content == hkHue ? 360 : levels);
    const TIEArea part = area.ClippedTo(bitmap);
    const TIEVisible visible(bitmap);
    std::mutex mutex;
    IEForStripes(part, {}, [&](int first, int end, const TIERowDone&) {
        TCounts counts(levels, content);
        for (int y = first; y < end; ++y)
            visible.ForRuns(y, part.x1, part.x2, [&](int from, int to) {
                selected.ForRuns(y, from, to, [&](int x1, int x2) { CountRun(counts, bitmap, y, x1, x2); });
            });
        const std::lock_guard lock(mutex);
        counts.AddTo(histogram, IEIsGrayFormat(bitmap.PixelFormat()));
    });
    return histogram;
}

TIEArea IEAreaOrWhole(const TIEBitmap& bitmap, const TIEArea& area)
{
    const TIEArea open = { area.x1, area.y1, area.x2 ? area.x2 : bitmap.Width(), area.y2 ? area.y2 : bitmap.Height() };
    return open.ClippedTo(bitmap);
}

TIEGrayHistogram IEGetGrayHistogram(const TIEBitmap& bitmap, const TIEArea& area)
{
    const TIEArea part = IEAreaOrWhole(bitmap, area);
    const TIEVisible visible(bitmap);
    TIEGrayHistogram histogram = {};
    std::mutex mutex;
    IEForStripes(part, {}, [&](int first, int end, const TIERowDone&) {
        TIEGrayHistogram counts = {};
        std::vector<TRGB> colors(size_t(bitmap.Width()));
        std::vector<uint8_t> levels(colors.size());
        for (int y = first; y < end; ++y) {
            IEGetRowAsGray(bitmap, y, colors.data(), levels.data());
            visible.ForRuns(y, part.x1, part.x2, [&](int x, int end) {
                for (; x < end; ++x)
                    ++counts[levels[size_t(x)]];
            });
        }
        const std::lock_guard lock(mutex);
        std::ranges::transform(histogram, counts, histogram.begin(), std::plus());
    });
    if (bitmap.PixelFormat() == ie1g)
        std::swap(histogram[1], histogram[255]);
    return histogram;
}
