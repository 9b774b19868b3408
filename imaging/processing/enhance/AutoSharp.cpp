#include "imaging/processing/enhance/AutoSharp.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/analysis/ShenCastan.h"
#include "imaging/processing/filters/GaussianBlur.h"
#include "imaging/processing/filters/Sharpen.h"
#include "imaging/processing/pixels/GrayPlane.h"
#include "imaging/processing/pixels/NearLevel.h"
#include "imaging/processing/pixels/Stages.h"

void IEAutoSharp(TIEBitmap& bitmap, int intensity, double rate, const TIEProgressEvent& onProgress)
{
    constexpr int EdgeWindow = 7, Neighbourhood = 5;
    constexpr double EdgeSmoothing = 0.9, MapBlur = 4;
    if (!bitmap.CheckFormat_Exception(ie24RGB, 6060110) || bitmap.IsEmpty())
        return;
    TIEStages stages(onProgress);
    TIEBitmap edges;
    IEShenCastan(bitmap, edges, EdgeWindow, rate, EdgeSmoothing, 0, true, stages.Between(0, 70));
    TIEBitmap map = IEGrayPlane(edges);
    IEGaussianBlur(map, MapBlur, stages.Between(70, 80));
    std::array<double, 256> factors;
    for (size_t level = 0; level < factors.size(); ++level)
        factors[level] = IEBoundedFactor(IERound(double(255 - level) / 255 * intensity) / 10.0);
    IESharpenByMap(bitmap, map, factors, Neighbourhood, stages.Between(80, 100));
}
