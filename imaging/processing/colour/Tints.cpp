#include "imaging/processing/colour/Tints.h"

#include "imaging/processing/pixels/RealColors.h"

void IEHSLvar(
    TIEBitmap& bitmap, const TIEArea& area, int hue, int saturation, int lightness, const TIEProgressEvent& onProgress)
{
    constexpr int FarthestTurn = 360'000; // keeps the levels within int
    const THSL shift = { std::clamp(hue, -FarthestTurn, FarthestTurn) / 360.0, saturation / 100.0, lightness / 100.0 };
    const double grayShift = hue == 0 ? 0 : shift.s;
    IEMapRealColors(bitmap, area, onProgress, [shift, grayShift](TRealColor color) {
        const THSL old = IELevelsToHSL(color);
        const double colorShift = shift.s;
        return IELevelsOfHSL({ old.h + shift.h, old.s + (old.s == 0 ? grayShift : colorShift), old.l + shift.l });
    });
}

void IEHSVvar(
    TIEBitmap& bitmap, const TIEArea& area, int hue, int saturation, int value, const TIEProgressEvent& onProgress)
{
    const THSV shift = { std::min(hue, 720), std::min(saturation, 99), std::min(value, 99) };
    const int grayShift = hue == 0 ? 0 : shift.s;
    IEMapColors(bitmap, area, onProgress, [shift, grayShift](TRGB color) {
        const THSV old = IEToHSV(color);
        const int colorShift = shift.s, tint = (color.r ^ color.g) | (color.g ^ color.b);
        return IEFromHSV({ old.h + shift.h, old.s + (tint == 0 ? grayShift : colorShift), old.v + shift.v });
    });
}

void IEConvertToGray(TIEBitmap& bitmap, const TIEArea& area, const TIEProgressEvent& onProgress)
{
    if (IEIsGrayFormat(bitmap.PixelFormat()))
        return;
    IEMapColors(bitmap, area, onProgress, [gray = TIEGrayWeights()](TRGB color) {
        const uint8_t level = gray(color);
        return TRGB { level, level, level };
    });
}

void IEConvertToSepia(TIEBitmap& bitmap, const TIEArea& area, int depth, const TIEProgressEvent& onProgress)
{
    IEMapColors(bitmap, area, onProgress, [tint = uint8_t(depth)](TRGB color) {
        const uint16_t level = uint16_t(color.b + color.g + color.r) / uint16_t(3);
        const auto lifted = [&](int by) { return uint8_t(IELower<uint16_t>(uint16_t(level + by), 255)); };
        return TRGB { uint8_t(level), lifted(tint), lifted(2 * tint) };
    });
}
