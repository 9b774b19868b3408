// The Gaussian blur. The radius is the standard deviation in pixels; beyond the edge the edge's pixels are repeated.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;

// For ie8g and ie24RGB; any other format, or a radius that isn't positive, changes nothing.
void IEGaussianBlur(TIEBitmap& bitmap, double radius, const TIEProgressEvent& onProgress = {});

// A rectangle of an ie8g plane, as if nothing were around it. Corners are inclusive; the radius is at least 1.
void IEGaussianBlurRect8(TIEBitmap& plane, int x1, int y1, int x2, int y2, double radius);

// The same for an area (x2 and y2 exclusive) of ie8g, ie24RGB or ie32RGB. Alpha stays, and colours count by it.
struct TIEArea;
void IEGaussianBlurArea(TIEBitmap& bitmap, const TIEArea& area, double radius, const TIEProgressEvent& onProgress = {});
