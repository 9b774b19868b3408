#pragma once

#include "imaging/processing/effects/PreviewEffect.h"

constexpr TPreviewEffect peGamma { 12 };

struct TGammaEffect
{
    static const TIEEffectKind Kind;

    bool GammaCorrection_Red = true, GammaCorrection_Green = true, GammaCorrection_Blue = true;
    double GammaCorrection_Value = 1;
};
