// Operations that paint the selection over.
#include "imaging/processing/engine/Proc.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/drawing/Canvas.h"
#include "imaging/processing/fills/Fill.h"
#include "imaging/processing/pixels/ColorRows.h"

namespace {

QRect RectOf(const TIEArea& area)
{
    return { area.x1, area.y1, area.Width(), area.Height() };
}

} // namespace

void TZidarUdProc::Fill(TRGB fillColor, double opacity)
{
    ProcessSelection("Fill", ieopFill, {}, [&](TIEBitmap& bitmap, const TIEArea& area) {
        if (opacity < 1)
            IEDrawAlphaRect(bitmap, RectOf(area), TRGB2TColor(fillColor), IERound(opacity * 255));
        else
            IEFillRectColor(bitmap, area.x1, area.y1, area.x2, area.y2, fillColor, OnProgress);
    });
}

void TZidarUdProc::Fill(TColor fillColor, double opacity)
{
    Fill(IEResolvedRGB(fillColor), opacity);
}

void TZidarUdProc::GradientFill(TColor startColor, TColor endColor, TIEGradientDir direction, TIEWeighting weighting)
{
    ProcessSelection("Fill", ieopFill, {}, [&](TIEBitmap& bitmap, const TIEArea& area) {
        IEGradientFillRect(bitmap, area, startColor, endColor, direction, weighting);
    });
}

void TZidarUdProc::GradientFill(TColor startColor, TColor endColor, TIEGDIPlusGradient direction)
{
    if (direction == gpgHorizontal || direction == gpgVertical) {
        GradientFill(startColor, endColor, direction == gpgHorizontal ? gdHorizontal : gdVertical, iewLinear);
        return;
    }
    ProcessSelection("Fill", ieopFill, {}, [&](TIEBitmap& bitmap, const TIEArea& area) {
        TIECanvas(bitmap, false, false).GradientFillRect(RectOf(area), startColor, endColor, direction);
    });
}

void TZidarUdProc::AlphaFill(uint8_t value)
{
    AlphaFill(value, value, gdVertical, iewLinear);
}

void TZidarUdProc::AlphaFill(uint8_t startValue, uint8_t endValue, TIEGradientDir direction, TIEWeighting weighting)
{
    ProcessSelection("Fill", ieopFill, {}, [&](TIEBitmap& bitmap, const TIEArea& area) {
        IEAlphaGradientRect(bitmap, area, startValue, endValue, direction, weighting);
    });
}
