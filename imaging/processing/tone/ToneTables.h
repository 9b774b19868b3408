// Changes of brightness and contrast that follow fixed curves. For ie24RGB and ie32RGB.
#pragma once

#include "imaging/processing/pixels/Area.h"

// `change` from -255 to 255, about the level `midpoint` + 100. Without a channel nothing changes.
void IEContrastAboutMidpoint(TIEBitmap& bitmap, const TIEArea& area, int change, int midpoint, TIEChannels channels,
    const TIEProgressEvent& onProgress = {});

// Each in percent, 0 for no change.
void IEAdjustBrightnessContrastSaturation(TIEBitmap& bitmap, const TIEArea& area, int brightness, int contrast,
    int saturation, const TIEProgressEvent& onProgress = {});

// Adds `change` to the level in the middle of the limits, and less toward them. With `byAverage` the mean of a pixel's
// channels decides for all of them. Without a channel nothing changes.
void IEIntensityInRange(TIEBitmap& bitmap, const TIEArea& area, int loLimit, int hiLimit, int change, bool byAverage,
    TIEChannels channels, const TIEProgressEvent& onProgress = {});
