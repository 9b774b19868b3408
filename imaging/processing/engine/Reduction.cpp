// Operations that give the image fewer colours or another pixel format.
#include "imaging/processing/engine/Proc.h"

#include "imaging/bitmap/quantizer/Quantizer.h"
#include "imaging/processing/colour/BlackAndWhite.h"
#include "imaging/processing/colour/ReduceColors.h"
#include "imaging/processing/pixels/ColorRows.h"
#include "imaging/processing/pixels/PixelMaps.h"

namespace {

// Answers the colours that are left; none where the image stays as it is.
std::vector<TRGB> Reduce(TIEBitmap& bitmap, int numColors, TIEDitherMethod method, const TIEProgressEvent& onProgress)
{
    if (numColors > TIEQuantizer::MostColors)
        return {};
    if (numColors >= 3)
        return IEQuantizeToPalette(bitmap, numColors, onProgress);
    if (method == ieOrdered)
        IEConvertToBWOrdered(bitmap, true, onProgress);
    else
        IEConvertToBWThreshold(bitmap, IEThresholdByAverage, true, onProgress);
    return IEMakePalette(ieptFixedBW, bitmap);
}

constexpr TIEPixelFormats Convertible = { ie1g, ie8p, ie8g, ie16g, ie24RGB, ieCMYK, ie48RGB, ie32RGB };

} // namespace

void TZidarUdProc::ConvertTo(int numColors, TIEDitherMethod method)
{
    const QString caption = QString::asprintf("Convert to %d colors", numColors);
    ProcessWholeImage(caption, ieopConvertToColors, ietProcessing, IEColorFormats, [&](TIEBitmap& bitmap) {
        if (method != ieDithering || numColors < 3 || numColors > 256) {
            Reduce(bitmap, numColors, method, OnProgress);
            return;
        }
        IEDitherToPalette(bitmap, bitmap, numColors, OnProgress);
        if (AttachedBitmap())
            IEConvertFormat(bitmap, ie24RGB, {}, iedtSolid);
    });
}

void TZidarUdProc::ConvertToPalette(int numColors, std::span<TRGB> outPalette, TIEDitherMethod method)
{
    if (numColors == 0)
        return;
    ProcessWholeImage(
        "Convert to Palette", ieopConvertToPalette, ietProcessing, IEColorFormats, [&](TIEBitmap& bitmap) {
            const std::vector<TRGB> colors = Reduce(bitmap, numColors, method, OnProgress);
            std::copy_n(colors.begin(), std::min(colors.size(), outPalette.size()), outPalette.begin());
        });
}

bool TZidarUdProc::ConvertTo(TIEPixelFormat format, TIEPaletteType palette, TIEDitherType dither, bool checkOnly)
{
    const auto convert = [&](TIEBitmap& bitmap) {
        const std::vector<TRGB> colors = format == ie8p ? IEMakePalette(palette, bitmap) : std::vector<TRGB>();
        IEConvertFormat(bitmap, format, colors, dither, OnProgress);
    };
    return IECanConvertFormat(format, 256)
        && (checkOnly
            || ProcessWholeImage("Convert to Palette", ieopConvertToPaletteType, ietProcessing, Convertible, convert));
}

bool TZidarUdProc::ConvertTo(TIEPixelFormat format, std::span<const TRGB> palette, TIEDitherType dither, bool checkOnly)
{
    const auto convert = [&](TIEBitmap& bitmap) { IEConvertFormat(bitmap, format, palette, dither, OnProgress); };
    return IECanConvertFormat(format, palette.size())
        && (checkOnly
            || ProcessWholeImage("Convert to Palette", ieopConvertToOwnPalette, ietProcessing, Convertible, convert));
}

void TZidarUdProc::ConvertToBWOrdered(bool allowAlpha)
{
    ProcessWholeImage("Monochrome", ieopConvertToBWOrdered, ietProcessing, { ie24RGB },
        [&](TIEBitmap& bitmap) { IEConvertToBWOrdered(bitmap, allowAlpha, OnProgress); });
}

int TZidarUdProc::ConvertToBWThreshold(int threshold, bool allowAlpha)
{
    int used = -1;
    ProcessWholeImage("Monochrome", ieopConvertToBWThreshold, ietProcessing, { ie24RGB },
        [&](TIEBitmap& bitmap) { used = IEConvertToBWThreshold(bitmap, threshold, allowAlpha, OnProgress); });
    return used;
}

void TZidarUdProc::ConvertTo24Bit()
{
    if (PrepareBitmap({}, true) && IEBitmap().PixelFormat() == ie1g)
        ProcessWholeImage("Convert to 24bit", ieopConvertTo24Bit, ietProcessing,
            [&](TIEBitmap& bitmap) { IEConvert1To24(bitmap, bitmap, OnProgress); });
}
