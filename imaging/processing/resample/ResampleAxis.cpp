#include "imaging/processing/resample/ResampleAxis.h"

#include "imaging/bitmap/Rounding.h"

#include <cmath>
#include <numbers>
#include <numeric>

namespace {

double Triangle(double x)
{
    x = std::abs(x);
    return x < 1 ? 1 - x : 0;
}

double Hermite(double x)
{
    x = std::abs(x);
    return x < 1 ? (2 * x - 3) * x * x + 1 : 0;
}

double Bell(double x)
{
    x = std::abs(x);
    if (x < 0.5)
        return 0.75 - x * x;
    return x < 1.5 ? 0.5 * (x - 1.5) * (x - 1.5) : 0;
}

double BSpline(double x)
{
    x = std::abs(x);
    if (x < 1)
        return 0.5 * x * x * x - x * x + 2.0 / 3;
    return x < 2 ? (2 - x) * (2 - x) * (2 - x) / 6 : 0;
}

double Sinc(double x)
{
    x *= std::numbers::pi;
    return x == 0 ? 1 : std::sin(x) / x;
}

double Lanczos3(double x)
{
    return std::abs(x) < 3 ? Sinc(x) * Sinc(x / 3) : 0;
}

// Mitchell and Netravali with B = C = 1/3
double Mitchell(double x)
{
    x = std::abs(x);
    if (x < 1)
        return (7 * x * x * x - 12 * x * x + 16.0 / 3) / 6;
    return x < 2 ? (-7.0 / 3 * x * x * x + 12 * x * x - 20 * x + 32.0 / 3) / 6 : 0;
}

// The cubic that runs through its points
double CatmullRom(double x)
{
    x = std::abs(x);
    if (x < 1)
        return (1.5 * x - 2.5) * x * x + 1;
    return x < 2 ? ((-0.5 * x + 2.5) * x - 4) * x + 2 : 0;
}

double Box(double x)
{
    x = std::abs(x);
    return x < 0.5 ? 1 : x == 0.5 ? 0.5 : 0;
}

struct FilterKernel
{
    double (*function)(double) = nullptr;
    double support = 0; // beyond it the function is 0
};

FilterKernel KernelOf(TResampleFilter filter)
{
    static constexpr FilterKernel Kernels[] = { { Triangle, 1.0 }, { Hermite, 1.0 }, { Bell, 1.5 }, { BSpline, 2.0 },
        { Lanczos3, 3.0 }, { Mitchell, 2.0 }, { Box, 1.0 }, { Triangle, 1.0 } };
    if (filter >= rfTriangle && filter <= rfLinear)
        return Kernels[filter - rfTriangle];
    return filter == rfBicubic ? FilterKernel { CatmullRom, 2.0 } : FilterKernel { Triangle, 1.0 };
}

bool ReducesByArea(TResampleFilter filter)
{
    return filter == rfFastLinear || filter == rfBilinear;
}

// Weights are whole numbers, and those of a pixel add up to about this.
int WholeWeight(size_t contributors)
{
    constexpr int Usual = 4096, LeastShare = 16; // so that none of many rounds to nothing
    return int(std::clamp<size_t>(contributors * LeastShare, Usual, INT32_MAX / 256));
}

} // namespace

TIEResampleAxis TIEResampleAxis::Between(int sourceSize, int targetSize, TResampleFilter filter)
{
    return Shown(sourceSize, double(targetSize) / sourceSize, 0, targetSize, filter);
}

TIEResampleAxis TIEResampleAxis::Shown(int sourceSize, double scale, int first, int end, TResampleFilter filter)
{
    const FilterKernel kernel = KernelOf(filter);
    const double stretch = scale < 1 ? 1 / scale : 1;
    const bool byArea = scale < 1 && ReducesByArea(filter);
    const double reach = byArea ? stretch / 2 + 0.5 : kernel.support * stretch;
    // How much of a source pixel lies under the target pixel.
    const auto covered = [&](double distance) { return std::clamp(reach - std::abs(distance), 0.0, 1.0); };

    TIEResampleAxis axis;
    std::vector<double> shares;
    std::vector<int> weights;
    for (int i = first; i < end; ++i) {
        const double center = (i + 0.5) / scale - 0.5;
        const int nearest = std::clamp(IERound(center), 0, sourceSize - 1);
        if (filter == rfNone || (filter == rfNearest && scale >= 1)) {
            axis.AddMean(nearest, { 1 });
            continue;
        }
        const int from = std::clamp(int(std::ceil(center - reach)), 0, nearest);
        const int to = std::clamp(int(std::floor(center + reach)), nearest, sourceSize - 1);
        shares.assign(size_t(to - from + 1), 0);
        double sum = 0;
        for (int j = int(std::ceil(center - reach)); j <= int(std::floor(center + reach)); ++j) {
            // Beyond its edges the image goes on as in a mirror, so that each pixel keeps its weight.
            const int pixel = std::clamp(j < 0 ? -1 - j : j >= sourceSize ? 2 * sourceSize - 1 - j : j, from, to);
            const double share = byArea ? covered(center - j) : kernel.function((center - j) / stretch);
            shares[size_t(pixel - from)] += share;
            sum += share;
        }
        const int whole = WholeWeight(shares.size());
        weights.clear();
        for (const double share : shares)
            weights.push_back(sum > 0 ? IERound(share / sum * whole) : 0);
        if (std::accumulate(weights.begin(), weights.end(), 0) > 0)
            axis.AddMean(from, weights);
        else
            axis.AddMean(nearest, { 1 });
    }
    return axis;
}

void TIEResampleAxis::AddMean(int first, const std::vector<int>& weights)
{
    fRuns.push_back(
        { first, int(weights.size()), int(fWeights.size()), std::accumulate(weights.begin(), weights.end(), 0) });
    fWeights.insert(fWeights.end(), weights.begin(), weights.end());
    fWeights.resize((fWeights.size() + 7) / 8 * 8);
    fLongestRun = std::max(fLongestRun, fRuns.back().count);
}
