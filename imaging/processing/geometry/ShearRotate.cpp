// Rotation by three shears: along the rows, along the columns, along the rows again. Each moves a line by a whole
// number of pixels and blends neighbours for the rest.
#include "imaging/processing/geometry/Rotate.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/processing/pixels/PixelMaps.h"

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

uint8_t Blend(uint8_t previous, uint8_t next, int fraction)
{
    return uint8_t(unsigned(previous * fraction + next * (WholePixel - fraction) + WholePixel / 2) / WholePixel);
}

template <typename Pixel> Pixel Blend(const Pixel& previous, const Pixel& next, int fraction)
{
    Pixel result;
    for (size_t c = 0; c < result.size(); ++c)
        result[c] = Blend(previous[c], next[c], fraction);
    return result;
}

// The same for whole rows, byte by byte; `fractionOf` gives that of each byte.
template <typename Pixel, typename FractionOf>
void BlendRows(const Pixel* previous, const Pixel* next, Pixel* dest, int pixels, FractionOf fractionOf)
{
    IERunVectorised([a = reinterpret_cast<const uint8_t*>(previous), b = reinterpret_cast<const uint8_t*>(next),
                        out = reinterpret_cast<uint8_t*>(dest), bytes = size_t(pixels) * sizeof(Pixel), fractionOf] {
        for (size_t i = 0; i < bytes; ++i)
            out[i] = Blend(a[i], b[i], fractionOf(i));
    });
}

template <typename Pixel>
void ShearRow(const Pixel* source, int sourceWidth, Pixel* dest, int destWidth, Offset offset, const Pixel& background)
{
    const int begin = std::clamp(offset.pixels, 0, destWidth);
    const int end = std::clamp(offset.pixels + sourceWidth, begin, destWidth);
    std::fill(dest, dest + begin, background);
    std::fill(dest + end, dest + destWidth, background);
    if (begin == end)
        return;
    const Pixel* first = source + (begin - offset.pixels);
    dest[begin] = Blend(background, *first, offset.fraction);
    BlendRows(first, first + 1, dest + begin + 1, end - begin - 1, [offset](size_t) { return offset.fraction; });
    if (end < destWidth)
        dest[end] = Blend(source[sourceWidth - 1], background, offset.fraction);
}

// The shear along the columns, made row by row.
template <typename Pixel> class ColumnShear
{
public:
    void AddColumn(Offset offset)
    {
        if (fRuns.empty() || fRuns.back().down != offset.pixels)
            fRuns.push_back({ int(fFractions.size() / sizeof(Pixel)), 0, offset.pixels });
        ++fRuns.back().count;
        fFractions.insert(fFractions.end(), sizeof(Pixel), int16_t(offset.fraction));
    }

    // The row `y` after the columns have moved by whole pixels.
    void Gather(const TIEBitmap& source, int y, const Pixel& background, Pixel* row) const
    {
        for (const auto& [first, count, down] : fRuns) {
            if (const int from = y - down; y >= 0 && from >= 0 && from < source.Height())
                std::copy_n(source.Scanline<Pixel>(from) + first, count, row + first);
            else
                std::fill_n(row + first, count, background);
        }
    }

    void Mix(const std::vector<Pixel>& above, const std::vector<Pixel>& row, Pixel* dest) const
    {
        BlendRows(above.data(), row.data(), dest, int(row.size()),
            [fractions = fFractions.data()](size_t i) { return fractions[i]; });
    }

private:
    struct Run // neighbours that move equally far
    {
        int first, count, down;
    };
    std::vector<Run> fRuns;
    std::vector<int16_t> fFractions;
};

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
        IERaiseNoMemory();

    const int threads = IEGlobalSettings().ImageProcThreads(int64_t(width) * height);
    TProgressRec progress;
    progress.OnProgress = onProgress;
    const double perRow = 100.0 / (height + sizes.height3);
    TIEThreadPool::RunStripes(height, threads, [&](int first, int end, int stripe) {
        for (int y = first; y < end; ++y) {
            TIEThreadPool::EndIfStopped();
            ShearRow(bitmap.Scanline<Pixel>(y), width, sheared.Scanline<Pixel>(y), sizes.width1,
                Offset((angle > 0 ? y : height - y) * sizes.t, 0, blends), background);
            if (stripe == 0)
                progress.Report(int((y + 1.0) * height / end * perRow));
        }
    });

    ColumnShear<Pixel> columns;
    for (int x = 0; x < sizes.width1; ++x)
        columns.AddColumn({ (angle > 0 ? sizes.width1 - x : x) * sizes.s, sizes.shiftY, blends });
    TIEThreadPool::RunStripes(sizes.height3, threads, [&](int first, int end, int stripe) {
        std::vector<Pixel> row(size_t(sizes.width1)), above(row.size()), moved(row.size());
        columns.Gather(sheared, first - 1, background, moved.data());
        for (int y = first; y < end; ++y) {
            TIEThreadPool::EndIfStopped();
            above.swap(moved);
            columns.Gather(sheared, y, background, moved.data());
            columns.Mix(above, moved, row.data());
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
    else if (bitmap.PixelFormat() == ie24RGB)
        Rotate(bitmap, angle, antiAlias, std::array { background.b, background.g, background.r }, onProgress);
    else
        IERotateNearest(bitmap, angle, TRGB2TColor(background), onProgress);
}
