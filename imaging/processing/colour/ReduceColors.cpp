#include "imaging/processing/colour/ReduceColors.h"

#include "imaging/bitmap/quantizer/Quantizer.h"
#include "imaging/processing/colour/BlackAndWhite.h"
#include "imaging/processing/pixels/PixelMaps.h"

namespace {

uint8_t Level(int step, int steps)
{
    return uint8_t((step * 510 + steps - 1) / (2 * (steps - 1)));
}

std::vector<TRGB> GrayRamp(int steps)
{
    std::vector<TRGB> palette;
    for (int i = 0; i < steps; ++i)
        palette.push_back({ Level(i, steps), Level(i, steps), Level(i, steps) });
    return palette;
}

std::vector<TRGB> ColorCube(int reds, int greens, int blues)
{
    std::vector<TRGB> palette;
    for (int i = 0; i < reds * greens * blues; ++i)
        palette.push_back(
            { Level(i % blues, blues), Level(i / blues % greens, greens), Level(i / blues / greens, reds) });
    return palette;
}

std::vector<TRGB> ChosenPalette(const TIEBitmap& image, int numColors)
{
    std::vector<TRGB> palette(size_t(std::clamp(numColors, 1, 256)));
    if (!image.IsEmpty())
        palette.resize(size_t(TIEQuantizer(image, palette, numColors).FoundColors()));
    return palette;
}

} // namespace

std::vector<TRGB> IEMakePalette(TIEPaletteType type, const TIEBitmap& image)
{
    struct TSteps
    {
        int Red, Green = 0, Blue = 0; // red alone: of gray
    };
    constexpr TSteps Fixed[] = { { 2 }, { 2, 2, 2 }, { 3, 3, 3 }, { 4, 4, 4 }, { 5, 5, 5 }, { 6, 6, 6 }, { 6, 7, 6 },
        { 8, 8, 4 }, { 4 }, { 16 }, { 256 } };
    if (type == ieptMedianCut || type > ieptFixedGray256)
        return ChosenPalette(image, 256);
    const TSteps steps = Fixed[type - ieptFixedBW];
    return steps.Green == 0 ? GrayRamp(steps.Red) : ColorCube(steps.Red, steps.Green, steps.Blue);
}

std::vector<TRGB> IEQuantizeToPalette(TIEBitmap& bitmap, int numColors, const TIEProgressEvent& onProgress)
{
    std::vector<TRGB> palette(size_t(std::clamp(numColors, 1, TIEQuantizer::MostColors)));
    if (bitmap.IsEmpty() || !bitmap.CheckFormat_Exception(IEColorFormats))
        return palette;
    const TIEQuantizer quantizer(bitmap, palette, numColors);
    IEMapColors(bitmap, TIEArea::Of(bitmap), onProgress,
        [&](TRGB color) { return palette[size_t(quantizer.GetRGBIndex(color))]; });
    return palette;
}

void IEDitherToPalette(const TIEBitmap& source, TIEBitmap& dest, int numColors, const TIEProgressEvent& onProgress)
{
    TIEBitmap result = IEDither(source, ChosenPalette(source, numColors), iedtErrorDiffusion, onProgress);
    result.SetPaletteUsed(numColors);
    dest.SwitchTo(result);
}

bool IECanConvertFormat(TIEPixelFormat format, size_t paletteSize)
{
    return format == ie8p ? paletteSize >= 1 && paletteSize <= 256 : format != ieNull;
}

void IEConvertFormat(TIEBitmap& bitmap, TIEPixelFormat format, std::span<const TRGB> palette, TIEDitherType dither,
    const TIEProgressEvent& onProgress)
{
    if (bitmap.IsEmpty() || !IECanConvertFormat(format, palette.size()))
        return;
    if (format == ie8p || format == ie1g) {
        const std::vector<TRGB> blackAndWhite = GrayRamp(2);
        TIEBitmap result = IEDither(bitmap, format == ie1g ? blackAndWhite : palette, dither, onProgress);
        if (format == ie1g)
            IEConvertToBWThreshold(result, 128, true);
        bitmap.SwitchTo(result);
    } else if (!bitmap.SetPixelFormat(format)) {
        IERaiseNoMemory();
    }
}
