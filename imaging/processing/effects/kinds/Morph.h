#pragma once

#include "imaging/processing/effects/PreviewEffect.h"

constexpr TPreviewEffect peMorph { 9 };

struct TMorphEffect
{
    static const TIEEffectKind Kind;

    int Morph_Filter = 0; // maximum, minimum, opening, closing
    int Morph_WinSize = 1;
};
