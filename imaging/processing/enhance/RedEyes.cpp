#include "imaging/processing/enhance/RedEyes.h"

#include "imaging/processing/pixels/NearLevel.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>
#include <vector>

namespace {

constexpr double MostHarmlessRedness = 0.7;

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
    IEMapColors(bitmap, area, onProgress, [weights = Weights.data()](TRGB color) {
        const double redness = double(color.r) / std::max(1, color.g + color.b) * weights[color.g * 256 + color.b];
        if (redness <= MostHarmlessRedness)
            return color;
        const double root = std::max(0.0, 1.775 - (0.75 * redness + 0.25)), kept = root * root;
        return TRGB { IERoundLevel(color.b * (1 - (1 - kept) / 2)), IERoundLevel(color.g * (1 - (1 - kept) / 4)),
            IERoundLevel(color.r * kept) };
    });
}
