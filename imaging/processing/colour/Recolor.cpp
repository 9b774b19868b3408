#include "imaging/processing/colour/Recolor.h"

#include "imaging/bitmap/ColorModels.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/processing/pixels/RealColors.h"

#include <cmath>

namespace {

bool Between(uint8_t level, uint8_t from, uint8_t to)
{
    return (level >= from) & (level <= to);
}

} // namespace

void IEScaleSaturation(TIEBitmap& bitmap, const TIEArea& area, double percent, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception(IEColorFormats, 6060113))
        return;
    IEMapRealColors(bitmap, area, onProgress, [factor = IEBoundedFactor(percent / 100)](TRealColor color) {
        const double gray = 0.3 * color.r + 0.59 * color.g + 0.11 * color.b;
        const auto scaled = [&](double level) { return gray + factor * (level - gray); };
        return TRealColor { scaled(color.b), scaled(color.g), scaled(color.r) };
    });
}

void IEAdjustTint(
    TIEBitmap& bitmap, const TIEArea& area, int degrees, TRGB keptFrom, TRGB keptTo, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception(IEColorFormats, 6060115))
        return;
    const double angle = float(degrees * 3.14159 / 180);
    const double cosine = float(std::cos(angle)), sine = float(std::sin(angle));
    IEMapColors(bitmap, area, onProgress, [=](TRGB color) {
        const auto luma100 = int16_t(30 * color.r + 59 * color.g + 11 * color.b), luma = IEHundredths(luma100);
        const int red = IEHundredths(100 * color.r - luma100), blue = IEHundredths(100 * color.b - luma100);
        const auto newBlue = int16_t(IERoundBounded(cosine * blue - sine * red)),
                   newRed = int16_t(IERoundBounded(sine * blue + cosine * red));
        const int16_t newGreen = IEHundredths(-51 * newRed - 19 * newBlue);
        // All bits or none: a branch would stop the vectors.
        const auto kept = uint8_t(-(int(Between(color.r, keptFrom.r, keptTo.r))
            & int(Between(color.g, keptFrom.g, keptTo.g)) & int(Between(color.b, keptFrom.b, keptTo.b))));
        const auto level = [&](uint8_t old, int16_t difference) {
            return uint8_t((old & kept) | (IEWithin<int16_t>(int16_t(luma + difference), 0, 255) & ~kept));
        };
        return TRGB { level(color.b, newBlue), level(color.g, newGreen), level(color.r, newRed) };
    });
}

void IEColorize(TIEBitmap& bitmap, const TIEArea& area, int hue, int saturation, double luminosity,
    const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception({ ie8p, ie24RGB, ie32RGB }, 6060108))
        return;
    std::array<TRGB, 256> shades;
    for (size_t gray = 0; gray < shades.size(); ++gray)
        IEHSVToRGB(shades[gray], hue, saturation, IETrunc(luminosity * double(gray)));
    const TIEGlobalSettings& settings = IEGlobalSettings();
    const auto shadeOf = [&shades, red = settings.RedToGrayCoef, green = settings.GreenToGrayCoef,
                             blue = settings.BlueToGrayCoef](TRGB color) {
        return shades[uint8_t((color.r * red + color.g * green + color.b * blue) >> 8)];
    };
    if (bitmap.PixelFormat() == ie8p)
        std::ranges::transform(bitmap.Palette(), bitmap.Palette().begin(), shadeOf);
    else
        IEMapColors(bitmap, area, onProgress, shadeOf);
}

void IEMapGrayToColor(TIEBitmap& bitmap, const TIEArea& area, std::span<const TRGB> map)
{
    if (!bitmap.CheckFormat_Exception(IEColorFormats, 6060140) || map.empty())
        return;
    std::array<TRGB, 256> colors;
    for (size_t gray = 0; gray < colors.size(); ++gray)
        colors[gray] = map[gray * map.size() / 256];
    IEMapColors(bitmap, area, {}, [&colors, gray = TIEGrayWeights()](TRGB color) { return colors[gray(color)]; });
}
