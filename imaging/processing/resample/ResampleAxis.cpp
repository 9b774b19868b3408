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
    return x > -0.5 && x <= 0.5 ? 1 : 0;
}

struct FilterKernel
{
    double (*function)(double) = nullptr;
    double support = 0; // beyond it the function is 0
};

constexpr FilterKernel Kernels[] = {
    {}, // rfNone
    { Triangle, 1.0 }, { Hermite, 1.0 }, { Bell, 1.5 }, { BSpline, 2.0 }, { Lanczos3, 3.0 }, { Mitchell, 2.0 },
    { Box, 1.0 }, // rfNearest
    { Triangle, 1.0 }, // rfLinear
};

// What shows images on the screen best for the filters that have no kernel.
FilterKernel ScreenKernel(TResampleFilter filter)
{
    if (TIEResampleAxis::HasKernel(filter))
        return Kernels[filter];
    if (filter == rfBicubic)
        return { CatmullRom, 2.0 };
    return { Triangle, 1.0 };
}

// Weights are whole numbers; a pixel by itself has this one.
constexpr int WholeWeight = 256;

} // namespace

bool TIEResampleAxis::HasKernel(TResampleFilter filter)
{
    return filter >= rfTriangle && filter <= rfLinear;
}

void TIEResampleAxis::AddMean(int first, const std::vector<int>& weights, int divisor)
{
    Run run;
    run.first = first;
    run.count = int(weights.size());
    run.weights = int(fWeights.size());
    run.divisor = divisor;
    fWeights.insert(fWeights.end(), weights.begin(), weights.end());
    fWeights.resize((fWeights.size() + 7) / 8 * 8);
    fLongestRun = std::max(fLongestRun, run.count);
    fRuns.push_back(run);
}

void TIEResampleAxis::AddBox(int first, int last)
{
    const int count = last - first + 1;
    AddMean(first, std::vector<int>(size_t(count), 1), count);
}

void TIEResampleAxis::AddBetween(int first, double fraction, int sourceSize)
{
    Run run;
    run.first = first;
    run.count = first + 1 < sourceSize ? 2 : 1;
    run.fraction = fraction;
    fLongestRun = std::max(fLongestRun, run.count);
    fRuns.push_back(run);
}

TIEResampleAxis TIEResampleAxis::Kernel(int sourceSize, int targetSize, TResampleFilter filter)
{
    const FilterKernel& kernel = Kernels[filter];
    // The first and last pixels of both sides lie on each other.
    const double scale = sourceSize == 1 || targetSize == 1 ? double(targetSize) / sourceSize
                                                            : double(targetSize - 1) / (sourceSize - 1);
    const double stretch = scale < 1 ? 1 / scale : 1;
    const double reach = kernel.support * stretch;

    TIEResampleAxis axis;
    std::vector<int> weights;
    std::vector<std::pair<int, int>> contributors; // pixel and weight
    for (int i = 0; i < targetSize; ++i) {
        const double center = i / scale;
        contributors.clear();
        int first = sourceSize, last = -1;
        for (int j = int(std::floor(center - reach)); j <= int(std::ceil(center + reach)); ++j) {
            const int weight = IERound(kernel.function((center - j) / stretch) / stretch * WholeWeight);
            if (weight == 0)
                continue;
            const int mirrored = j < 0 ? -j : j >= sourceSize ? 2 * sourceSize - j - 1 : j;
            const int pixel = std::clamp(mirrored, 0, sourceSize - 1);
            contributors.emplace_back(pixel, weight);
            first = std::min(first, pixel);
            last = std::max(last, pixel);
        }
        if (contributors.empty()) { // so many pixels that each one's weight rounds to nothing
            axis.AddMean(std::clamp(IERound(center), 0, sourceSize - 1), { WholeWeight }, WholeWeight);
            continue;
        }
        weights.assign(size_t(last - first + 1), 0);
        for (const auto& [pixel, weight] : contributors)
            weights[size_t(pixel - first)] += weight;
        const int sum = std::accumulate(weights.begin(), weights.end(), 0);
        axis.AddMean(first, weights, sum == 0 ? WholeWeight : sum);
    }
    return axis;
}

