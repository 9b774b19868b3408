// Recolours the pixels that lie in a range. Both ends of a range belong to it.
#pragma once

#include "imaging/bitmap/HueModels.h"
#include "imaging/processing/pixels/Area.h"

#include <optional>

struct TIEColorRange
{
    TRGB Low, High;

    static TIEColorRange Around(TRGB color, int tolerance);
    template <typename Pixel> bool Contains(Pixel pixel) const
    {
        const auto excess = [](uint8_t level, uint8_t low, uint8_t high) {
            return uint8_t((IEHigher(level, low) ^ level) | (IELower(level, high) ^ level));
        };
        return (excess(pixel.r, Low.r, High.r) | excess(pixel.g, Low.g, High.g) | excess(pixel.b, Low.b, High.b)) == 0;
    }
};

// For ie24RGB and ie32RGB.
void IEColorRangeCast(
    TIEBitmap& bitmap, const TIEArea& area, TIEColorRange range, TRGB color, const TIEProgressEvent& onProgress = {});

// For ie8p and ie8g. The bytes outside the range become `otherValue`, unless that is negative.
void IEIndexRangeCast(TIEBitmap& bitmap, const TIEArea& area, int low, int high, int newValue, int otherValue,
    const TIEProgressEvent& onProgress = {});

// Answers how many pixels lie in the box of hue, saturation and value.
int IEMatchHSVRange(TIEBitmap& bitmap, const TIEArea& area, THSV low, THSV high, std::optional<TRGB> matchColor,
    std::optional<TRGB> nonMatchColor, const TIEProgressEvent& onProgress = {});
