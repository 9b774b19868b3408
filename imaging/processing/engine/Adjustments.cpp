// Operations that adjust tone and colour by the user's numbers and tables.
#include "imaging/processing/engine/Proc.h"

#include "imaging/processing/colour/CubeLut.h"
#include "imaging/processing/colour/LocalThreshold.h"
#include "imaging/processing/colour/MoveChannels.h"
#include "imaging/processing/colour/Recolor.h"
#include "imaging/processing/colour/Temperature.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/tone/ToneTables.h"
#include "imaging/processing/tone/WeightedEqualization.h"

namespace {

TIEChannels ChannelsOf(bool red, bool green, bool blue)
{
    return TIEChannels((red ? iecRed : 0) | (green ? iecGreen : 0) | (blue ? iecBlue : 0));
}

} // namespace

void TZidarUdProc::Contrast2(double amount)
{
    ProcessRegion("Contrast", ieopContrast2, IEColorFormats,
        [&](TIEBitmap& bitmap) { IEEqualizeValue(bitmap, amount, OnProgress); });
}

void TZidarUdProc::Contrast3(int change, int midpoint, bool doRed, bool doGreen, bool doBlue)
{
    ProcessSelection("Contrast", ieopContrast3, IEColorFormats, [&](TIEBitmap& bitmap, const TIEArea& area) {
        IEContrastAboutMidpoint(bitmap, area, change, midpoint, ChannelsOf(doRed, doGreen, doBlue), OnProgress);
    });
}

void TZidarUdProc::Intensity(
    int loLimit, int hiLimit, int change, bool useAverageRGB, bool doRed, bool doGreen, bool doBlue)
{
    ProcessSelection("Intensity", ieopIntensity, IEColorFormats, [&](TIEBitmap& bitmap, const TIEArea& area) {
        IEIntensityInRange(
            bitmap, area, loLimit, hiLimit, change, useAverageRGB, ChannelsOf(doRed, doGreen, doBlue), OnProgress);
    });
}

void TZidarUdProc::AdjustBrightnessContrastSaturation(int brightness, int contrast, int saturation)
{
    ProcessSelection("Adjust Brightness/Contrast/Saturation", ieopAdjustBrightnessContrastSaturation, IEColorFormats,
        [&](TIEBitmap& bitmap, const TIEArea& area) {
            IEAdjustBrightnessContrastSaturation(bitmap, area, brightness, contrast, saturation, OnProgress);
        });
}

void TZidarUdProc::AdjustLumSatHistogram(double saturation, double luminance)
{
    ProcessRegion("Adjust Luminance/Saturation", ieopAdjustLumSatHistogram, IEColorFormats,
        [&](TIEBitmap& bitmap) { IEEqualizeSaturationAndValue(bitmap, saturation, luminance, OnProgress); });
}

void TZidarUdProc::AdjustSaturation(int amount)
{
    ProcessSelection("Saturation", ieopAdjustSaturation, IEColorFormats,
        [&](TIEBitmap& bitmap, const TIEArea& area) { IEScaleSaturation(bitmap, area, amount + 100.0, OnProgress); });
}

void TZidarUdProc::AdjustTint(int amount)
{
    AdjustTint(amount, TColor2TRGB(clWhite), TColor2TRGB(clBlack)); // no colour lies in this range
}

void TZidarUdProc::AdjustTint(int amount, TRGB fixedColorStart, TRGB fixedColorEnd)
{
    ProcessSelection("Adjust Tint", ieopAdjustTint, IEColorFormats, [&](TIEBitmap& bitmap, const TIEArea& area) {
        IEAdjustTint(bitmap, area, amount, fixedColorStart, fixedColorEnd, OnProgress);
    });
}

void TZidarUdProc::AdjustTint(int amount, QPoint fixedColorPos)
{
    ProcessRegion("Adjust Tint", ieopAdjustTint, IEColorFormats, [&](TIEBitmap& bitmap) {
        if (!QRect(0, 0, bitmap.Width(), bitmap.Height()).contains(fixedColorPos))
            return;
        const TRGB fixed = bitmap.GetPixels(fixedColorPos.x(), fixedColorPos.y());
        IEAdjustTint(bitmap, TIEArea::Of(bitmap), amount, fixed, fixed, OnProgress);
    });
}

void TZidarUdProc::AdjustTemperature(int temperature)
{
    ProcessSelection("Adjust Temperature", ieopAdjustTemperature, IEColorFormats,
        [&](TIEBitmap& bitmap, const TIEArea& area) { IEAdjustTemperature(bitmap, area, temperature, OnProgress); });
}

void TZidarUdProc::Colorize(int hue, int saturation, double luminosity)
{
    // A palette belongs to the whole image.
    ProcessSelection("Colorize", ieopColorize, Selected() ? IEColorFormats : TIEPixelFormats(ie8p, ie24RGB, ie32RGB),
        [&](TIEBitmap& bitmap, const TIEArea& area) {
            IEColorize(bitmap, area, hue, saturation, luminosity, OnProgress);
        });
}

void TZidarUdProc::MapGrayToColor(std::span<const TRGB> map)
{
    ProcessSelection("Map Gray to Color", ieopMapGrayToColor, IEColorFormats,
        [&](TIEBitmap& bitmap, const TIEArea& area) { IEMapGrayToColor(bitmap, area, map); });
}

void TZidarUdProc::ApplyCubeLUT(const TIE3DLutArray& lut3D, bool interpolate)
{
    ProcessSelection("Adjust Colors", ieopApplyCubeLUT, IEColorFormats,
        [&](TIEBitmap& bitmap, const TIEArea& area) { IEApplyCubeLUT(bitmap, area, lut3D, interpolate, OnProgress); });
}

void TZidarUdProc::ApplyCubeLUT(const QString& lutFile, bool interpolate)
{
    ApplyCubeLUT(IELoadCubeLUT(lutFile), interpolate);
}

void TZidarUdProc::ShiftChannel(int offsetX, int offsetY, TIEChannel channel, int fillValue)
{
    if (channel != iecRed && channel != iecGreen && channel != iecBlue)
        return;
    ProcessRegion("Shift Channel", ieopShiftChannel, { ie24RGB, ie48RGB },
        [&](TIEBitmap& bitmap) { IEShiftChannel(bitmap, offsetX, offsetY, channel, fillValue, OnProgress); });
}

void TZidarUdProc::DisposeChannels(const QString& newDispo)
{
    ProcessRegion("Reorder Color Channels", ieopDisposeChannels, { ie24RGB, ie48RGB, ie32RGB },
        [&](TIEBitmap& bitmap) { IEReorderChannels(bitmap, newDispo, OnProgress); });
}

void TZidarUdProc::ConvertToBWLocalThreshold(int winSize, TIEThreshMode mode, int offset, bool allowAlpha)
{
    ProcessWholeImage("Monochrome", ieopConvertToBWLocalThreshold, ietProcessing, [&](TIEBitmap& bitmap) {
        IEConvertToBWLocalThreshold(bitmap, bitmap, winSize, mode, offset, allowAlpha, OnProgress);
    });
}
