#include "imaging/bitmap/ColorModels.h"

#include "platform/ColorText.h"

#include <cmath>

namespace {

// Halves go to the even neighbour.
int Round(double value)
{
    return int(std::lrint(value));
}

double HSLChannel(double p, double q, double t)
{
    t += t < 0 ? 1 : t > 1 ? -1 : 0;
    if (6 * t < 1)
        return p + (q - p) * 6 * t;
    if (2 * t < 1)
        return q;
    if (3 * t < 2)
        return p + (q - p) * (2.0 / 3 - t) * 6;
    return p;
}

int Hue(int r, int g, int b, int maximum, int difference)
{
    int h = 0;
    if (r == maximum)
        h = (g - b) * 60 / difference;
    else if (g == maximum)
        h = (b - r) * 60 / difference + 120;
    else
        h = (r - g) * 60 / difference + 240;
    return h < 0 ? h + 360 : h;
}

void ToHSV(int r, int g, int b, int full, int& h, int& s, int& v)
{
    v = std::max({ r, g, b });
    const int difference = v - std::min({ r, g, b });
    s = v == 0 ? 0 : difference * full / v;
    h = s == 0 ? 0 : Hue(r, g, b, v, difference);
}

// h from 0 to 359.
void FromHSV(int h, int s, int v, int full, int& r, int& g, int& b)
{
    const int f = h % 60;
    const int up = v - s * v * (60 - f) / (60 * full);
    const int down = v - s * v * f / (60 * full);
    const int low = v - s * v / full;
    const int sectors[6][3] = { { v, up, low }, { down, v, low }, { low, v, up }, { low, down, v }, { up, low, v },
        { v, low, down } };
    const int* sector = sectors[h / 60];
    r = sector[0];
    g = sector[1];
    b = sector[2];
}

} // namespace

void IEColorToHSL(TRGB color, double& h, double& s, double& l)
{
    const double r = color.r / 255.0, g = color.g / 255.0, b = color.b / 255.0;
    const double maximum = std::max({ r, g, b }), minimum = std::min({ r, g, b });
    const double difference = maximum - minimum;
    l = (maximum + minimum) / 2;
    h = s = 0;
    if (difference == 0)
        return;
    s = difference / (l < 0.5 ? maximum + minimum : 2 - maximum - minimum);
    if (r == maximum)
        h = (g - b) / difference;
    else if (g == maximum)
        h = (b - r) / difference + 2;
    else
        h = (r - g) / difference + 4;
    h /= 6;
    if (h < 0)
        h += 1;
}

void IEHSLToColor(TRGB& color, double h, double s, double l)
{
    h += h < 0 ? 1 : h > 1 ? -1 : 0;
    s = std::clamp(s, 0.0, 1.0);
    l = std::clamp(l, 0.0, 1.0);
    const double q = l <= 0.5 ? l * (1 + s) : l + s - l * s;
    const double p = 2 * l - q;
    const auto channel = [&](double t) { return IELimit255(Round(255 * (s == 0 ? l : HSLChannel(p, q, t)))); };
    color = { channel(h - 1.0 / 3), channel(h), channel(h + 1.0 / 3) };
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
    const auto scaled = [](int channel) { return Round(channel / 255.0 * 99); };
    ToHSV(scaled(color.r), scaled(color.g), scaled(color.b), 99, h, s, v);
}

void IETColorToHSV(TColor color, int& h, int& s, int& v)
{
    IEColorToHSV(TColor2TRGB(IEResolveColor(color)), h, s, v);
}

void IEHSVToRGB(TRGB& color, int h, int s, int v)
{
    h += h < 0 ? 360 : h >= 360 ? -360 : 0;
    int r = 0, g = 0, b = 0;
    FromHSV(std::clamp(h, 0, 359), std::clamp(s, 0, 99), std::clamp(v, 0, 99), 99, r, g, b);
    const auto scaled = [](int channel) { return uint8_t(Round(channel / 99.0 * 255)); };
    color = { scaled(b), scaled(g), scaled(r) };
}

void IERGBToHSV8(uint8_t r, uint8_t g, uint8_t b, int& h, int& s, int& v)
{
    ToHSV(r, g, b, 255, h, s, v);
}

void IEHSV8ToRGB(int h, int s, int v, uint8_t& r, uint8_t& g, uint8_t& b)
{
    if (s != 0 && (h < 0 || h > 360))
        return;
    int red = 0, green = 0, blue = 0;
    FromHSV(s == 0 ? 0 : h % 360, s, v, 255, red, green, blue);
    r = uint8_t(red);
    g = uint8_t(green);
    b = uint8_t(blue);
}

void IEYCbCrToRGB(int y, int cb, int cr, TRGB& color)
{
    const double luminance = 1.164 * (y - 16);
    color.b = IELimit255(Round(luminance + 2.018 * (cb - 128)));
    color.g = IELimit255(Round(luminance - 0.813 * (cr - 128) - 0.391 * (cb - 128)));
    color.r = IELimit255(Round(luminance + 1.596 * (cr - 128)));
}
