// Turns images. Angles are degrees, counter-clockwise; the image grows or shrinks to hold the whole turned picture.
// Multiples of 90 degrees are exact in every format and mode: +90 sends (x, y) to (y, width - 1 - x).
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/bitmap/Progress.h"

class TIEBitmap;

enum TIEAntialiasMode : uint8_t {
    ierNone, // the nearest pixel
    ierFast, // three shears
    ierBilinear,
    ierBicubic
};

// ---- With the alpha plane

// The way for every image. New corners are `background`, and transparent where the image has an alpha plane; `clNone`
// gives it one.
void IERotateEx(
    TIEBitmap& bitmap, double angle, TIEAntialiasMode mode, TColor background, const TIEProgressEvent& onProgress = {});

// Exact, by so many quarter turns counter-clockwise.
void IETurnBitmap(TIEBitmap& bitmap, int quarters);

// ---- The pixels alone, except for multiples of 90 degrees, which take the alpha plane along

// By shears where the image is ie24RGB, else by nearest pixels.
void IERotateBitmap(
    TIEBitmap& bitmap, double angle, bool antiAlias, TRGB background, const TIEProgressEvent& onProgress = {});

// Bilinear or bicubic; formats besides ie8g and ie32RGB become ie24RGB. The alpha of ie32RGB turns with the colours and
// weighs them.
void IERotateInterpolated(
    TIEBitmap& bitmap, double angle, TColor background, TIEAntialiasMode mode, const TIEProgressEvent& onProgress = {});

void IERotateNearest(TIEBitmap& bitmap, double angle, TColor background, const TIEProgressEvent& onProgress = {});
