#pragma once

#include "imaging/processing/effects/PreviewEffect.h"

constexpr TPreviewEffect peAutoEnhance { 16 };

enum TIEEnhanceMethod { ieemGeneral, ieemToneMapping, ieemStretchColors, ieemEnhanceContrast, ieemWhiteBalance };

struct TAutoEnhanceEffect
{
    static const TIEEffectKind Kind;

    int AutoEnhance_Method = ieemGeneral;
    int AutoEnhance1_Slope = 20, AutoEnhance1_Range = 25, AutoEnhance1_Quality = 5;
    double AutoEnhance3_Gamma = 0.35;
    int AutoEnhance3_Saturation = 80;
};
