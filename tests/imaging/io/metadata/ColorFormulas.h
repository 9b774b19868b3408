// The conversions between colour models as they are defined, without tables.
#pragma once

#include "imaging/bitmap/Pixels.h"

#include <array>
#include <cmath>

namespace {

constexpr TRGB ExactRGB(TCMYK p)
{
    return { uint8_t(p.k * p.y / 255), uint8_t(p.k * p.m / 255), uint8_t(p.k * p.c / 255) };
}

constexpr TCMYK ExactCMYK(TRGB p)
{
    const int k = std::max({ p.r, p.g, p.b });
    if (k == 0)
        return { 255, 255, 255, 0 };
    return { uint8_t(p.r * 255 / k), uint8_t(p.g * 255 / k), uint8_t(p.b * 255 / k), uint8_t(k) };
}

constexpr double WhiteX = 0.95047, WhiteZ = 1.08883;
constexpr double Epsilon = 216.0 / 24389.0, Kappa = 24389.0 / 27.0;

const std::array<double, 256>& LinearLevels()
{
    static const std::array<double, 256> levels = [] {
        std::array<double, 256> table;
        for (int i = 0; i < 256; ++i) {
            const double v = i / 255.0;
            table[size_t(i)] = v <= 0.04045 ? v / 12.92 : std::pow((v + 0.055) / 1.055, 2.4);
        }
        return table;
    }();
    return levels;
}

uint8_t ToLevel(double linear)
{
    const double v = linear <= 0.0031308 ? linear * 12.92 : 1.055 * std::pow(linear, 1 / 2.4) - 0.055;
    return IELimit255(int(std::lround(v * 255)));
}

double LabFunction(double t)
{
    return t > Epsilon ? std::cbrt(t) : (Kappa * t + 16) / 116;
}
double InverseLabFunction(double f)
{
    return f * f * f > Epsilon ? f * f * f : (116 * f - 16) / Kappa;
}
int8_t ToSigned(double v)
{
    return int8_t(std::clamp(std::lround(v), -128L, 127L));
}

// Between sRGB and CIE L*a*b* with the D65 white.
TCIELab ExactLab(TRGB color)
{
    const auto& linear = LinearLevels();
    const double r = linear[color.r], g = linear[color.g], b = linear[color.b];
    const double fx = LabFunction((0.4124564 * r + 0.3575761 * g + 0.1804375 * b) / WhiteX);
    const double fy = LabFunction(0.2126729 * r + 0.7151522 * g + 0.0721750 * b);
    const double fz = LabFunction((0.0193339 * r + 0.1191920 * g + 0.9503041 * b) / WhiteZ);
    return { IELimit255(int(std::lround((116 * fy - 16) * 2.55))), ToSigned(500 * (fx - fy)),
        ToSigned(200 * (fy - fz)) };
}

TRGB ExactRGB(TCIELab color)
{
    const double fy = (color.l / 2.55 + 16) / 116;
    const double x = InverseLabFunction(fy + color.a / 500.0) * WhiteX;
    const double y = InverseLabFunction(fy);
    const double z = InverseLabFunction(fy - color.b / 200.0) * WhiteZ;
    return { ToLevel(0.0556434 * x - 0.2040259 * y + 1.0572252 * z),
        ToLevel(-0.9692660 * x + 1.8760108 * y + 0.0415560 * z),
        ToLevel(3.2404542 * x - 1.5371385 * y - 0.4985314 * z) };
}

} // namespace
