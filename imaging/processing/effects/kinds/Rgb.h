#pragma once

#include "imaging/processing/effects/PreviewEffect.h"

constexpr TPreviewEffect peRGB { 4 };

struct TRgbEffect
{
    static const TIEEffectKind Kind;

    int RGB_R = 0, RGB_G = 0, RGB_B = 0;
};
