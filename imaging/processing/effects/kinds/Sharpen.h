#pragma once

#include "imaging/processing/effects/PreviewEffect.h"

constexpr TPreviewEffect peSharpen { 13 };

struct TSharpenEffect
{
    static const TIEEffectKind Kind;

    int Sharpen_Sharpen = 10, Sharpen_Size = 4;
    bool Sharpen_AutoSharp = false;
};
