// Operations that set colour or transparency over a region, or fade it.
#include "imaging/processing/engine/Proc.h"

#include "imaging/processing/alpha/AlphaLevels.h"
#include "imaging/processing/alpha/Reflection.h"
#include "imaging/processing/alpha/Transparency.h"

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
