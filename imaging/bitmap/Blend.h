// The ways in which one colour is laid over another. They know no alpha: who merges images mixes the result with what
// was there before.
#pragma once

#include "imaging/bitmap/Pixels.h"

// The ordinals are stored in files.
enum TIERenderOperation : uint8_t {
    ielNormal,
    ielAdd,
    ielSub,
    ielDiv,
    ielMul,
    ielOR,
    ielAND,
    ielXOR,
    ielMAX,
    ielMIN,
    ielAverage,
    ielScreen,
    ielNegation,
    ielExclusion,
    ielOverlay,
    ielHardLight,
    ielSoftLight,
    ielXFader,
    ielColorEdge,
    ielColorBurn,
    ielInverseColorDodge,
    ielInverseColorBurn,
    ielSoftDodge,
    ielSoftBurn,
    ielReflect,
    ielGlow,
    ielFreeze,
    ielEat,
    ielSubtractive,
    ielInterpolation,
    ielStamp,
    ielRed,
    ielGreen,
    ielBlue,
    ielHue,
    ielSaturation,
    ielColor,
    ielLuminosity,
    ielStereoBW,
    ielStereoColor,
    ielStereoColorDubois,
    ielStereoEven,
    ielStereoOdd,
    ielLuminosity2,
    ielStereoRedGreen
};

constexpr int IERenderOperationCount = 45;

// Lays source over destination. The row of the destination matters to the interlaced stereo operations.
void BlendPixel(const TRGB* source, TRGB* destination, TIERenderOperation operation, int row);

// The same for `count` neighbours in a row, much faster.
void IEBlendRow(const TRGB* source, TRGB* destination, int count, TIERenderOperation operation, int row);
