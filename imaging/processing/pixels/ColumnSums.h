// The sums down the columns of a window of rows that moves down a bitmap, one for each byte of a row.
#pragma once

#include <cstdint>
#include <vector>

class TIEBitmap;

class TIEColumnSums
{
public:
    explicit TIEColumnSums(const TIEBitmap& bitmap); // of 8 bits a channel

    // Of the rows `top` to `end`, `end` excluded. Neither may be less than in the call before.
    const int32_t* Of(int top, int end);

private:
    const TIEBitmap& fBitmap;
    std::vector<int32_t> fSums;
    int fTop = 0, fEnd = 0;
};
