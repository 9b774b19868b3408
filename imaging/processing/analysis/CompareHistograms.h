// How alike the distributions of two images' colours are.
#pragma once

#include <cstdint>

class TIEBitmap;

enum TIECmpMode : uint8_t { iecmpRMSE, iecmpHamming, iecmpCovariance };

// 1 for equal distributions in the first two modes; the covariance isn't scaled. Both histograms cover the first
// image's width and the second's height. Raises for other formats than ie24RGB and ie32RGB.
[[nodiscard]] double IECompareHistograms(
    const TIEBitmap& first, const TIEBitmap& second, TIECmpMode mode, bool grayScale);
