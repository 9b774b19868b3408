// Which colours an image has, and how much of each.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/processing/pixels/Area.h"

#include <climits>
#include <span>
#include <vector>

// Of ie1g, ie24RGB and ie32RGB. Where there are `enough`, the counting ends.
[[nodiscard]] int IECountColors(const TIEBitmap& bitmap, const TIEArea& area, int enough = INT_MAX);

// The percentage of pixels whose alpha is at most `maxAlpha`; 0 without alpha.
[[nodiscard]] double IETransparentShare(const TIEBitmap& bitmap, int maxAlpha);

struct TIEDominantColor
{
    TColor Color;
    double Percentage; // of all pixels of the area, the excluded ones too
};

struct TIEExcludedColors
{
    std::span<const TColor> Colors = {};
    double LighterThan = -1, DarkerThan = -1; // lightness from 0 to 255; -1: no bound
};

// The most frequent exact colours, at most `count`, the most frequent first. Of ie24RGB and ie32RGB; ie1g always has
// one. An x2 or y2 of 0 means the bitmap's edge.
[[nodiscard]] std::vector<TIEDominantColor> IEGetDominantColors(
    const TIEBitmap& bitmap, const TIEArea& area, int count, const TIEExcludedColors& excluded = {});
