#include "imaging/processing/analysis/CompareHistograms.h"

#include "imaging/processing/analysis/Histogram.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>
#include <valarray>

namespace {

using TLevelCounts = std::valarray<double>;

TLevelCounts CountsOf(const TIEHistogram& histogram, uint32_t THistogramItem::*channel)
{
    TLevelCounts counts(256);
    std::ranges::transform(histogram, std::begin(counts), channel);
    return counts;
}

double Mean(const TLevelCounts& counts)
{
    return counts.sum() / double(counts.size());
}

double Unlikeness(const TLevelCounts& a, const TLevelCounts& b, TIECmpMode mode)
{
    const TLevelCounts difference = a - b;
    if (mode == iecmpHamming)
        return Mean(difference.apply([](double count) { return double(count != 0); }));
    if (mode == iecmpCovariance)
        return Mean((a - Mean(a)) * (b - Mean(b)));
    const double span = std::max(a.max(), b.max()) - std::min(a.min(), b.min());
    return span > 0 ? std::sqrt(Mean(difference * difference)) / span : 0;
}

} // namespace

double IECompareHistograms(const TIEBitmap& first, const TIEBitmap& second, TIECmpMode mode, bool grayScale)
{
    if (!first.CheckFormat_Exception(IEColorFormats, 6060030, true)
        || !second.CheckFormat_Exception(IEColorFormats, 6060030, true))
        return 0;
    const TIEArea area = { 0, 0, first.Width(), second.Height() };
    const auto content = THistogramKind(grayScale ? hkGray : hkRed | hkGreen | hkBlue);
    const TIEHistogram a = IEHistogram(first, area.ClippedTo(first), content),
                       b = IEHistogram(second, area.ClippedTo(second), content);
    const auto in = [&](uint32_t THistogramItem::*channel) {
        return Unlikeness(CountsOf(a, channel), CountsOf(b, channel), mode);
    };
    return 1
        - (grayScale ? in(&THistogramItem::Gray)
                     : (in(&THistogramItem::R) + in(&THistogramItem::G) + in(&THistogramItem::B)) / 3);
}
