#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/processing/effects/PreviewEffect.h"

constexpr TPreviewEffect peBumpMap { 7 };

struct TBumpMapEffect
{
    static const TIEEffectKind Kind;

    int BumpMap_Left = 0, BumpMap_Top = 0, BumpMap_Width = 150, BumpMap_Height = 150; // the lamp's place and reach
    TRGB BumpMap_Col = { 255, 255, 255 };
    int BumpMap_Src = 0; // percent of the image's own colour
    bool BumpMap_Auto = true; // the dialog chooses place and size
};
