#pragma once

#include "imaging/processing/effects/PreviewEffect.h"
#include "imaging/processing/geometry/Crop.h"
#include "imaging/processing/geometry/Rotate.h"

constexpr TPreviewEffect peRotate { 10 };

struct TRotateEffect
{
    static const TIEEffectKind Kind;

    double Rotate_Angle = 0;
    bool Rotate_AndCrop = false;
    TIECropAlgorithm Rotate_CropAlgorithm = iecaAngledPhoto;
    TColor Rotate_BackgroundColor = clBlack;
    TIEAntialiasMode Rotate_Antialias = ierBicubic;
    bool Flip_Horz = false, Flip_Vert = false;
};
