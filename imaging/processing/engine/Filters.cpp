// Operations in which a pixel becomes a function of its neighbours.
#include "imaging/processing/engine/Proc.h"

#include "imaging/bitmap/Mask.h"
#include "imaging/processing/engine/FilterPresets.h"
#include "imaging/processing/filters/Convolution.h"
#include "imaging/processing/filters/GaussianBlur.h"
#include "imaging/processing/filters/Median.h"
#include "imaging/processing/filters/Wallis.h"
#include "imaging/processing/pixels/PixelMaps.h"

void TZidarUdProc::Blur(double radius)
{
    ProcessSelection("Blur", ieopBlur, { ie8g, ie24RGB },
        [&](TIEBitmap& bitmap, const TIEArea& area) { IEGaussianBlurArea(bitmap, area, radius, OnProgress); });
}

void TZidarUdProc::Convolve(std::span<const double> values, int kernelWidth, int kernelHeight, double factor)
{
    const TIEKernel kernel = { values, kernelWidth, kernelHeight, factor };
    kernel.Check();
    ProcessSelection("Convolve", ieopConvolve, IEColorFormats, [&](TIEBitmap& bitmap, const TIEProcArea& area) {
        if (!area.Extracted)
            return IEConvolve(bitmap, area, kernel, OnProgress);
        // The pixels around the selection are neighbours too.
        const QRect box = area.Mask->Bounds();
        const int dx = kernelWidth / 2, dy = kernelHeight / 2;
        const TIEArea around =
            TIEArea { box.left() - dx, box.top() - dy, box.right() + 1 + dx, box.bottom() + 1 + dy }.ClippedTo(
                IEBitmap());
        TIEBitmap wider = IECopyOfArea(IEBitmap(), around, true);
        IEConvolve(wider, TIEArea::Of(wider), kernel, OnProgress);
        wider.CopyRectTo(bitmap, box.x() - around.x1, box.y() - around.y1, 0, 0, box.width(), box.height(), false);
    });
}

void TZidarUdProc::ApplyFilter(const TGraphFilter& filter)
{
    ProcessSelection("Filter", ieopApplyFilter, { ie24RGB },
        [&](TIEBitmap& bitmap, const TIEArea& area) { IEApplyFilter(bitmap, area, filter, OnProgress); });
}

void TZidarUdProc::ApplyFilterPreset(int index)
{
    ApplyFilter(IEGetFilterPreset(index));
}

void TZidarUdProc::MedianFilter(
    int windowX, int windowY, int brightness, int contrast, int multiplier, int threshold, TIEMedFilType type)
{
    ProcessSelection("Median Filter", ieopMedianFilter, { ie24RGB }, [&](TIEBitmap& bitmap, const TIEArea& area) {
        IEMedianFilter(
            bitmap, area, { windowX, windowY, brightness, contrast, multiplier, threshold, type }, OnProgress);
    });
}

void TZidarUdProc::WallisFilter(
    int winWidth, int winHeight, int mean, int stDev, int inGain, int edge, int limit, bool thresholding)
{
    ProcessSelection("Wallis Filter", ieopWallisFilter, IEColorFormats, [&](TIEBitmap& bitmap, const TIEArea& area) {
        IEWallisFilter(
            bitmap, area, { winWidth, winHeight, mean, stDev, inGain, edge, limit, thresholding }, OnProgress);
    });
}
