// The symmetric-nearest-neighbour filter, which smooths and keeps edges: of each two pixels that lie opposite each
// other around a pixel, only the one nearer to it in colour goes into its mean.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;

// For ie24RGB. Beyond the edge everything is black.
void IESymmetricNearestNeighbour(TIEBitmap& bitmap, int radius, const TIEProgressEvent& onProgress = {});
