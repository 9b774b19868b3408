#pragma once

#include "imaging/processing/effects/PreviewEffect.h"

constexpr TPreviewEffect peLens { 8 };

struct TLensEffect
{
    static const TIEEffectKind Kind;

    int Lens_Left = 0, Lens_Top = 0, Lens_Width = 150, Lens_Height = 150; // its middle and size
    double Lens_Ref = 1.7;
    bool Lens_Auto = true; // the dialog chooses place and size
};
