// A smear in one direction, as of a camera that moved.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;

// For ie8g and ie24RGB, with their alpha. Each pixel is mixed with the 2 * radius that follow it at `angle` (degrees,
// 0 to the right, 90 downward), their weights falling off with `sigma`. A sigma below 1 changes nothing.
void IEMotionBlur(TIEBitmap& bitmap, double angle, int radius, int sigma, const TIEProgressEvent& onProgress = {});
