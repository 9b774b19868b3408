// Runs the operation that a description names.
#pragma once

#include "imaging/bitmap/Mask.h"
#include "imaging/processing/effects/ImageEffect.h"

// On the whole bitmap, and on any thread. False: nothing was applied, as for peAll, a crop without margins, and the
// ways of smoothing that need a vision plug-in.
[[nodiscard]] bool IEApplyEffect(
    TIEBitmap& bitmap, const TIEImageEffect& effect, const TIEProgressEvent& onProgress = {});

// ---- What the parameters come to for an image of this size

QSize IEResizedSize(const TIEImageEffect& effect, QSize image);
QRect IECroppedRect(const TIEImageEffect& effect, QSize image); // before negative margins are added
QTransform IEPictureMove(const TIEImageEffect& effect, QSize before, QSize after); // where its points are then
TIEMask IEFrequencyZone(const TIEImageEffect& effect, QSize image); // on the square of the preview's spectrum
TIEColorCurves IECurvesOf(const TIEImageEffect& effect);
