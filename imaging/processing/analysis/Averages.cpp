#include "imaging/processing/analysis/Averages.h"

#include "imaging/bitmap/HueModels.h"
#include "imaging/processing/analysis/Histogram.h"
#include "imaging/processing/pixels/AlphaPlane.h"

#include <cmath>
#include <mutex>

namespace {

struct TColorSum
{
    int64_t b = 0, g = 0, r = 0, Count = 0;

    void Add(TRGB color) { Add(TColorSum { color.b, color.g, color.r, 1 }); }
    void Add(const TColorSum& other) { *this = { b + other.b, g + other.g, r + other.r, Count + other.Count }; }

    template <typename Pixel> void Add(const Pixel* pixels, int count)
    {
        constexpr int Most = 256; // so that 16 bits hold the sums
        IERunVectorised([=, this] {
            for (int first = 0; first < count; first += Most) {
                const int end = std::min(first + Most, count);
                uint16_t blue = 0, green = 0, red = 0;
                for (int x = first; x < end; ++x) {
                    blue += pixels[x].b;
                    green += pixels[x].g;
                    red += pixels[x].r;
                }
                Add(TColorSum { blue, green, red, end - first });
            }
        });
    }

    TRGB Average() const
    {
        return Count == 0 ? TRGB() : TRGB { uint8_t(b / Count), uint8_t(g / Count), uint8_t(r / Count) };
    }
};

// Deep levels count by their share of the format's range.
const TRGB* RowForAverage(const TIEBitmap& bitmap, int y, std::vector<TRGB>& colors)
{
    const auto convert = [&](const auto* pixels, auto color) {
        std::transform(pixels, pixels + colors.size(), colors.begin(), color);
    };
    const auto gray = [](int level) { return TRGB { uint8_t(level), uint8_t(level), uint8_t(level) }; };
    switch (bitmap.PixelFormat()) {
    case ie24RGB:
        return bitmap.Scanline<TRGB>(y);
    case ie16g:
        convert(bitmap.Scanline<uint16_t>(y), [&](uint16_t level) { return gray(level / 257); });
        break;
    case ie32f:
        convert(bitmap.Scanline<float>(y), [&](float level) { return gray(IELimit255(IETrunc(level * 255))); });
        break;
    case ie48RGB:
        convert(bitmap.Scanline<TRGB48>(y), [](TRGB48 c) {
            return TRGB { uint8_t(c.b / 257), uint8_t(c.g / 257), uint8_t(c.r / 257) };
        });
        break;
    default:
        bitmap.CopyColorRow(y, colors.data());
    }
    return colors.data();
}

bool InEllipse(const TIEArea& area, int x, int y)
{
    const double dx = (x - (area.x1 + area.x2 - 1) / 2.0) / (area.Width() / 2.0);
    const double dy = (y - (area.y1 + area.y2 - 1) / 2.0) / (area.Height() / 2.0);
    return dx * dx + dy * dy <= 1;
}

// The mean of `term(level)` over a channel's histogram.
template <typename Term> double Mean(const TIEHistogram& histogram, uint32_t THistogramItem::*channel, const Term& term)
{
    double sum = 0, count = 0;
    for (size_t level = 0; level < histogram.size(); ++level) {
        sum += histogram[level].*channel * term(double(level));
        count += histogram[level].*channel;
    }
    return count > 0 ? sum / count : 0;
}

} // namespace

TRGB IECalcAverageRGBAll(const TIEBitmap& bitmap)
{
    if (bitmap.IsEmpty())
        return { 128, 128, 128 };
    const TIEVisible visible(bitmap);
    TColorSum total;
    std::mutex mutex;
    IEForStripes(TIEArea::Of(bitmap), {}, [&](int first, int end, const TIERowDone&) {
        std::vector<TRGB> colors(size_t(bitmap.Width()));
        TColorSum rows;
        for (int y = first; y < end; ++y) {
            TColorSum row;
            const TRGB* pixels = RowForAverage(bitmap, y, colors);
            visible.ForRuns(y, 0, bitmap.Width(), [&](int first, int end) { row.Add(pixels + first, end - first); });
            if (visible.All())
                rows.Add(row.Average());
            else
                rows.Add(row);
        }
        const std::lock_guard lock(mutex);
        total.Add(rows);
    });
    return total.Average();
}

TRGB IEAverageRGB(const TIEBitmap& bitmap, const TIEArea& area, const TIESelected& selected)
{
    const int left = area.ClippedTo(bitmap).x1;
    const TIEVisible visible(bitmap);
    TColorSum total;
    std::mutex mutex;
    IEForColorRows(bitmap, area, {}, [&](const auto* pixels, int count, int y) {
        TColorSum row;
        visible.ForRuns(y, left, left + count, [&](int from, int to) {
            selected.ForRuns(y, from, to, [&](int x1, int x2) { row.Add(pixels + (x1 - left), x2 - x1); });
        });
        const std::lock_guard lock(mutex);
        total.Add(row);
    });
    return total.Average();
}

TRGB IEBorderAverageRGB(const TIEBitmap& bitmap)
{
    const auto place = [](int third, int size) { return std::min(third * size / 2, size - 1); };
    TColorSum sum;
    for (const int cell : { 0, 1, 2, 3, 5, 6, 7, 8 })
        sum.Add(bitmap.GetPixels(place(cell % 3, bitmap.Width()), place(cell / 3, bitmap.Height())));
    return sum.Average();
}

TIESampledColor IESampleAverageRGB(
    const TIEBitmap& bitmap, const TIESelected& selected, const TIEArea& area, int sampleCount, bool elliptic)
{
    const TIEArea part = area.ClippedTo(bitmap);
    if (part.IsEmpty())
        return {};
    const int side = std::max(IETrunc(std::sqrt(sampleCount)), 5);
    const int columns = std::min(side, part.Width()), rows = std::min(side, part.Height());
    if (columns < 2 || rows < 2)
        return { bitmap.GetPixels(part.x1, part.y1) };
    TColorSum sum;
    int lowestHue = 359, highestHue = 0;
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) {
            const int x = std::min(part.x1 + column * (part.Width() / (columns - 1)), bitmap.Width() - 1);
            const int y = std::min(part.y1 + row * (part.Height() / (rows - 1)), bitmap.Height() - 1);
            if (selected.All() ? elliptic && !InEllipse(part, x, y) : !selected.Contains(x, y))
                continue;
            const TRGB color = bitmap.GetPixels(x, y);
            sum.Add(color);
            const int hue = IEToHSV(color).h;
            lowestHue = std::min(lowestHue, hue);
            highestHue = std::max(highestHue, hue);
        }
    if (sum.Count == 0)
        return { IEAverageRGB(bitmap, part, selected) };
    return { sum.Average(), highestHue - lowestHue };
}

double IECalcStdDev(const TIEBitmap& bitmap, const TIEArea& area, const TIESelected& selected)
{
    constexpr THistogramKind Channels = hkRed | hkGreen | hkBlue;
    const TIEHistogram whole = IEHistogram(bitmap, TIEArea::Of(bitmap), Channels);
    const TIEHistogram part = IEHistogram(bitmap, area, Channels, selected);
    double sum = 0;
    for (const auto channel : { &THistogramItem::B, &THistogramItem::G, &THistogramItem::R }) {
        const double mean = Mean(whole, channel, std::identity());
        sum += std::sqrt(Mean(part, channel, [mean](double level) { return (level - mean) * (level - mean); }));
    }
    return sum / 3;
}
