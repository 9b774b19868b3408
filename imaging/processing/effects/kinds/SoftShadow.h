#pragma once

#include "imaging/processing/alpha/Shadow.h"
#include "imaging/processing/effects/PreviewEffect.h"

constexpr TPreviewEffect peSoftShadow { 15 };

struct TSoftShadowEffect
{
    static const TIEEffectKind Kind;

    TColor Shadow_Color = clBlack;
    TIEShadowPosition Shadow_Position = iespBottomRight;
    int Shadow_Radius = 3, Shadow_Offset = 3;
};
