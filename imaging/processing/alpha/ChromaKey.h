// Finds and removes a backdrop of one colour. For ie24RGB and ie32RGB.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/processing/analysis/Selected.h"
#include "imaging/processing/pixels/Area.h"

struct TIEChromaKey
{
    TRGB Color = {};
    double Tolerance = 0.21; // three times the distance in chroma up to which a colour counts as the key
    int Saturation = 30; // 0 to 99: the least that it needs; for a pale key, the most that it may have
};

// The colour of that ninth of the image whose hue varies least.
[[nodiscard]] TIEChromaKey IEGuessChromaKeyColor(const TIEBitmap& bitmap, bool wantTolerance);
// The average colour of a part that is known to be backdrop.
[[nodiscard]] TIEChromaKey IEMeasureChromaKey(
    const TIEBitmap& bitmap, const TIESelected& selected, const TIEArea& area, bool wantTolerance);
// The least tolerance that takes in all of it.
[[nodiscard]] double IEChromaKeyTolerance(
    const TIEBitmap& bitmap, const TIESelected& selected, TRGB key, const TIEArea& area);

struct TIEChromaKeyFinish
{
    int FeatherEdges = 0;
    int HueReduction = 0; // 0 to 5: how strongly the key's tint is taken out of what remains
    bool RemoveNoise = false;
};

// The backdrop becomes transparent white.
void IERemoveChromaKey(TIEBitmap& bitmap, const TIEChromaKey& key, const TIEChromaKeyFinish& finish,
    const TIEProgressEvent& onProgress = {});

// Sets the backdrop, or with `invert` all else, in a mask.
void IESelectChromaKey(const TIEBitmap& bitmap, TIEMask& mask, const TIEChromaKey& key, uint8_t maskValue, bool invert,
    const TIEProgressEvent& onProgress = {});

// A brush: gives an alpha to the backdrop within a rectangle, or within its ellipse.
void IEChromaKeyAlphaRect(
    TIEBitmap& bitmap, const QRect& rect, const TIEChromaKey& key, bool ellipse, int feather, uint8_t alphaValue);
