#include "imaging/bitmap/ColorModels.h"

#include "imaging/bitmap/HueModels.h"
#include "platform/ColorText.h"

void IEColorToHSL(TRGB color, double& h, double& s, double& l)
{
    const THSL hsl = IEToHSL(color);
    h = hsl.h;
    s = hsl.s;
    l = hsl.l;
}

void IEHSLToColor(TRGB& color, double h, double s, double l)
{
    color = IEFromHSL({ h, s, l });
}

TColor IEHSLToTColor(double h, double s, double l)
{
    TRGB color;
    IEHSLToColor(color, h, s, l);
    return TRGB2TColor(color);
}

double IEColorLightness(TRGB color)
{
    return (std::max({ color.r, color.g, color.b }) + std::min({ color.r, color.g, color.b })) / 2.0;
}

void IEColorToHSV(TRGB color, int& h, int& s, int& v)
{
    const THSV hsv = IEToHSV(color);
    h = hsv.h;
    s = hsv.s;
    v = hsv.v;
}

void IETColorToHSV(TColor color, int& h, int& s, int& v)
{
    IEColorToHSV(TColor2TRGB(IEResolveColor(color)), h, s, v);
}

void IEHSVToRGB(TRGB& color, int h, int s, int v)
{
    color = IEFromHSV({ h, s, v });
}

void IERGBToHSV8(uint8_t r, uint8_t g, uint8_t b, int& h, int& s, int& v)
{
    const THSV hsv = IEChannelsToHSV<255>(r, g, b);
    h = hsv.h;
    s = hsv.s;
    v = hsv.v;
}

void IEHSV8ToRGB(int h, int s, int v, uint8_t& r, uint8_t& g, uint8_t& b)
{
    if (s != 0 && (h < 0 || h > 360))
        return;
    const THSV hsv = { s == 0 ? 0 : h % 360, s, v };
    r = uint8_t(IEChannelOfHSV<255>(hsv, 0));
    g = uint8_t(IEChannelOfHSV<255>(hsv, 120));
    b = uint8_t(IEChannelOfHSV<255>(hsv, 240));
}

void IEYCbCrToRGB(int y, int cb, int cr, TRGB& color)
{
    const double luminance = 1.164 * (y - 16);
    color.b = IELimit255(IERound(luminance + 2.018 * (cb - 128)));
    color.g = IELimit255(IERound(luminance - 0.813 * (cr - 128) - 0.391 * (cb - 128)));
    color.r = IELimit255(IERound(luminance + 1.596 * (cr - 128)));
}
