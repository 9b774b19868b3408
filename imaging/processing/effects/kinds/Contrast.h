#pragma once

#include "imaging/processing/effects/PreviewEffect.h"

constexpr TPreviewEffect peContrast { 1 };

struct TContrastEffect
{
    static const TIEEffectKind Kind;

    int Contrast_Contrast = 0, Contrast_Brightness = 0;
};
