#pragma once

#include "imaging/processing/effects/PreviewEffect.h"

constexpr TPreviewEffect peHSL { 3 };

struct THslEffect
{
    static const TIEEffectKind Kind;

    int HSL_H = 0, HSL_S = 0, HSL_L = 0;
};
