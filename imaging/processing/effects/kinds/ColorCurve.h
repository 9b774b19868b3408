#pragma once

#include "imaging/processing/effects/PreviewEffect.h"
#include "imaging/processing/tone/ColorCurve.h"

class TIEImageEffect;

constexpr TPreviewEffect peColorCurve { 18 };

struct TColorCurveEffect
{
    static const TIEEffectKind Kind;

    QByteArray ColorCurve_CurvePoints; // the text of TIEColorCurves
    TIECurveChannel ColorCurve_Channel = ieccRGB;
};

TIEColorCurves IECurvesOf(const TIEImageEffect& effect);
