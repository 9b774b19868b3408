#pragma once

#include "imaging/processing/effects/PreviewEffect.h"

constexpr TPreviewEffect peLevels { 19 };

struct TLevelsEffect
{
    static const TIEEffectKind Kind;

    uint8_t Levels_Shadow = 0, Levels_MidTone = 128, Levels_Highlight = 255;
    uint8_t Levels_OutShadow = 0, Levels_OutHighlight = 255;
};
