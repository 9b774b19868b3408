// Rounding to a level of 0..255 in loops that are to be vectorised. The results are those of IERound and IETrunc, but
// the caller answers for the value being a number within the range of int.
#pragma once

#include "imaging/bitmap/Pixels.h"

constexpr int IERoundBounded(double value)
{
    return int(value + 0x1.8p52 - 0x1.8p52);
}
constexpr int IERoundBounded(float value) // up to 2^22
{
    return int(value + 0x1.8p23F - 0x1.8p23F);
}

constexpr uint8_t IERoundLevel(double value)
{
    return IELimit255(IERoundBounded(value));
}

constexpr uint8_t IETruncLevel(double value)
{
    return IELimit255(int(value));
}

// value / 100, rounded like IERound, in 16 bits. For values within 256 levels to either side.
constexpr int16_t IEHundredths(int value)
{
    const auto lifted = uint16_t(value + 256 * 100 + 50);
    const auto up = uint16_t(lifted / uint16_t(100));
    const auto wasHalf = uint16_t(uint16_t(up * 100) == lifted);
    return int16_t((up & ~wasHalf) - 256);
}

// A factor for differences of levels. Beyond this bound every difference ends at 0 or 255 anyway.
constexpr double IEBoundedFactor(double factor)
{
    return factor == factor ? std::clamp(factor, -1e6, 1e6) : 0;
}
