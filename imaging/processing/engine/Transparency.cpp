// Operations that make colours transparent.
#include "imaging/processing/engine/Proc.h"

#include "imaging/processing/alpha/ChromaKey.h"
#include "imaging/processing/alpha/Transparency.h"
#include "imaging/processing/pixels/ColorRows.h"
#include "imaging/processing/pixels/PixelMaps.h"

namespace {

// `findKey(region)` answers the key's colour, or none, which leaves the image as it is.
void RemoveBackdrop(TZidarUdProc& proc, double tolerance, int saturation, const TIEChromaKeyFinish& finish,
    const std::function<std::optional<TRGB>(const TIEBitmap&)>& findKey)
{
    proc.CheckNotChannel();
    proc.ProcessSelection(
        "Remove Chroma-Key", ieopRemoveChromaKey, IEColorFormats, [&](TIEBitmap& bitmap, const TIEArea&) {
            if (const std::optional<TRGB> key = findKey(bitmap))
                IERemoveChromaKey(bitmap, { *key, tolerance, saturation }, finish, proc.OnProgress);
        });
}

} // namespace

TRGB TZidarUdProc::GuessChromaKeyColor(double* tolerance)
{
    TIEChromaKey key;
    if (fZidarUdView && Selected())
        AnalyseSelection(IEColorFormats, [&](const TIEBitmap& bitmap, const TIEProcArea& area) {
            key = IEMeasureChromaKey(bitmap, TIESelected::InRegion(area.Mask), area, tolerance != nullptr);
        });
    else
        LookAtImage(IEColorFormats,
            [&](const TIEBitmap& image, const TIEArea&) { key = IEGuessChromaKeyColor(image, tolerance != nullptr); });
    if (tolerance)
        *tolerance = key.Tolerance;
    return key.Color;
}

void TZidarUdProc::RemoveChromaKey(
    int keyX, int keyY, double tolerance, int saturation, int featherEdges, int hueReduction, bool removeNoise)
{
    RemoveBackdrop(*this, tolerance, saturation, { featherEdges, hueReduction, removeNoise },
        [&](const TIEBitmap& region) -> std::optional<TRGB> {
            if (keyX == -1 && keyY == -1)
                return IEGuessChromaKeyColor(region, false).Color;
            if (!QRect(0, 0, region.Width(), region.Height()).contains(keyX, keyY))
                return std::nullopt;
            return region.GetPixels(keyX, keyY);
        });
}

void TZidarUdProc::RemoveChromaKey(
    TRGB key, double tolerance, int saturation, int featherEdges, int hueReduction, bool removeNoise)
{
    RemoveBackdrop(*this, tolerance, saturation, { featherEdges, hueReduction, removeNoise },
        [key](const TIEBitmap&) { return key; });
}

void TZidarUdProc::SetTransparentColors(TRGB minColor, TRGB maxColor, int alpha)
{
    ProcessSelection("Transparent Color", ieopSetTransparentColors, { ie1g, ie24RGB, ie32RGB },
        [&](TIEBitmap& bitmap, const TIEArea& area) {
            IESetTransparentColors(bitmap, area, { minColor, maxColor }, IELimit255(alpha), OnProgress);
        });
}

void TZidarUdProc::SetTransparentColors(TColor minColor, TColor maxColor, int alpha)
{
    SetTransparentColors(IEResolvedRGB(minColor), IEResolvedRGB(maxColor), alpha);
}

void TZidarUdProc::SetTransparentColors(TRGB color, int tolerance, int alpha)
{
    const TIEColorRange range = TIEColorRange::Around(color, tolerance);
    SetTransparentColors(range.Low, range.High, alpha);
}
