#include "imaging/processing/colour/Tints.h"

#include "imaging/processing/pixels/RealColors.h"

#include <cmath>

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
    constexpr float Full = 99;
    const float turn = float(std::remainder(hue, 360.0)) / 60, paler = float(std::clamp(saturation, -99, 99)) / Full;
    const float lighter = float(std::clamp(value, -99, 99)) / Full, paleGray = hue == 0 ? 0 : paler;
    IEMapRealColors<float>(bitmap, area, onProgress, [=](TLevels<float> c) {
        const float most = IEHigher(c.r, IEHigher(c.g, c.b)), spread = most - IELower(c.r, IELower(c.g, c.b));
        float slope = c.g == most ? c.b - c.r : c.r - c.g, sector = c.g == most ? 2 : 4;
        slope = c.r == most ? c.g - c.b : slope;
        sector = c.r == most ? 0 : sector;
        const float h = slope / IEHigher(spread, 1.0F) + sector + turn;
        const float s = IEWithin(spread / IEHigher(most, 1.0F) + (spread == 0 ? paleGray : paler), 0.0F, 1.0F);
        const float v = 255 * IEWithin(most / 255 + lighter, 0.0F, 1.0F);
        const auto channel = [=](float offset) {
            float place = h + offset; // from -4 to 14
            place += place < 0 ? 6.0F : 0.0F;
            place -= place >= 6 ? 6.0F : 0.0F;
            place -= place >= 6 ? 6.0F : 0.0F;
            return v - v * s * IEWithin(IELower(place, 4 - place), 0.0F, 1.0F);
        };
        return TLevels<float> { channel(1), channel(3), channel(5) };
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
