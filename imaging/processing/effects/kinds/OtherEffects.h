#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/processing/effects/PreviewEffect.h"

constexpr TPreviewEffect peOtherEffects { 24 };

enum TIEOtherMethod { ieomWave, ieomReflection, ieomPencilSketch, ieomColorSketch, ieomSwirl, ieomCartoonify };

struct TOtherEffects
{
    static const TIEEffectKind Kind;

    int OtherEffect_Method = ieomWave;
    int Wave_Amplitude = 10, Wave_WaveLength = 10, Wave_Phase = 0;
    bool Wave_Reflect = false;
    int Swirl_Left = -1, Swirl_Top = -1, Swirl_Radius = -1; // -1: the middle, and as far as fits
    double Swirl_Twists = 1;
    TColor Cartoonify_LineColor = clBlack;
    bool Cartoonify_Overlay = false;
    int Cartoonify_Radius = 2, Cartoonify_RemoveNoiseSize = 20;
};
