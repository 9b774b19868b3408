// From floating point to whole numbers, defined for every input: what lies outside of int stops at its ends, and what
// is no number becomes 0.
#pragma once

#include <algorithm>
#include <limits>

// Toward zero.
constexpr int IETrunc(double value)
{
    constexpr double Lowest = std::numeric_limits<int>::min(), Highest = std::numeric_limits<int>::max();
    return value == value ? int(std::clamp(value, Lowest, Highest)) : 0;
}

// To the nearest; halves go to the even neighbour.
constexpr int IERound(double value)
{
    constexpr double NoFraction = 0x1.8p52; // the sum has no bits left for one, so the addition rounds
    return IETrunc(value + NoFraction - NoFraction);
}
