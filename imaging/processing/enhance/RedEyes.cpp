#include "imaging/processing/enhance/RedEyes.h"

#include "imaging/processing/pixels/RealColors.h"

#include <cmath>
#include <vector>

namespace {

// Without a comparison, which the compiler would turn into two computations of all that follows.
double AtLeastZero(double value)
{
    return (value + std::abs(value)) / 2;
}

// How much red counts beside this green and blue, by green * 256 + blue. Skin has less blue than green; eyes haven't.
std::vector<double> RedWeights()
{
    std::vector<double> weights;
    for (int green = 0; green < 256; ++green)
        for (int blue = 0; blue < 256; ++blue)
            weights.push_back(std::clamp(std::sqrt(double(blue) / std::max(1, green)), 0.5, 1.5));
    return weights;
}

} // namespace

void IERemoveRedEyes(TIEBitmap& bitmap, const TIEArea& area, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception(ie24RGB, 6060098))
        return;
    static const std::vector<double> Weights = RedWeights();
    const auto darkened = [weights = Weights.data()](TRealColor c) {
        const int green = int(c.g), blue = int(c.b);
        const double redness = c.r / IEHigher(1, green + blue) * weights[green * 256 + blue];
        const double root = 1.775 - (0.75 * redness + 0.25); // 1 or more up to a redness of 0.7, which does no harm
        const double limited = AtLeastZero(1 - AtLeastZero(1 - root)), kept = limited * limited;
        return TRealColor { c.b * (1 - (1 - kept) / 2), c.g * (1 - (1 - kept) / 4), c.r * kept };
    };
    // The root of blue / green is at most (blue + green) / (2 * green), so the redness at most red / (2 * green).
    IEMapRealColors(bitmap, area, onProgress, darkened, [](int, int green, int red) { return 5 * red > 7 * green; });
}
