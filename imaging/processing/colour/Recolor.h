// Changes of saturation and hue that keep the brightness, and pictures in the shades of one colour. For ie24RGB and
// ie32RGB.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/processing/pixels/Area.h"

#include <span>

// 0 percent is gray, 100 changes nothing.
void IEScaleSaturation(TIEBitmap& bitmap, const TIEArea& area, double percent, const TIEProgressEvent& onProgress = {});

// Turns the hues. Colours whose three channels all lie from `keptFrom` to `keptTo` stay.
void IEAdjustTint(TIEBitmap& bitmap, const TIEArea& area, int degrees, TRGB keptFrom = { 255, 255, 255 },
    TRGB keptTo = {}, const TIEProgressEvent& onProgress = {});

// Hue in degrees, saturation from 0 to 99; `luminosity` scales the brightness. Of ie8p the whole palette changes.
void IEColorize(TIEBitmap& bitmap, const TIEArea& area, int hue, int saturation, double luminosity,
    const TIEProgressEvent& onProgress = {});

// The map's colours share the gray levels evenly, from black to white. An empty one changes nothing.
void IEMapGrayToColor(TIEBitmap& bitmap, const TIEArea& area, std::span<const TRGB> map);
