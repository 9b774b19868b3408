// Operations that set colour or transparency over a region, or fade it.
#include "imaging/processing/engine/Proc.h"

#include "imaging/processing/alpha/AlphaLevels.h"
#include "imaging/processing/alpha/Reflection.h"
#include "imaging/processing/alpha/Transparency.h"
#include "imaging/processing/fills/FloodFill.h"
#include "imaging/processing/pixels/ColorRows.h"
#include "imaging/processing/pixels/PixelMaps.h"

void TZidarUdProc::CastColor(
    int bmpX, int bmpY, TColor newColor, int tolerance, int sampleSize, bool maxFilter, int newAlpha)
{
    if (newAlpha > 0 && newAlpha < 255)
        CheckNotChannel();
    const TIEFloodSeed seed = { bmpX, bmpY, tolerance, sampleSize, maxFilter };
    ProcessRegion("Flood Fill", ieopCastColor, IEColorFormats, [&](TIEBitmap& bitmap) {
        const auto [blue, green, red] = IEResolvedRGB(newColor);
        if (bitmap.AlphaLocation() == iaRGBA && newColor != clNone)
            IEFloodFillRGBA(bitmap, seed, { blue, green, red, IELimit255(newAlpha < 0 ? 255 : newAlpha) }, OnProgress);
        else
            IEFloodFill(bitmap, seed, newColor, newAlpha, OnProgress);
    });
}

void TZidarUdProc::CastColor(
    int bmpX, int bmpY, TRGB newColor, int tolerance, int sampleSize, bool maxFilter, int newAlpha)
{
    CastColor(bmpX, bmpY, TRGB2TColor(newColor), tolerance, sampleSize, maxFilter, newAlpha);
}

void TZidarUdProc::CastAlpha(
    int bmpX, int bmpY, int newAlpha, int tolerance, int sampleSize, bool maxFilter, TColor colorFill)
{
    CheckNotChannel();
    ProcessRegion(
        "Alpha Fill", ieopCastAlpha, colorFill == clNone ? TIEPixelFormats() : IEColorFormats, [&](TIEBitmap& bitmap) {
            bitmap.AlphaChannel();
            IEFloodFill(bitmap, { bmpX, bmpY, tolerance, sampleSize, maxFilter }, colorFill, newAlpha, OnProgress);
        });
}

void TZidarUdProc::CastAlphaRange(int beginAlpha, int endAlpha, int castAlpha, int outerValue)
{
    ProcessSelection("Cast Alpha Range", ieopCastAlphaRange, {}, [&](TIEBitmap& bitmap, const TIEArea& area) {
        IEChangeAlpha(bitmap, [&](TIEBitmap& alpha) {
            IEAlphaRangeCast(alpha, area, beginAlpha, endAlpha, castAlpha, outerValue, OnProgress);
        });
    });
}

void TZidarUdProc::FeatherAlphaEdges(int featherDepth)
{
    ProcessWholeImage("Feather Edges", ieopFeatherAlphaEdges, ietUnknown,
        [&](TIEBitmap& bitmap) { IEFeatherAlphaEdges(bitmap, TIEArea::Of(bitmap), featherDepth, true); });
}

void TZidarUdProc::Reflection(int minAlpha, int maxAlpha, int percentage)
{
    ProcessWholeImage("Reflection", ieopReflection, ietProcessing, ie24RGB,
        [&](TIEBitmap& bitmap) { IEReflection(bitmap, minAlpha, maxAlpha, percentage, OnProgress); });
}
