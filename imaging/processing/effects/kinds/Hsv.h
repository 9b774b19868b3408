#pragma once

#include "imaging/processing/effects/PreviewEffect.h"

constexpr TPreviewEffect peHSV { 2 };

struct THsvEffect
{
    static const TIEEffectKind Kind;

    int HSV_H = 0, HSV_S = 0, HSV_V = 0;
};
