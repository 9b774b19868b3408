#include "imaging/processing/colour/FloydSteinberg.h"

#include "imaging/processing/pixels/AlphaPlane.h"
#include "imaging/processing/pixels/BitRows.h"
#include "imaging/processing/pixels/GrayPlane.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <vector>

namespace {

// The two rows of errors have a spare entry before and behind, for what leaves the image.
void IEFloydSteinbergRow(const uint8_t* gray, uint8_t* bits, int width, int step, double* current, double* next)
{
    std::fill(next - 1, next + width + 1, 0.0);
    double carried = 0;
    for (int x = step > 0 ? 0 : width - 1; x >= 0 && x < width; x += step) {
        const double level = gray[x] + (current[x] + carried);
        const bool white = level + 0.5 >= 128;
        const double error = level - 255 * white;
        IESetBit(bits, size_t(x), white);
        carried = error * (7 / 16.0);
        next[x - step] += error * (3 / 16.0);
        next[x] += error * (5 / 16.0);
        next[x + step] += error * (1 / 16.0);
    }
}

} // namespace

void IEFloydSteinbergBW(TIEBitmap& bitmap, bool allowAlpha, const TIEProgressEvent& onProgress)
{
    if (bitmap.IsEmpty() || !bitmap.CheckFormat_Exception(ie24RGB, 6060101))
        return;
    TIEBitmap copy;
    const TIEBitmap gray = IEGrayPlane(allowAlpha ? bitmap : IEOnWhite(bitmap, copy));
    TIEBitmap result = IEWorkBitmap(gray.Width(), gray.Height(), ie1g);
    std::vector<double> current(size_t(gray.Width()) + 2), next(current.size());
    TProgressRec progress;
    progress.OnProgress = onProgress;
    progress.Start(gray.Height());
    for (int y = 0; y < gray.Height(); ++y) {
        IEFloydSteinbergRow(gray.Scanline(y), result.Scanline(y), gray.Width(), y % 2 ? -1 : 1, &current[1], &next[1]);
        current.swap(next);
        progress.Step(y);
    }
    if (allowAlpha && bitmap.HasAlphaChannel())
        result.AlphaChannel().SwitchTo(bitmap.AlphaChannel());
    bitmap.SwitchTo(result);
}
