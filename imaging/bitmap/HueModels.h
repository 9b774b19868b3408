// The formulas behind ColorModels.h for loops over many pixels: inline and without branches, so that they vectorise.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/bitmap/Rounding.h"

struct THSL
{
    double h, s, l; // 0 to 1
};

template <typename Real> struct TLevels
{
    Real b, g, r; // 0 to 255
};
using TRealColor = TLevels<double>;

struct THSV
{
    int h, s, v; // the hue from 0 to 359
};

// By value, unlike the standard's: a choice between references stops the vectors.
template <typename T> constexpr T IELower(T a, T b)
{
    return b < a ? b : a;
}
template <typename T> constexpr T IEHigher(T a, T b)
{
    return a < b ? b : a;
}
template <typename T> constexpr T IEWithin(T value, T low, T high)
{
    return IELower(IEHigher(value, low), high);
}

// IELimit255(IERound(value)).
constexpr uint8_t IERoundToLevel(double value)
{
    constexpr double NoFraction = 0x1.8p52;
    const double rounded = value + NoFraction - NoFraction;
    return uint8_t(int(IELower(IEHigher(0.0, rounded), 255.0)));
}

// A whole level / 255 to the last bit, without a division: the first product is exact, the second adds the rest.
constexpr double IEShareOfFull(double level)
{
    return level * 0x0.0101010101p0 + level * (0x1p-40 / 255);
}

constexpr THSL IELevelsToHSL(TRealColor color)
{
    const double r = IEShareOfFull(color.r), g = IEShareOfFull(color.g), b = IEShareOfFull(color.b);
    const double maximum = IEHigher(r, IEHigher(g, b)), minimum = IELower(r, IELower(g, b));
    const double difference = maximum - minimum, l = (maximum + minimum) / 2;
    const double range = l < 0.5 ? maximum + minimum : 2 - maximum - minimum;
    double slope = g == maximum ? b - r : r - g, sector = g == maximum ? 2 : 4;
    slope = r == maximum ? g - b : slope;
    sector = r == maximum ? 0 : sector;
    constexpr double Tiny = 1e-9; // a gray has 0 above the line and below it
    const double h = (slope / IEHigher(difference, Tiny) + sector) / 6;
    return { h + (h < 0 ? 1.0 : 0.0), difference / IEHigher(range, Tiny), l };
}

constexpr THSL IEToHSL(TRGB color)
{
    return IELevelsToHSL({ double(color.b), double(color.g), double(color.r) });
}

constexpr TRealColor IELevelsOfHSL(THSL color)
{
    const auto wrapped = [](double t) { return t + ((t < 0 ? 1.0 : 0.0) - (t > 1 ? 1.0 : 0.0)); };
    const double h = wrapped(color.h), s = IEWithin(color.s, 0.0, 1.0), l = IEWithin(color.l, 0.0, 1.0);
    const double q = l <= 0.5 ? l * (1 + s) : l + s - l * s;
    const double p = 2 * l - q;
    const auto channel = [&](double hue) {
        const double t = wrapped(hue);
        double level = 3 * t < 2 ? p + (q - p) * (2.0 / 3 - t) * 6 : p;
        level = 2 * t < 1 ? q : level;
        level = 6 * t < 1 ? p + (q - p) * 6 * t : level;
        return 255 * level;
    };
    return { channel(h - 1.0 / 3), channel(h), channel(h + 1.0 / 3) };
}

constexpr TRGB IEFromHSL(THSL color)
{
    const TRealColor levels = IELevelsOfHSL(color);
    return { IERoundToLevel(levels.b), IERoundToLevel(levels.g), IERoundToLevel(levels.r) };
}

constexpr double IERoomForColor(double lightness) // of the channels to lie apart, from 0 to 1
{
    return 2 * IELower(lightness, 1 - lightness);
}

// The share of its saturation that a colour keeps with another lightness. Nearly black and nearly white pixels are full
// of colour by the formula, though nobody sees it, and the noise of dark photos would show as coloured blocks. So no
// colour becomes more than twice as strong.
constexpr double IEColorKept(double lightness, double newLightness)
{
    constexpr double Tiny = 1e-9;
    return IELower(1.0, 2 * IERoomForColor(lightness) / IEHigher(IERoomForColor(newLightness), Tiny));
}

// Channels, saturation and value from 0 to `Full`.
template <int Full> constexpr THSV IEChannelsToHSV(int r, int g, int b)
{
    // Exact for numbers this small, and vectors have no division of integers.
    const auto divided = [](int a, int by) { return int(float(a) / float(IEHigher(by, 1))); };
    const int v = IEHigher(r, IEHigher(g, b)), difference = v - IELower(r, IELower(g, b));
    int slope = g == v ? b - r : r - g, sector = g == v ? 120 : 240;
    slope = r == v ? g - b : slope;
    sector = r == v ? 0 : sector;
    const int h = divided(slope * 60, difference) + sector;
    return { h + (h < 0 ? 360 : 0), divided(difference * Full, v), v };
}

// One channel of a colour: the one that is strongest at the hue `peak` (red 0, green 120, blue 240).
template <int Full> constexpr int IEChannelOfHSV(THSV color, int peak)
{
    const int turn = IEHigher(color.h - peak, peak - color.h), distance = IELower(turn, 360 - turn);
    return color.v - int(float(color.s * color.v * IEWithin(distance - 60, 0, 60)) / float(60 * Full));
}

// Saturation and value from 0 to 99.
constexpr THSV IEToHSV(TRGB color)
{
    const auto scaled = [](uint8_t level) { return int(uint16_t(level * 66 + 85) / uint16_t(170)); }; // rounded
    return IEChannelsToHSV<99>(scaled(color.r), scaled(color.g), scaled(color.b));
}

constexpr TRGB IEFromHSV(THSV color)
{
    const int h = color.h + (color.h < 0 ? 360 : 0) - (color.h >= 360 ? 360 : 0);
    const THSV valid = { IEWithin(h, 0, 359), IEWithin(color.s, 0, 99), IEWithin(color.v, 0, 99) };
    const auto channel = [&](int peak) {
        return uint8_t(uint16_t(IEChannelOfHSV<99>(valid, peak) * 170 + 33) / uint16_t(66)); // rounded
    };
    return { channel(240), channel(120), channel(0) };
}
