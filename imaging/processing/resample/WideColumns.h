// Stretches rows of colours with the wide vectors that most processors have: two destination pixels at a time.
#pragma once

#include "imaging/processing/resample/ResampleAxis.h"

#include <cstddef>

class TIEWideColumns
{
public:
    // For the destination columns `first` to `last` of source rows of `sourceWidth` pixels, 3 or 4 bytes each.
    TIEWideColumns(const TIEResampleAxis& columns, int first, int last, int sourceWidth, int pixelBytes);

    // False where the processor or the axis doesn't suit.
    bool Usable() const { return fUsable; }

    // Writes 3 bytes a pixel. Both rows need the slack of ResampleLoops.h.
    void Stretch(const uint8_t* source, uint8_t* dest) const;

    static inline bool Allowed = true; // tests compare with the plain way

private:
    struct Pair
    {
        int first[2]; // bytes to the first source pixel
        float reciprocals[2], halves[2]; // of the divisors
    };
    std::vector<Pair> fPairs;
    std::vector<int16_t> fWeights; // for each pair and each group of four pixels: four of the one, four of the other
    int fGroups = 0;
    int fPixelBytes;
    bool fUsable = false;
};
