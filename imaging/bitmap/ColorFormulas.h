// Conversions between colour models without a colour profile.
#pragma once

#include "imaging/bitmap/Pixels.h"

constexpr TRGB IECMYKToRGBByFormula(TCMYK p)
{
    return { uint8_t(p.k * p.y / 255), uint8_t(p.k * p.m / 255), uint8_t(p.k * p.c / 255) };
}

constexpr TCMYK IERGBToCMYKByFormula(TRGB p)
{
    const int k = std::max({ p.r, p.g, p.b });
    if (k == 0)
        return { 255, 255, 255, 0 };
    return { uint8_t(p.r * 255 / k), uint8_t(p.g * 255 / k), uint8_t(p.b * 255 / k), uint8_t(k) };
}

// Standard formulas between sRGB and CIE L*a*b* with the D65 white.
TCIELab IERGBToCIELab(TRGB color);
TRGB IECIELabToRGB(TCIELab color);

// Converts the rows of bitmaps between BGR and CMYK or Lab as the codecs do, whose room fulfils it (RowColors.cpp).
void IEConvertRowColors(
    const void* input, TIECMSColorSpace inputSpace, void* output, TIECMSColorSpace outputSpace, int width);
