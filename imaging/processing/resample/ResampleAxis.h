// How the pixels of one axis of a separable resampling map onto each other.
#pragma once

#include "imaging/bitmap/ResampleFilter.h"

#include <vector>

class TIEResampleAxis
{
public:
    // The source pixels whose weighted mean makes one destination pixel.
    struct Run
    {
        int first;
        int count;
        int weights; // where they begin
        int divisor; // their sum
    };

    // Borders of the images lie on each other, and places are measured from the middles of pixels. All filters but
    // rfNone mean the same here and on the screen.
    static TIEResampleAxis Between(int sourceSize, int targetSize, TResampleFilter filter);

    // For a part of an image that is shown at a zoom: the target pixels from `first` to `end`, `end` excluded, where a
    // source pixel covers `scale` of them. The runs count from 0.
    static TIEResampleAxis Shown(int sourceSize, double scale, int first, int end, TResampleFilter filter);

    const Run& operator[](int target) const { return fRuns[size_t(target)]; }
    // Followed by zeros up to the next multiple of eight.
    const int16_t* Weights(const Run& run) const { return fWeights.data() + run.weights; }
    int LongestRun() const { return fLongestRun; }

private:
    void AddMean(int first, const std::vector<int>& weights);

    std::vector<Run> fRuns;
    std::vector<int16_t> fWeights;
    int fLongestRun = 1;
};
