#include "imaging/processing/analysis/Density.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/GrayPlane.h"

#include <cmath>

namespace {

constexpr int ProfileHeight = 1000;

std::vector<int> Scaled(const std::vector<int64_t>& sums, int highest)
{
    const auto largest = double(std::max<int64_t>(*std::max_element(sums.begin(), sums.end()), 1));
    std::vector<int> scaled;
    for (const int64_t sum : sums)
        scaled.push_back(IETrunc(double(sum) * highest / largest));
    return scaled;
}

double StepEnergy(const std::vector<int>& profile)
{
    double energy = 0;
    for (size_t i = 1; i < profile.size(); ++i)
        energy += std::pow(profile[i] - profile[i - 1], 2);
    return energy;
}

TIEDensityHistogram Profiles(const TIEBitmap& bitmap, const TIEProgressEvent& onProgress)
{
    return IECalcDensityHistogram(bitmap, TIEArea::Of(bitmap), ProfileHeight, ProfileHeight, onProgress);
}

} // namespace

TIEDensityHistogram IECalcDensityHistogram(
    const TIEBitmap& bitmap, const TIEArea& area, int vertMax, int horzMax, const TIEProgressEvent& onProgress)
{
    const TIEArea part = area.ClippedTo(bitmap);
    if (!bitmap.CheckFormat_Exception(IEDensityFormats) || part.IsEmpty())
        return {};
    const TIEBitmap gray = IEGrayPlane(bitmap);
    std::vector<int64_t> rows, columns(size_t(part.Width()));
    TProgressRec progress;
    progress.OnProgress = onProgress;
    progress.Start(part.Height());
    for (int y = part.y1; y < part.y2; ++y) {
        const uint8_t* levels = gray.Scanline(y) + part.x1;
        int64_t sum = 0;
        for (size_t x = 0; x < columns.size(); ++x) {
            sum += levels[x];
            columns[x] += levels[x];
        }
        rows.push_back(sum);
        progress.Step(y - part.y1 + 1);
    }
    return { Scaled(rows, vertMax), Scaled(columns, horzMax) };
}

int IECalcOrientation(const TIEBitmap& bitmap, const TIEProgressEvent& onProgress)
{
    const TIEDensityHistogram profiles = Profiles(bitmap, onProgress);
    return StepEnergy(profiles.HorzHist) > StepEnergy(profiles.VertHist) ? 90 : 0;
}

int IERowStepEnergy(const TIEBitmap& bitmap)
{
    return IETrunc(StepEnergy(Profiles(bitmap, {}).VertHist));
}
