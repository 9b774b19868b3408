#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;

// For ie24RGB. Sharpens by up to `intensity` tenths, following a blurred map of the edges; `rate` is the share of the
// pixels that start an edge.
void IEAutoSharp(TIEBitmap& bitmap, int intensity, double rate, const TIEProgressEvent& onProgress = {});
