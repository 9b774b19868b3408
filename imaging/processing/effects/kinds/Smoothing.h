#pragma once

#include "imaging/processing/effects/PreviewEffect.h"

constexpr TPreviewEffect peSmoothing { 20 };

enum TIESmoothMethod {
    iesmSmoothing,
    iesmUnsharpen,
    iesmBlur,
    iesmRemoveIsolatedPixels,
    iesmDenoising,
    iesmBoxBlur, // the strength of this and the next two is the side of a window
    iesmGaussian,
    iesmMedian,
    iesmBilateral
};

struct TSmoothingEffect
{
    static const TIEEffectKind Kind;

    int Smooth_Method = iesmSmoothing, Smooth_Strength = 3;
};
