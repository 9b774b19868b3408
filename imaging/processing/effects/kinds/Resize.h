#pragma once

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/processing/effects/PreviewEffect.h"

#include <QSize>

class TIEImageEffect;

constexpr TPreviewEffect peResize { 14 };

struct TResizeEffect
{
    static const TIEEffectKind Kind;

    bool Resize_MaintainAR = true;
    TResampleFilter Resize_QualityFilter = IEGlobalSettings().DefaultResampleFilter;
    double Resize_Height = 50, Resize_Width = 50;
    bool Resize_ByPercent = true;
};

QSize IEResizedSize(const TIEImageEffect& effect, QSize image); // what the parameters come to
