// What blurs have in common whose cost doesn't grow with their radius: a recursion of third order, run forward and
// backward along every row and then every column.
#pragma once

#include "imaging/processing/pixels/Plane.h"

// The values at one position of several neighbouring lines, which go through the recursion side by side.
using TIELanes = std::array<double, 16>;

struct TIERecursion
{
    double Gain, a1, a2, a3;

    // Each of `count` values, going from `start` in steps of +1 or -1, becomes Gain times itself plus a1, a2 and a3
    // times the three before it. Those before `start` are the caller's to set.
    void Run(TIELanes* start, int count, int step) const;
};

// `filter(line, length)` changes the line in place, and has room for `spareLengths` times its length and three more
// values both before and after it.
void IEFilterRowsAndColumns(TIEPlane<float>& plane, int spareLengths,
    const std::function<void(TIELanes* line, int length)>& filter, const TIEProgressEvent& onProgress);

// The luma of ITU-R BT.601, cut off to a whole level.
template <typename Pixel> constexpr int IELuma(Pixel color)
{
    return (299 * color.r + 587 * color.g + 114 * color.b) / 1000;
}
