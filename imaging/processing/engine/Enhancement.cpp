// Operations that make a photo look as it should have: balanced, evenly lit and sharp.
#include "imaging/processing/engine/Proc.h"

#include "imaging/processing/enhance/AutoSharp.h"
#include "imaging/processing/enhance/ColorEqualization.h"
#include "imaging/processing/enhance/LocalAdaptation.h"
#include "imaging/processing/enhance/RedEyes.h"
#include "imaging/processing/enhance/Retinex.h"
#include "imaging/processing/enhance/WhiteBalance.h"
#include "imaging/processing/filters/Sharpen.h"
#include "imaging/processing/pixels/PixelMaps.h"

void TZidarUdProc::WhiteBalance_Coef(double red, double green, double blue)
{
    ProcessRegion("White Balance", ieopWhiteBalance_Coef, IEColorFormats, [&](TIEBitmap& bitmap) {
        IEApplyChannelFactors(bitmap, { blue, green, red }, OnProgress);
    });
}

void TZidarUdProc::WhiteBalance_GrayWorld()
{
    ProcessRegion("White Balance", ieopWhiteBalance_GrayWorld, IEColorFormats,
        [&](TIEBitmap& bitmap) { IEGrayWorldBalance(bitmap, OnProgress); });
}

void TZidarUdProc::WhiteBalance_WhiteAt(int whiteX, int whiteY)
{
    ProcessRegion("White Balance", ieopWhiteBalance_WhiteAt, IEColorFormats,
        [&](TIEBitmap& bitmap) { IEWhiteAtBalance(bitmap, whiteX, whiteY, OnProgress); });
}

void TZidarUdProc::WhiteBalance_AutoWhite()
{
    ProcessRegion("White Balance", ieopWhiteBalance_AutoWhite, IEColorFormats,
        [&](TIEBitmap& bitmap) { IEAutoWhiteBalance(bitmap, OnProgress); });
}

void TZidarUdProc::AdjustGainOffset()
{
    ProcessRegion("Adjust Gain Offset", ieopAdjustGainOffset, { ie24RGB, ie48RGB, ie32RGB },
        [&](TIEBitmap& bitmap) { IEGainOffset(bitmap, OnProgress); });
}

void TZidarUdProc::AutoEnhance1(int subsampledSize, int slope, int cut, int neighbour)
{
    ProcessRegion("Auto-Enhance", ieopAutoEnhance1, ie24RGB,
        [&](TIEBitmap& bitmap) { IEEqualizeColors(bitmap, subsampledSize, slope, cut, neighbour, OnProgress); });
}

void TZidarUdProc::AutoEnhance2(int scaleCount, int scaleCurve, double variance, int scaleHigh, bool luminance)
{
    ProcessRegion("Auto-Enhance", ieopAutoEnhance2, IEColorFormats, [&](TIEBitmap& bitmap) {
        IERetinex(bitmap, scaleCount, scaleCurve, variance, scaleHigh, luminance, OnProgress);
    });
}

void TZidarUdProc::AutoEnhance3(double gamma, int saturation)
{
    ProcessRegion("Auto-Enhance", ieopAutoEnhance3, ie24RGB,
        [&](TIEBitmap& bitmap) { IEAdaptLuminance(bitmap, gamma, saturation, OnProgress); });
}

void TZidarUdProc::Sharpen(int intensity, int neighbourhood)
{
    ProcessSelection("Sharpen", ieopSharpen, IEColorFormats,
        [&](TIEBitmap& bitmap, const TIEArea& area) { IESharpen(bitmap, area, intensity, neighbourhood, OnProgress); });
}

void TZidarUdProc::AutoSharp(int intensity, double rate)
{
    ProcessRegion("Auto Sharpen", ieopAutoSharp, ie24RGB,
        [&](TIEBitmap& bitmap) { IEAutoSharp(bitmap, intensity, rate, OnProgress); });
}

void TZidarUdProc::UnsharpMask(double radius, double amount, double threshold)
{
    ProcessSelection("Unsharpen", ieopUnsharpMask, ie24RGB, [&](TIEBitmap& bitmap, const TIEArea& area) {
        IEUnsharpMask(bitmap, area, radius, amount, threshold, OnProgress);
    });
}

void TZidarUdProc::RemoveRedEyes()
{
    ProcessSelection("Remove Red-Eyes", ieopRemoveRedEyes, ie24RGB,
        [&](TIEBitmap& bitmap, const TIEArea& area) { IERemoveRedEyes(bitmap, area, OnProgress); });
}
