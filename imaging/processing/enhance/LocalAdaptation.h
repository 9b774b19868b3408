// Lifts dark regions and keeps bright ones, as the retina does: the luminance adapts twice to its surroundings (Meylan,
// Alleysson and Süsstrunk).
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;

// For ie24RGB. `gamma` shapes the output, and raises "Invalid Gamma value" unless it is above 0; `saturation` is in
// percent of the input's.
void IEAdaptLuminance(TIEBitmap& bitmap, double gamma, int saturation, const TIEProgressEvent& onProgress = {});
