#pragma once

#include "imaging/processing/effects/PreviewEffect.h"

constexpr TPreviewEffect pePixelize { 21 };

struct TPixelizeEffect
{
    static const TIEEffectKind Kind;

    double Pixelize_BlockSize = 0.02; // a fraction of the image
};
