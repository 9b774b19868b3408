// Operations in which a pixel becomes a function of its neighbours.
#include "imaging/processing/engine/Proc.h"

#include "imaging/processing/filters/GaussianBlur.h"

void TZidarUdProc::Blur(double radius)
{
    ProcessSelection("Blur", ieopBlur, { ie8g, ie24RGB },
        [&](TIEBitmap& bitmap, const TIEArea& area) { IEGaussianBlurArea(bitmap, area, radius, OnProgress); });
}
