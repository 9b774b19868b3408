// Changes of tone in which each level of a channel becomes another. For ie24RGB and ie32RGB.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/processing/pixels/Area.h"

// Adds to each channel.
void IEIntensityRGBAll(
    TIEBitmap& bitmap, const TIEArea& area, int red, int green, int blue, const TIEProgressEvent& onProgress = {});

// Spreads the levels around `centre`, as a rule the image's average. At -100 nothing but the centre is left.
void IEContrast(
    TIEBitmap& bitmap, const TIEArea& area, double amount, TRGB centre, const TIEProgressEvent& onProgress = {});

// Levels up to `downLimit` become `downValue`, those above `upLimit` become `upValue`.
void IEThreshold(TIEBitmap& bitmap, const TIEArea& area, TRGB downLimit, TRGB upLimit, TRGB downValue, TRGB upValue,
    const TIEProgressEvent& onProgress = {});

// Lifts black to `low` and lowers what is above it by high / 255. Here and for gamma, no channels means no change.
void IEThreshold2(TIEBitmap& bitmap, const TIEArea& area, int low, int high, TIEChannels channels,
    const TIEProgressEvent& onProgress = {});

// Stretches from `low` to white, and the result from black to `high`.
void IEHistEqualize(
    TIEBitmap& bitmap, const TIEArea& area, TRGB low, TRGB high, const TIEProgressEvent& onProgress = {});

struct TIELevels
{
    int Shadow = 0, MidTone = 128, Highlight = 255;
    int OutShadow = 0, OutHighlight = 255;
};
void IEAdjustLevels(
    TIEBitmap& bitmap, const TIEArea& area, const TIELevels& levels, const TIEProgressEvent& onProgress = {});

void IEGammaCorrect8(TIEBitmap& bitmap, const TIEArea& area, double gamma, TIEChannels channels,
    const TIEProgressEvent& onProgress = {});
void IEGammaCorrect16( // for ie48RGB
    TIEBitmap& bitmap, const TIEArea& area, double gamma, TIEChannels channels,
    const TIEProgressEvent& onProgress = {});
