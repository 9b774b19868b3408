// Analyses of what the image shows: its separate objects, and its likeness to another.
#include "imaging/processing/engine/Proc.h"

#include "imaging/processing/analysis/CompareHistograms.h"
#include "imaging/processing/analysis/SeparateObjects.h"
#include "imaging/processing/pixels/PixelMaps.h"

std::optional<std::vector<QRect>> TZidarUdProc::SeparateObjects(int quality, bool mergeCommonAreas, int minSize)
{
    std::optional<std::vector<QRect>> objects;
    AnalyseSelection({}, [&](const TIEBitmap& bitmap, const TIEArea&) {
        objects = IESeparateObjects(bitmap, quality, mergeCommonAreas, minSize);
    });
    return objects;
}

std::optional<std::vector<QRect>> TZidarUdProc::SeparateObjects(
    int quality, bool mergeCommonAreas, TRGB backgroundColorBegin, TRGB backgroundColorEnd, int minSize)
{
    std::optional<std::vector<QRect>> objects;
    AnalyseSelection({}, [&](const TIEBitmap& bitmap, const TIEArea&) {
        objects = IESeparateObjects(
            bitmap, quality, mergeCommonAreas, minSize, std::pair(backgroundColorBegin, backgroundColorEnd));
    });
    return objects;
}

double TZidarUdProc::CompareHistogramWith(const TIEBitmap& secondImage, TIECmpMode mode, bool grayScale)
{
    double likeness = 0;
    AnalyseWholeImage(IEColorFormats, [&](const TIEBitmap& bitmap) {
        if (bitmap.IsEmpty())
            return;
        TIEBitmap converted;
        if (AutoConvertFormat && !IEColorFormats.Contains(secondImage.PixelFormat()))
            IECheckMemory(converted.CopyAndConvertFormat(secondImage) || secondImage.IsEmpty());
        likeness = IECompareHistograms(bitmap, converted.IsEmpty() ? secondImage : converted, mode, grayScale);
    });
    return likeness;
}
