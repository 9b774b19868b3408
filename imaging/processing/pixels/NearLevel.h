// Rounding to a level of 0..255 in loops that are to be vectorised. The results are those of IERound and IETrunc, but
// the caller answers for the value being a number within the range of int.
#pragma once

#include "imaging/bitmap/Pixels.h"

constexpr int IERoundBounded(double value)
{
    return int(value + 0x1.8p52 - 0x1.8p52);
}

constexpr uint8_t IERoundLevel(double value)
{
    return IELimit255(IERoundBounded(value));
}

constexpr uint8_t IETruncLevel(double value)
{
    return IELimit255(int(value));
}

// A factor for differences of levels. Beyond this bound every difference ends at 0 or 255 anyway.
constexpr double IEBoundedFactor(double factor)
{
    return factor == factor ? std::clamp(factor, -1e6, 1e6) : 0;
}
