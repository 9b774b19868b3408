// How often each level occurs.
#pragma once

#include "imaging/processing/analysis/Selected.h"
#include "imaging/processing/pixels/Area.h"

#include <array>

struct THistogramItem
{
    uint32_t R = 0, G = 0, B = 0, Gray = 0, Hue = 0;
};
using TIEHistogram = std::vector<THistogramItem>;

enum THistogramContent : uint8_t { hkRed = 1, hkGreen = 2, hkBlue = 4, hkGray = 8, hkHue = 16 };
using THistogramKind = uint8_t; // a set of them

// 256 items; 65536 for ie16g, 360 for the hue alone. None for other formats than ie8g, ie16g, ie24RGB and ie32RGB.
[[nodiscard]] TIEHistogram IEHistogram(
    const TIEBitmap& bitmap, const TIEArea& area, THistogramKind content, const TIESelected& selected = {});

// Of any format; ie1g has the levels 0 and 1. An x2 or y2 of 0 means the bitmap's edge.
using TIEGrayHistogram = std::array<int64_t, 256>;
[[nodiscard]] TIEGrayHistogram IEGetGrayHistogram(const TIEBitmap& bitmap, const TIEArea& area = {});

TIEArea IEAreaOrWhole(const TIEBitmap& bitmap, const TIEArea& area); // with that meaning of 0, and clipped