TIEResampleAxis TIEResampleAxis::Shown(int sourceSize, double scale, int first, int end, TResampleFilter filter)
{
    constexpr int Whole = 4096;
    const FilterKernel kernel = ScreenKernel(filter);
    const double stretch = scale < 1 ? 1 / scale : 1;
    const bool byArea = scale < 1 && (filter == rfFastLinear || filter == rfBilinear);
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
            axis.AddMean(nearest, { 1 }, 1);
            continue;
        }
        const int from = std::clamp(int(std::ceil(center - reach)), 0, nearest);
        const int to = std::clamp(int(std::floor(center + reach)), nearest, sourceSize - 1);
        double sum = 0;
        shares.clear();
        for (int j = from; j <= to; ++j) {
            shares.push_back(byArea ? covered(center - j) : kernel.function((center - j) / stretch));
            sum += shares.back();
        }
        weights.clear();
        for (const double share : shares)
            weights.push_back(sum > 0 ? IERound(share / sum * Whole) : 0);
        const int total = std::accumulate(weights.begin(), weights.end(), 0);
        if (total > 0)
            axis.AddMean(from, weights, total);
        else
            axis.AddMean(nearest, { 1 }, 1);
    }
    return axis;
}

TIEResampleAxis TIEResampleAxis::FastLinearColumns(int sourceSize, int targetSize)
{
    const double scale = double(targetSize) / sourceSize;
    const int shift = scale > 1 ? IERound(scale / 2 - 0.5) : 0;
    TIEResampleAxis axis;
    for (int i = 0; i < targetSize; ++i) {
        const double place = (scale > 1 ? std::max(0, i - shift) : i) / scale;
        const int first = std::min(int(place), sourceSize - 1);
        if (scale > 1)
            axis.AddBetween(first, place - first, sourceSize);
        else
            axis.AddBox(first, std::max(first, int(std::min(i + 1, targetSize - 1) / scale + 1e-10) - 1));
    }
    return axis;
}

TIEResampleAxis TIEResampleAxis::FastLinearRows(int sourceSize, int targetSize)
{
    const double scale = double(targetSize) / sourceSize;
    const int shift = scale > 1 ? IERound(scale / 2 - 0.5) : 0;
    TIEResampleAxis axis;
    for (int i = 0; i < targetSize; ++i) {
        const double place = (i - shift) / scale;
        const int first = std::clamp(int(place), 0, sourceSize - 1);
        if (scale > 1)
            axis.AddBetween(first, place - first, sourceSize);
        else
            axis.AddBox(first, std::max(first, int(std::min(i + 1, targetSize - 1) / scale) - 1));
    }
    return axis;
}

// Gray levels place their boxes by rounding where colours cut off. `nudge` decides the halves.
TIEResampleAxis TIEResampleAxis::FastLinearGray(int sourceSize, int targetSize, double nudge)
{
    const double scale = double(targetSize) / sourceSize;
    TIEResampleAxis axis;
    for (int i = 0; i < targetSize; ++i) {
        const double place = i / scale;
        if (scale > 1) {
            const int first = std::min(int(place), sourceSize - 1);
            axis.AddBetween(first, place - first, sourceSize);
        } else {
            const int first = std::min(IERound(place), sourceSize - 1);
            const int last = IERound(std::min(i + 1, targetSize - 1) / scale + nudge);
            axis.AddBox(first, std::clamp(last, first, sourceSize - 1));
        }
    }
    return axis;
}

TIEResampleAxis TIEResampleAxis::FastLinearGrayColumns(int sourceSize, int targetSize)
{
    return FastLinearGray(sourceSize, targetSize, 1e-10);
}

TIEResampleAxis TIEResampleAxis::FastLinearGrayRows(int sourceSize, int targetSize)
{
    return FastLinearGray(sourceSize, targetSize, 0);
}
