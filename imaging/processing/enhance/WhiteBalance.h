// Corrections that scale or stretch each colour channel by itself. All are for ie24RGB and ie32RGB, whose channels
// are counted blue, green, red.
#pragma once

#include "imaging/bitmap/Progress.h"

#include <array>

class TIEBitmap;

using TIEChannelValues = std::array<double, 3>;

struct TIEChannelRanges
{
    std::array<int, 3> Min = { 65535, 65535, 65535 }, Max = {};
};

[[nodiscard]] TIEChannelValues IEChannelMeans(const TIEBitmap& bitmap);
[[nodiscard]] TIEChannelRanges IEChannelMinMax(const TIEBitmap& bitmap); // also ie48RGB: red, green, blue

void IEApplyChannelFactors(TIEBitmap& bitmap, const TIEChannelValues& factors, const TIEProgressEvent& onProgress = {});

// The mean colour becomes gray.
void IEGrayWorldBalance(TIEBitmap& bitmap, const TIEProgressEvent& onProgress = {});
// The mean of the bright, nearly neutral pixels becomes white.
void IEAutoWhiteBalance(TIEBitmap& bitmap, const TIEProgressEvent& onProgress = {});
// This pixel gets the highest level of each channel. One outside the bitmap changes nothing.
void IEWhiteAtBalance(TIEBitmap& bitmap, int whiteX, int whiteY, const TIEProgressEvent& onProgress = {});

// Stretches each channel to the full range; one of a single level stays. Also for ie48RGB.
void IEGainOffset(TIEBitmap& bitmap, const TIEProgressEvent& onProgress = {});
