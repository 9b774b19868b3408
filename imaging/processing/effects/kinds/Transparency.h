#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/processing/effects/PreviewEffect.h"

constexpr TPreviewEffect peTransparency { 22 };

enum TIETransparencyMethod { ietmColor, ietmFloodFill, ietmChromaKey };

struct TTransparencyEffect
{
    static const TIEEffectKind Kind;

    int Transparency_Method = ietmColor;
    int Transparency_OriginX = 0, Transparency_OriginY = 0;
    TColor Transparency_SourceColor = clWhite;
    int Transparency_ColorTolerance = 0;
    bool Transparency_MaxFilter = false;
    int Transparency_Feathering = 0;
    double Transparency_ChromaTolerance = 0.21;
    int Transparency_ChromaSaturation = 30;
};
