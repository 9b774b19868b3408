// Measurements of the image. None of them changes it, nor its pixel format.
#include "imaging/processing/engine/Proc.h"

#include "imaging/bitmap/quantizer/Quantizer.h"
#include "imaging/processing/analysis/Averages.h"
#include "imaging/processing/analysis/ColorCounts.h"
#include "imaging/processing/analysis/Compare.h"
#include "imaging/processing/analysis/Histogram.h"
#include "imaging/processing/pixels/PixelMaps.h"

namespace {

constexpr TIEPixelFormats Countable = { ie1g, ie24RGB, ie32RGB };

} // namespace

TIEHistogram TZidarUdProc::GetHistogram(THistogramKind content)
{
    TIEHistogram histogram;
    LookAtImage({ ie8g, ie16g, ie24RGB, ie32RGB }, [&](const TIEBitmap& image, const TIEProcArea& area) {
        histogram = IEHistogram(image, area, content, TIESelected::InImage(area.Mask));
    });
    return histogram;
}

void TZidarUdProc::GetHistogram(std::span<THistogramItem, 256> histogram, THistogramKind content)
{
    if (const TIEHistogram all = GetHistogram(content); !all.empty())
        std::copy_n(all.begin(), histogram.size(), histogram.begin());
}

TRGB TZidarUdProc::CalcAverageRGB(int sampleCount)
{
    TRGB average;
    AnalyseSelection(IEColorFormats, [&](const TIEBitmap& bitmap, const TIEProcArea& area) {
        const TIESelected selected = TIESelected::InRegion(area.Mask);
        if (sampleCount > 0)
            average = IESampleAverageRGB(bitmap, selected, area, sampleCount).Color;
        else
            average = sampleCount == BorderSamples ? IEBorderAverageRGB(bitmap) : IEAverageRGB(bitmap, area, selected);
    });
    return average;
}

double TZidarUdProc::CalcStdDev()
{
    double deviation = 0;
    AnalyseSelection(IEColorFormats, [&](const TIEBitmap& bitmap, const TIEProcArea& area) {
        deviation = IECalcStdDev(bitmap, area, TIESelected::InRegion(area.Mask));
    });
    return deviation;
}

int TZidarUdProc::CalcImageNumColors()
{
    int count = 0;
    AnalyseImage(Countable, [&](const TIEBitmap& image, const TIEArea& area) { count = IECountColors(image, area); });
    return count;
}

double TZidarUdProc::CalcImageTransparency(uint8_t maxAlpha)
{
    double share = 0;
    AnalyseImage({}, [&](const TIEBitmap& image, const TIEArea&) { share = IETransparentShare(image, maxAlpha); });
    return share;
}

int TZidarUdProc::CalcImagePalette(std::span<TRGB> palette, int maxColors)
{
    int found = -1;
    LookAtImage(IEColorFormats, [&](const TIEBitmap& image, const TIEArea& area) {
        const auto quantize = [&](const TIEBitmap& part) {
            return TIEQuantizer(part, palette, maxColors, true).FoundColors();
        };
        if (area.IsEmpty() || palette.empty())
            found = 0;
        else
            found = Selected() ? quantize(IECopyOfArea(image, area)) : quantize(image);
        std::ranges::fill(palette.subspan(size_t(found)), TColor2TRGB(clWhite));
    });
    return found;
}

double TZidarUdProc::GetDominantColor(TRGB& color)
{
    TColor found = TRGB2TColor(color);
    const double percentage = GetDominantColor(found);
    color = TColor2TRGB(found);
    return percentage;
}

double TZidarUdProc::GetDominantColor(TColor& color, std::span<const TColor> excluded)
{
    TIEDominantColor best = { color, -1 };
    AnalyseImage(Countable, [&](const TIEBitmap& image, const TIEArea& area) {
        const std::vector<TIEDominantColor> found = IEGetDominantColors(image, area, 1, { excluded });
        best = found.empty() ? TIEDominantColor { clBlack, -1 } : found.front();
    });
    color = best.Color;
    return best.Percentage;
}

int TZidarUdProc::GetDominantColor(std::span<TColor> colors, int count, double lighterThan, double darkerThan)
{
    colors = colors.first(std::min(size_t(std::max(count, 0)), colors.size()));
    int listed = -1;
    AnalyseImage(IEColorFormats, [&](const TIEBitmap& image, const TIEArea& area) {
        const auto found = IEGetDominantColors(image, area, int(colors.size()), { {}, lighterThan, darkerThan });
        std::ranges::fill(colors, clNone);
        std::ranges::transform(found, colors.begin(), &TIEDominantColor::Color);
        listed = int(found.size());
    });
    return listed;
}

double TZidarUdProc::CompareWith(
    const TIEBitmap& second, TIEBitmap* diff, bool checkAlpha, double coverage, TIECompareMethod method)
{
    double similarity = -1;
    AnalyseImage({}, [&](const TIEBitmap& image, const TIEArea&) {
        similarity = IECompareImages(image, second, { diff, checkAlpha, coverage, method });
    });
    return similarity;
}

double TZidarUdProc::CompareWith(const QRect& rect, const TIEBitmap& second, const QRect& secondRect, TIEBitmap* diff,
    double coverage, TIECompareMethod method)
{
    double similarity = -1;
    AnalyseImage({}, [&](const TIEBitmap& image, const TIEArea&) {
        similarity = IECompareImageRects(image, rect, second, secondRect, { diff, false, coverage, method });
    });
    return similarity;
}

bool TZidarUdProc::ComputeImageEquality(const TIEBitmap& second, TIEImageEquality& statistics)
{
    return AnalyseImage({}, [&](const TIEBitmap& image, const TIEArea&) {
        statistics = IEComputeImageEquality(image, second);
    }) && statistics.Equal;
}
