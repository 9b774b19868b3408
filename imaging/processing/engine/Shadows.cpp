// Operations that follow or shape the image's outline.
#include "imaging/processing/engine/Proc.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/alpha/RoundCorners.h"
#include "imaging/processing/alpha/Shadow.h"
#include "imaging/processing/pixels/ColorRows.h"

#include <QTransform>

#include <cmath>

void TZidarUdProc::AddSoftShadow(
    double radius, int offsetX, int offsetY, bool adaptSize, TColor shadowColor, int intensity, int bgAlphaThreshold)
{
    ProcessWholeImage("Add Soft Shadow", ieopAddSoftShadow, ietProcessing, { ie1g, ie24RGB }, [&](TIEBitmap& bitmap) {
        const int margin = adaptSize ? IEShadowMargin(offsetX, offsetY, radius) / 2 : 0;
        IEAddSoftShadow(bitmap, radius, offsetX, offsetY, intensity, adaptSize, IEResolvedRGB(shadowColor),
            bgAlphaThreshold, OnProgress);
        TellPictureMoved(QTransform::fromTranslate(margin, margin));
    });
}

void TZidarUdProc::AddSoftShadow(double radius, int offset, TIEShadowPosition position, bool adaptSize,
    TColor shadowColor, int intensity, int bgAlphaThreshold)
{
    if (position == iespInner) {
        AddInnerShadow(radius, 0, 0, shadowColor);
        return;
    }
    const int distance = position == iespAll ? 0 : IETrunc(std::abs(double(offset)));
    const bool left = position == iespTopLeft || position == iespBottomLeft;
    const bool top = position == iespTopLeft || position == iespTopRight;
    AddSoftShadow(radius, left ? -distance : distance, top ? -distance : distance, adaptSize, shadowColor, intensity,
        bgAlphaThreshold);
}

void TZidarUdProc::AddInnerShadow(double radius, int offsetX, int offsetY, TColor shadowColor)
{
    ProcessWholeImage("Add Inner Shadow", ieopAddInnerShadow, ietProcessing, ie24RGB, [&](TIEBitmap& bitmap) {
        IEAddInnerShadow(bitmap, radius, offsetX, offsetY, IEResolvedRGB(shadowColor), OnProgress);
    });
}

void TZidarUdProc::RoundImage(int roundWidth, int roundHeight)
{
    CheckNotChannel();
    ProcessSelection("Round Image", ieopRoundImage, {},
        [&](TIEBitmap& bitmap, const TIEArea&) { IERoundCorners(bitmap, roundWidth, roundHeight); });
}
