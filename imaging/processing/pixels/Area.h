// The part of a bitmap that an operation works on, and the ways through its rows.
#pragma once

#include "imaging/bitmap/Progress.h"

#include <cstdint>
#include <functional>

class TIEBitmap;

enum TIEChannel : uint8_t { iecRed = 1, iecGreen = 2, iecBlue = 4 };
using TIEChannels = uint8_t; // a set of them; none means all three

struct TIEArea
{
    int x1 = 0, y1 = 0, x2 = 0, y2 = 0; // x2 and y2 are exclusive

    static TIEArea Of(const TIEBitmap& bitmap); // all of it
    TIEArea ClippedTo(const TIEBitmap& bitmap) const;
    int Width() const { return x2 - x1; }
    int Height() const { return y2 - y1; }
    bool IsEmpty() const { return x2 <= x1 || y2 <= y1; }
};

// Shares the area's rows among threads when it is large. `work` gets the rows `first` to `end`, `end` excluded, and
// calls `rowDone` after each: that reports the progress, from the caller's thread only.
using TIERowDone = std::function<void(int row)>;
void IEForStripes(const TIEArea& area, const TIEProgressEvent& onProgress,
    const std::function<void(int first, int end, const TIERowDone& rowDone)>& work);

// The same for rows that need nothing of each other.
void IEForRows(const TIEArea& area, const TIEProgressEvent& onProgress, const std::function<void(int row)>& work);
