// Operations that change the colours of pixels.
#include "imaging/processing/engine/Proc.h"

#include "imaging/processing/colour/ColorRanges.h"
#include "imaging/processing/colour/Merge.h"
#include "imaging/processing/colour/Tints.h"
#include "imaging/processing/pixels/ColorRows.h"
#include "imaging/processing/pixels/PixelMaps.h"

void TZidarUdProc::HSLvar(int hue, int saturation, int lightness)
{
    ProcessSelection("Adjust HSL", ieopHSLvar, IEColorFormats, [&](TIEBitmap& bitmap, const TIEArea& area) {
        IEHSLvar(bitmap, area, hue, saturation, lightness, OnProgress);
    });
}

void TZidarUdProc::HSVvar(int hue, int saturation, int value)
{
    ProcessSelection("Adjust HSV", ieopHSVvar, IEColorFormats,
        [&](TIEBitmap& bitmap, const TIEArea& area) { IEHSVvar(bitmap, area, hue, saturation, value, OnProgress); });
}

void TZidarUdProc::ConvertToGray()
{
    ProcessSelection("Convert to Gray", ieopConvertToGray, IEColorFormats,
        [&](TIEBitmap& bitmap, const TIEArea& area) { IEConvertToGray(bitmap, area, OnProgress); });
}

void TZidarUdProc::ConvertToSepia(int depth)
{
    ProcessSelection("Sepia", ieopConvertToSepia, IEColorFormats,
        [&](TIEBitmap& bitmap, const TIEArea& area) { IEConvertToSepia(bitmap, area, depth, OnProgress); });
}

void TZidarUdProc::Merge(const TIEBitmap& source, int percentKept)
{
    const TIEOperation merge(ieopMerge, ieopMerge.Hidden, IEHidesPeople(1 - percentKept / 100.0) ? iepCover : iepStay);
    ProcessSelection(
        QString("Merge %1%").arg(percentKept), merge, { ie24RGB }, [&](TIEBitmap& bitmap, const TIEArea& area) {
            TIEBitmap copy;
            IEMerge(bitmap, area, AutoConvertFormat ? IEBitmapAs24(source, copy) : source, percentKept, OnProgress);
        });
}

void TZidarUdProc::Merge(const QImage& source, int percentKept)
{
    Merge(TIEBitmap(source), percentKept);
    FinishWork();
}

void TZidarUdProc::Merge(const TIEBitmap& source, const TIEBitmap& mask)
{
    ProcessSelection("Merge with Mask", ieopMergeWithMask, { ie24RGB }, [&](TIEBitmap& bitmap, const TIEArea& area) {
        TIEBitmap copy;
        IEMergeWithMask(bitmap, area, AutoConvertFormat ? IEBitmapAs24(source, copy) : source, mask);
    });
}

void TZidarUdProc::CastColorRange(TRGB beginColor, TRGB endColor, TRGB castColor)
{
    ProcessSelection("Cast Color Range", ieopCastColorRange, { ie8g, ie24RGB, ie32RGB },
        [&](TIEBitmap& bitmap, const TIEArea& area) {
            if (bitmap.PixelFormat() == ie8g)
                IEIndexRangeCast(bitmap, area, beginColor.r, endColor.r, castColor.r, -1, OnProgress);
            else
                IEColorRangeCast(bitmap, area, { beginColor, endColor }, castColor, OnProgress);
        });
}

void TZidarUdProc::CastColorRange(TColor beginColor, TColor endColor, TColor castColor)
{
    CastColorRange(IEResolvedRGB(beginColor), IEResolvedRGB(endColor), IEResolvedRGB(castColor));
}

void TZidarUdProc::CastColorRange(TRGB oldColor, TRGB newColor, int tolerance)
{
    const TIEColorRange range = TIEColorRange::Around(oldColor, tolerance);
    CastColorRange(range.Low, range.High, newColor);
}

int TZidarUdProc::MatchHSVRange(int hueBegin, int hueEnd, int satBegin, int satEnd, int valBegin, int valEnd,
    bool colorizeMatched, TRGB matchColor, bool colorizeNonMatched, TRGB nonMatchColor)
{
    const auto given = [](bool wanted, TRGB color) { return wanted ? std::optional(color) : std::nullopt; };
    int count = 0;
    ProcessSelection("Match HSV Range", ieopMatchHSVRange, IEColorFormats, [&](TIEBitmap& bitmap, const TIEArea& area) {
        count = IEMatchHSVRange(bitmap, area, { hueBegin, satBegin, valBegin }, { hueEnd, satEnd, valEnd },
            given(colorizeMatched, matchColor), given(colorizeNonMatched, nonMatchColor), OnProgress);
    });
    return count;
}
