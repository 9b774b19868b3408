// How the pixels of one axis of a separable resampling map onto each other.
#pragma once

#include "imaging/bitmap/ResampleFilter.h"

#include <vector>

class TIEResampleAxis
{
public:
    // The source pixels that make one destination pixel: either their weighted mean (the sum divided by `divisor`), or,
    // where `divisor` is 0, the first plus `fraction` of the way to the second.
    struct Run
    {
        int first = 0;
        int count = 0;
        int weights = 0; // where they begin
        int divisor = 0;
        double fraction = 0;
    };

    static TIEResampleAxis Kernel(int sourceSize, int targetSize, TResampleFilter filter);
    static bool HasKernel(TResampleFilter filter);

    // Interpolates between neighbours to enlarge, averages boxes to reduce. Colours and gray levels place them by
    // different rules, and colours not alike along rows and columns.
    static TIEResampleAxis FastLinearColumns(int sourceSize, int targetSize);
    static TIEResampleAxis FastLinearRows(int sourceSize, int targetSize);
    static TIEResampleAxis FastLinearGrayColumns(int sourceSize, int targetSize);
    static TIEResampleAxis FastLinearGrayRows(int sourceSize, int targetSize);

    // For a part of an image that is shown at a zoom: the target pixels from `first` to `end`, `end` excluded, where a
    // source pixel covers `scale` of them. Borders of the images lie on each other. The runs count from 0.
    static TIEResampleAxis Shown(int sourceSize, double scale, int first, int end, TResampleFilter filter);

    const Run& operator[](int target) const { return fRuns[size_t(target)]; }
    // Followed by zeros up to the next multiple of eight.
    const int16_t* Weights(const Run& run) const { return fWeights.data() + run.weights; }
    int LongestRun() const { return fLongestRun; }

private:
    static TIEResampleAxis FastLinearGray(int sourceSize, int targetSize, double nudge);
    void AddMean(int first, const std::vector<int>& weights, int divisor);
    void AddBox(int first, int last);
    void AddBetween(int first, double fraction, int sourceSize);

    std::vector<Run> fRuns;
    std::vector<int16_t> fWeights;
    int fLongestRun = 1;
};
