#pragma once

#include "imaging/processing/effects/PreviewEffect.h"

constexpr TPreviewEffect peOtherColor { 23 };

enum TIEColorMethod { iecmGrayScale, iecmSepia, iecmColorize, iecmNegative, iecmGrayWorld };

struct TOtherColorEffect
{
    static const TIEEffectKind Kind;

    int OtherColor_Method = iecmGrayScale;
    int Colorize_Hue = 0, Colorize_Saturation = 99;
    double Colorize_Luminosity = 0.99;
};
