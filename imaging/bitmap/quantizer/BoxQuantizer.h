// A palette made by cutting the colour space into boxes, always where the colours vary most.
#pragma once

#include "imaging/bitmap/quantizer/Quantizer.h"

class TIEBoxQuantizer : public TIEColorSearch
{
public:
    TIEBoxQuantizer(const TIEBitmap& image, std::span<TRGB> colorMap); // of an ie24RGB image
    int Find(TRGB color) const override { return fBoxOfCell[CellOf(color)]; }

    static constexpr int Bins = 32; // on each axis
    static constexpr size_t CellOf(TRGB color)
    {
        return size_t((color.r >> 3) * Bins * Bins + (color.g >> 3) * Bins + (color.b >> 3));
    }

private:
    std::vector<uint16_t> fBoxOfCell;
};
