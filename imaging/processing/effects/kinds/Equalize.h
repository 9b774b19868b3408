#pragma once

#include "imaging/processing/effects/PreviewEffect.h"
#include "imaging/processing/tone/ColorCurve.h"

class TIEImageEffect;

constexpr TPreviewEffect peEqualize { 6 };

struct TEqualizeEffect
{
    static const TIEEffectKind Kind;

    TRGB Equalization_ThresholdDown, Equalization_ThresholdUp = { 255, 255, 255 };
    TRGB Equalization_EqDown, Equalization_EqUp = { 255, 255, 255 };
    bool Equalization_AutoEqualize = false;
    bool Equalization_Gray = true; // this and the next three: the channels that the page edits
    bool Equalization_Blue = false, Equalization_Green = false, Equalization_Red = false;
};

TIECurveChannel IEEqualizedChannel(const TIEImageEffect& effect); // the one that the page edits
uint8_t IEEqualizedLevel(const TIEImageEffect& effect, TRGB levels); // of that channel
