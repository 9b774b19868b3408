#include "imaging/processing/resample/ResampleSize.h"

#include "imaging/bitmap/Rounding.h"

#include <cmath>

namespace {

int ResolveSide(int wanted, int original, int otherWanted, int otherOriginal)
{
    if (wanted == -1)
        return std::max(IETrunc(double(otherWanted) * original / otherOriginal), 1);
    return std::max(wanted == 0 ? original : IETrunc(std::abs(double(wanted))), 1);
}

} // namespace

void IEResolveResampleSize(int& newWidth, int& newHeight, int origWidth, int origHeight, bool maintainAspectRatio)
{
    if (newWidth < 0 && newHeight < 0)
        return;
    const bool fits = maintainAspectRatio && newWidth > 0 && newHeight > 0 && origWidth > 0 && origHeight > 0;
    newWidth = ResolveSide(newWidth, origWidth, newHeight, std::max(origHeight, 1));
    newHeight = ResolveSide(newHeight, origHeight, newWidth, std::max(origWidth, 1));
    if (!fits)
        return;
    const double scale = std::min(double(newWidth) / origWidth, double(newHeight) / origHeight);
    newWidth = std::max(IERound(origWidth * scale), 1);
    newHeight = std::max(IERound(origHeight * scale), 1);
}
