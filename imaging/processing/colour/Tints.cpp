#include "imaging/processing/colour/Tints.h"

#include "imaging/processing/pixels/RealColors.h"

#include <cmath>

void IEHSLvar(
    TIEBitmap& bitmap, const TIEArea& area, int hue, int saturation, int lightness, const TIEProgressEvent& onProgress)
{
    constexpr int FarthestTurn = 360'000; // keeps the levels within int
    const THSL shift = { std::clamp(hue, -FarthestTurn, FarthestTurn) / 360.0, saturation / 100.0, lightness / 100.0 };
    const double grayShift = hue == 0 ? 0 : shift.s;
    // What a gray gets. It stands in for the share of a colour that is lost with another lightness.
    const TRealColor gray = IELevelsOfHSL({ shift.h, grayShift, 0.5 });
    const TRealColor tint = { gray.b - 127.5, gray.g - 127.5, gray.r - 127.5 };
    IEMapRealColors(bitmap, area, onProgress, [shift, grayShift, tint](TRealColor color) {
        const THSL old = IELevelsToHSL(color);
        const double colorShift = shift.s, s = IEWithin(old.s + (old.s == 0 ? grayShift : colorShift), 0.0, 1.0);
        const double l = IEWithin(old.l + shift.l, 0.0, 1.0), kept = IEColorKept(old.l, l);
        const TRealColor now = IELevelsOfHSL({ old.h + shift.h, s * kept, l });
        const double tinted = (1 - kept) * IERoomForColor(l);
        return TRealColor { now.b + tinted * tint.b, now.g + tinted * tint.g, now.r + tinted * tint.r };
    });
}

void IEHSVvar(
    TIEBitmap& bitmap, const TIEArea& area, int hue, int saturation, int value, const TIEProgressEvent& onProgress)
{
    constexpr float Full = 99;
    const float turn = float(std::remainder(hue, 360.0)) / 60, paler = float(std::clamp(saturation, -99, 99)) / Full;
    const float lighter = float(std::clamp(value, -99, 99)) / Full, paleGray = hue == 0 ? 0 : paler;
    const auto share = [](float h, float offset) { // of the saturation that is taken from a channel
        float place = h + offset; // from -4 to 14
        place += place < 0 ? 6.0F : 0.0F;
        place -= place >= 6 ? 6.0F : 0.0F;
        place -= place >= 6 ? 6.0F : 0.0F;
        return IEWithin(IELower(place, 4 - place), 0.0F, 1.0F);
    };
    const float gray = IEWithin(paleGray, 0.0F, 1.0F); // which stands in for lost colour, as in IEHSLvar
    const TLevels<float> tint = { gray * share(turn, 1), gray * share(turn, 3), gray * share(turn, 5) };
    IEMapRealColors<float>(bitmap, area, onProgress, [=](TLevels<float> c) {
        const float most = IEHigher(c.r, IEHigher(c.g, c.b)), spread = most - IELower(c.r, IELower(c.g, c.b));
        float slope = c.g == most ? c.b - c.r : c.r - c.g, sector = c.g == most ? 2 : 4;
        slope = c.r == most ? c.g - c.b : slope;
        sector = c.r == most ? 0 : sector;
        const float h = slope / IEHigher(spread, 1.0F) + sector + turn;
        const float s = IEWithin(spread / IEHigher(most, 1.0F) + (spread == 0 ? paleGray : paler), 0.0F, 1.0F);
        const float v = 255 * IEWithin(most / 255 + lighter, 0.0F, 1.0F);
        const float kept = IELower(v, 2 * most), lost = v - kept;
        return TLevels<float> { v - kept * s * share(h, 1) - lost * tint.b, v - kept * s * share(h, 3) - lost * tint.g,
            v - kept * s * share(h, 5) - lost * tint.r };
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
