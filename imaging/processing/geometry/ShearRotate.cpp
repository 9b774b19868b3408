// Rotation by three shears: along the rows, along the columns, along the rows again. Each moves a line by a whole
// number of pixels and blends neighbours for the rest.
#include "imaging/processing/geometry/Rotate.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/bitmap/ThreadPool.h"

#include <array>
#include <cmath>
#include <numbers>
#include <vector>

namespace {

constexpr int WholePixel = 4096;

struct Offset
{
    int pixels;
    int fraction; // of a pixel, in 1 / WholePixel; 0 without blending

    Offset(double offset, int shift, bool blends)
        : pixels(int(offset) - shift)
        , fraction(blends ? int((offset - int(offset)) * WholePixel) : 0)
    { }
};

template <typename Pixel> Pixel Blend(const Pixel& previous, const Pixel& next, int fraction)
{
    Pixel result;
    for (size_t c = 0; c < result.size(); ++c)
        result[c] = uint8_t((previous[c] * fraction + next[c] * (WholePixel - fraction) + WholePixel / 2) / WholePixel);
    return result;
}

template <typename Pixel>
void ShearRow(const Pixel* source, int sourceWidth, Pixel* dest, int destWidth, Offset offset, const Pixel& background)
{
    const int begin = std::clamp(offset.pixels, 0, destWidth);
    const int end = std::clamp(offset.pixels + sourceWidth, begin, destWidth);
    std::fill(dest, dest + begin, background);
    Pixel previous = background;
    for (int x = begin; x < end; ++x) {
        const Pixel& next = source[x - offset.pixels];
        dest[x] = Blend(previous, next, offset.fraction);
        previous = next;
    }
    std::fill(dest + end, dest + destWidth, background);
    if (offset.fraction > 0 && end == offset.pixels + sourceWidth && end < destWidth)
        dest[end] = Blend(previous, background, offset.fraction);
}

struct Sizes
{
    double t, s; // the shears along rows and columns
    int width1; // after the first shear
    int shiftY, height3; // after the second
    int shiftX, width3; // after the third

    Sizes(int width, int height, double angle)
    {
        const double theta = angle * std::numbers::pi / 180;
        t = std::abs(std::tan(theta / 2));
        s = std::abs(std::sin(theta));
        width1 = IERound(height * t + width + 1);
        shiftY = IERound((width1 - width) * s);
        const int height2 = IERound(width1 * s + height + 1);
        shiftX = IERound((height2 - height - shiftY) * t);
        height3 = height2 - 2 * shiftY;
        width3 = IERound(height3 * t + width1 + 1 - 2 * shiftX);
    }
};

template <typename Pixel>
void Shear(TIEBitmap& bitmap, double angle, bool blends, const Pixel& background, const TIEProgressEvent& onProgress)
{
    const int width = bitmap.Width(), height = bitmap.Height();
    const Sizes sizes(width, height, angle);
    TIEBitmap sheared, result;
    if (!sheared.Allocate(sizes.width1, height, bitmap.PixelFormat())
        || !result.Allocate(sizes.width3, sizes.height3, bitmap.PixelFormat()))
        throw EIEException("Not enough memory for the image");

    const int threads = IEGlobalSettings().ImageProcThreads(int64_t(width) * height);
    TProgressRec progress;
    progress.OnProgress = onProgress;
    const double perRow = 100.0 / (height + sizes.height3);
    TIEThreadPool::RunStripes(height, threads, [&](int first, int end, int stripe) {
        for (int y = first; y < end; ++y) {
            ShearRow(bitmap.Scanline<Pixel>(y), width, sheared.Scanline<Pixel>(y), sizes.width1,
                Offset((angle > 0 ? y : height - y) * sizes.t, 0, blends), background);
            if (stripe == 0)
                progress.Report(int((y + 1.0) * height / end * perRow));
        }
    });

    std::vector<Offset> columns;
    for (int x = 0; x < sizes.width1; ++x)
        columns.emplace_back((angle > 0 ? sizes.width1 - x : x) * sizes.s, sizes.shiftY, blends);
    TIEThreadPool::RunStripes(sizes.height3, threads, [&](int first, int end, int stripe) {
        std::vector<Pixel> row(columns.size());
        for (int y = first; y < end; ++y) {
            for (size_t x = 0; x < columns.size(); ++x) {
                const auto& [pixels, fraction] = columns[x];
                const int from = y - pixels;
                const auto at = [&](int sourceY) { return sheared.Scanline<Pixel>(sourceY)[x]; };
                const bool inside = from >= 0 && from < height;
                if (!inside && (from != height || fraction == 0))
                    row[x] = background;
                else
                    row[x] =
                        Blend(y > 0 && from > 0 ? at(from - 1) : background, inside ? at(from) : background, fraction);
            }
            ShearRow(row.data(), sizes.width1, result.Scanline<Pixel>(y), sizes.width3,
                Offset((angle > 0 ? y : sizes.height3 - y) * sizes.t, sizes.shiftX, blends), background);
            if (stripe == 0)
                progress.Report(int((height + (y + 1.0) * sizes.height3 / end) * perRow));
        }
    });
    bitmap.CopyPaletteTo(result);
    bitmap.SwitchTo(result);
}

template <typename Pixel>
void Rotate(TIEBitmap& bitmap, double angle, bool blends, const Pixel& background, const TIEProgressEvent& onProgress)
{
    // In thousandths of a degree: quarter turns until at most 45 degrees are left.
    const int whole = int(std::fmod(std::trunc(angle * 1000), 360000));
    const int quarters = (std::abs(whole) + 44999) / 90000 * (whole < 0 ? -1 : 1);
    const double rest = (whole - quarters * 90000) / 1000.0;
    IETurnBitmap(bitmap, quarters);
    if (rest != 0)
        Shear(bitmap, rest, blends, background, onProgress);
    else if (onProgress)
        onProgress(100);
}

} // namespace

void IERotateBitmap(
    TIEBitmap& bitmap, double angle, bool antiAlias, TRGB background, const TIEProgressEvent& onProgress)
{
    if (angle == 0 || bitmap.IsEmpty())
        return;
    if (std::fmod(angle, 90) == 0)
        IETurnBitmap(bitmap, int(std::fmod(angle, 360) / 90));
    else if (bitmap.PixelFormat() == ie1g)
        IERotateBitmap1Bit(bitmap, angle, background.r && background.g && background.b, onProgress);
    else if (bitmap.PixelFormat() == ie24RGB)
        Rotate(bitmap, angle, antiAlias, std::array { background.b, background.g, background.r }, onProgress);
    else
        IERotateNearest(bitmap, angle, TRGB2TColor(background), onProgress);
}

void IERotateGray8(
    TIEBitmap& bitmap, double angle, bool antiAlias, uint8_t background, const TIEProgressEvent& onProgress)
{
    if (angle != 0 && !bitmap.IsEmpty() && bitmap.CheckFormat_Exception({ ie8g, ie8p }))
        Rotate(bitmap, angle, antiAlias, std::array { background }, onProgress);
}
