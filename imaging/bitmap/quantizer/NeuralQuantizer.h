// A palette learnt by a self-organising neural network: A. H. Dekker, "Kohonen neural networks for optimal colour
// quantization" (1994).
#pragma once

#include "imaging/bitmap/quantizer/Quantizer.h"

class TIENeuralQuantizer : public TIEColorSearch
{
public:
    // Of an ie24RGB image. Quality from 0 to 100, -1 by the image's size.
    TIENeuralQuantizer(const TIEBitmap& image, std::span<TRGB> colorMap, int quality);
    int Find(TRGB color) const override;

    static int SamplingFactor(int64_t pixels, int quality); // one pixel of so many is looked at

private:
    struct TEntry
    {
        TRGB Color;
        uint8_t Index;
    };

    void SortByGreen(std::span<const TRGB> colors);

    std::vector<TEntry> fEntries;
    int fStart[256]; // where in fEntries the search for a green level begins
};
