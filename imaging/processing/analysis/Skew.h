// By how many degrees a scanned page must be turned, counter-clockwise, to make its lines level. 0 where nothing can be
// measured.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;

// By the Hough transform of the dark pixels of an ie1g image, within half of `angleRange` to either side. `precision`
// is 0.1 to 1 degree.
[[nodiscard]] double IEHoughSkewAngle(
    const TIEBitmap& bitmap, int angleRange, double precision, const TIEProgressEvent& onProgress = {});

// The same for an ie1g or ie24RGB page, on a copy `resampleWidth` wide (0: as it is), or on that copy's edges.
[[nodiscard]] double IESkewDetection(const TIEBitmap& bitmap, int resampleWidth, int angleRange, bool edgeDetect,
    double precision, const TIEProgressEvent& onProgress = {});

// By trying the angles within half of `range` around `startingAngle`, on a small copy unless `highAccuracy`. For ie1g,
// ie24RGB and ie32RGB.
[[nodiscard]] double IESkewDetectionFine(const TIEBitmap& bitmap, int range, bool highAccuracy, double startingAngle,
    double resolution, const TIEProgressEvent& onProgress = {});
