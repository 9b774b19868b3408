// Rotations that ask for every pixel of the result where it comes from.
#include "imaging/processing/geometry/Rotate.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/processing/pixels/BitRows.h"
#include "imaging/processing/pixels/ColorRows.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "platform/ByteReader.h"

#include <array>
#include <atomic>
#include <cmath>
#include <cstring>
#include <numbers>
#include <vector>

namespace {

bool IsQuarterMultiple(double angle)
{
    return std::fmod(angle, 90) == 0;
}

void TurnExactly(TIEBitmap& bitmap, double angle, const TIEProgressEvent& onProgress)
{
    IETurnBitmap(bitmap, int(std::fmod(angle, 360) / 90));
    if (onProgress)
        onProgress(100);
}

void AllocateResult(const TIEBitmap& source, TIEBitmap& result, double width, double height)
{
    if (width > 1e9 || height > 1e9
        || !result.Allocate(std::max(int(width), 1), std::max(int(height), 1), source.PixelFormat()))
        IERaiseNoMemory();
    source.CopyPaletteTo(result);
    result.BlackValue = source.BlackValue;
    result.WhiteValue = source.WhiteValue;
}

// Calls make(y) for every row of the result. Those in the middle hold more of the picture, so the threads take bands
// as they get free.
template <typename Make> void MakeRows(const TIEBitmap& result, const TIEProgressEvent& onProgress, const Make& make)
{
    const int threads = IEGlobalSettings().ImageProcThreads(int64_t(result.Width()) * result.Height());
    const int height = result.Height(), band = height / (12 * threads) + 1;
    std::atomic<int> taken = 0;
    TIEThreadPool::RunStripes(threads, threads, [&](int, int, int stripe) {
        TIEThreadPool::EndIfStopped(); // the others may leave it no band
        TProgressRec progress;
        if (stripe == 0)
            progress.OnProgress = onProgress;
        progress.Start(height);
        for (int first; (first = taken.fetch_add(band)) < height;)
            for (int y = first; y < std::min(first + band, height); ++y) {
                TIEThreadPool::EndIfStopped();
                make(y);
                progress.Step(y + 1);
            }
        progress.Step(height);
    });
}

// The place in the source of every pixel of the result, in parts for columns and rows that are added up.
struct Mapping
{
    struct Place
    {
        double x, y;
    };
    std::vector<Place> columns;
    double cosine, sine, sourceCenterY, centerY;

    Mapping(const TIEBitmap& source, const TIEBitmap& result, double angle)
        : cosine(std::cos(angle * std::numbers::pi / 180))
        , sine(std::sin(angle * std::numbers::pi / 180))
        , sourceCenterY((source.Height() - 1) / 2.0)
        , centerY((result.Height() - 1) / 2.0)
    {
        const double sourceCenterX = (source.Width() - 1) / 2.0, centerX = (result.Width() - 1) / 2.0;
        for (int x = 0; x < result.Width(); ++x)
            columns.push_back({ (x - centerX) * cosine + sourceCenterX, (x - centerX) * sine });
    }
    Place Row(int y) const { return { -(y - centerY) * sine, (y - centerY) * cosine + sourceCenterY }; }
};

// ---- Nearest pixels

template <typename Pixel> void CopyNearestRow(const TIEBitmap& source, TIEBitmap& result, const Mapping& mapping, int y)
{
    const Mapping::Place row = mapping.Row(y);
    Pixel* out = result.Scanline<Pixel>(y);
    for (const auto& column : mapping.columns) {
        const long x = std::lrint(column.x + row.x), sourceY = std::lrint(column.y + row.y);
        if (x >= 0 && x < source.Width() && sourceY >= 0 && sourceY < source.Height())
            *out = source.Scanline<Pixel>(int(sourceY))[x];
        ++out;
    }
}

void CopyNearestBitRow(const TIEBitmap& source, TIEBitmap& result, const Mapping& mapping, int y)
{
    const Mapping::Place row = mapping.Row(y);
    for (size_t i = 0; i < mapping.columns.size(); ++i) {
        const long x = std::lrint(mapping.columns[i].x + row.x), sourceY = std::lrint(mapping.columns[i].y + row.y);
        if (x >= 0 && x < source.Width() && sourceY >= 0 && sourceY < source.Height())
            IESetBit(result.Scanline(y), i, IEGetBit(source.Scanline(int(sourceY)), size_t(x)));
    }
}

using NearestRowCopier = void (*)(const TIEBitmap& source, TIEBitmap& result, const Mapping& mapping, int y);

NearestRowCopier NearestRowCopierOf(TIEPixelFormat format)
{
    switch (IEBitsPerPixel(format)) {
    case 1:
        return CopyNearestBitRow;
    case 8:
        return CopyNearestRow<uint8_t>;
    case 16:
        return CopyNearestRow<uint16_t>;
    case 24:
        return CopyNearestRow<TRGB>;
    case 32:
        return CopyNearestRow<uint32_t>;
    default:
        return CopyNearestRow<TRGB48>;
    }
}

// ---- Interpolation

// The channels of a pixel, computed side by side.
using Levels [[gnu::vector_size(4 * sizeof(double))]] = double;
using WholeLevels [[gnu::vector_size(4 * sizeof(int))]] = int;

// `Taps` pixels each way make one: 2 is bilinear, 4 bicubic. A fourth channel is alpha, by which colours are weighed.
template <int Channels, int Taps> class Sampler
{
public:
    using Pixel = std::array<uint8_t, Channels>;

    Sampler(const TIEBitmap& source, const Pixel& background)
        : fBits(source.Scanline(0))
        , fRowLen(source.RowLen())
        , fWidth(source.Width())
        , fHeight(source.Height())
        , fBackground(background)
    { }

    Pixel At(double x, double y) const
    {
        const int x0 = Floor(x), y0 = Floor(y), left = x0 - (Taps / 2 - 1), top = y0 - (Taps / 2 - 1);
        if (left <= -Taps || top <= -Taps || left >= fWidth || top >= fHeight)
            return fBackground;
        if (left >= 0 && top >= 0 && left + Taps + Overread <= fWidth && top + Taps <= fHeight)
            return Mix(Address(left, top), fRowLen, x - x0, y - y0);
        uint8_t patch[Taps * Taps * Channels + Overread] = {};
        for (int i = 0; i < Taps * Taps; ++i) {
            const int column = left + i % Taps, row = top + i / Taps;
            const bool inside = column >= 0 && column < fWidth && row >= 0 && row < fHeight;
            std::memcpy(patch + i * Channels, inside ? Address(column, row) : fBackground.data(), Channels);
        }
        return Mix(patch, Taps * Channels, x - x0, y - y0);
    }

private:
    static constexpr int Overread = 4 - Channels; // every pixel is read as four bytes

    static int Floor(double value) { return int(value) - (value < int(value)); }
    const uint8_t* Address(int x, int y) const { return fBits + size_t(y) * fRowLen + size_t(x) * Channels; }

    static void Load(const uint8_t* pixel, Levels& levels)
    {
        const WholeLevels whole = (WholeLevels {} + int(IELoadLE32(pixel))) >> WholeLevels { 0, 8, 16, 24 } & 255;
        levels = Levels { double(whole[0]), double(whole[1]), double(whole[2]), double(whole[3]) };
        if constexpr (Channels == 4)
            levels *= Levels { levels[3], levels[3], levels[3], 1 };
    }

    // Between the two middle ones; of four by cubic convolution with the parameter -1.
    static void Between(const Levels (&p)[Taps], double f, Levels& result)
    {
        if constexpr (Taps == 2)
            result = p[0] + (p[1] - p[0]) * f;
        else
            result = p[0] * (-f * (1 - f) * (1 - f)) + p[1] * (1 - 2 * f * f + f * f * f)
                + p[2] * (f + f * f - f * f * f) + p[3] * (-f * f * (1 - f));
    }

    static Pixel Mix(const uint8_t* topLeft, size_t rowLen, double across, double down)
    {
        Levels rows[Taps], pixels[Taps], mixed;
#pragma GCC unroll 4
        for (size_t j = 0; j < Taps; ++j) {
#pragma GCC unroll 4
            for (size_t i = 0; i < Taps; ++i)
                Load(topLeft + j * rowLen + i * Channels, pixels[i]);
            Between(pixels, across, rows[j]);
        }
        Between(rows, down, mixed);
        if constexpr (Channels == 4) {
            const double weight = mixed[3] > 0 ? 1 / mixed[3] : 0;
            mixed = mixed * Levels { weight, weight, weight, 1 };
        }
        constexpr double NoFraction = 0x1.8p52; // as in IERound
        const auto whole = __builtin_convertvector(mixed + NoFraction - NoFraction, WholeLevels);
        Pixel result;
        for (size_t c = 0; c < Channels; ++c)
            result[c] = IELimit255(whole[c]);
        return result;
    }

    const uint8_t* fBits;
    size_t fRowLen;
    int fWidth, fHeight;
    Pixel fBackground;
};

template <int Channels>
void Interpolate(TIEBitmap& bitmap, double angle, const std::array<uint8_t, Channels>& background,
    TIEAntialiasMode mode, const TIEProgressEvent& onProgress)
{
    const double theta = angle * std::numbers::pi / 180;
    const double c = std::abs(std::cos(theta)), s = std::abs(std::sin(theta));
    const int width = bitmap.Width() - 1, height = bitmap.Height() - 1;
    TIEBitmap result;
    AllocateResult(
        bitmap, result, std::nearbyint(width * c + height * s + 1), std::nearbyint(width * s + height * c + 1));
    const Mapping mapping(bitmap, result, angle);
    const auto sampleWith = [&](const auto& sampler) {
        MakeRows(result, onProgress, [&](int y) {
            IERunVectorised([sampler, row = mapping.Row(y), columns = std::span(mapping.columns),
                                out = result.Scanline<std::array<uint8_t, Channels>>(y)] {
                for (size_t x = 0; x < columns.size(); ++x)
                    out[x] = sampler.At(columns[x].x + row.x, columns[x].y + row.y);
            });
        });
    };
    if (mode == ierBicubic)
        sampleWith(Sampler<Channels, 4>(bitmap, background));
    else
        sampleWith(Sampler<Channels, 2>(bitmap, background));
    bitmap.SwitchTo(result);
}

} // namespace

void IERotateNearest(TIEBitmap& bitmap, double angle, TColor background, const TIEProgressEvent& onProgress)
{
    if (bitmap.IsEmpty())
        return;
    if (IsQuarterMultiple(angle)) {
        TurnExactly(bitmap, angle, onProgress);
        return;
    }
    const double theta = angle * std::numbers::pi / 180;
    const double c = std::abs(std::cos(theta)), s = std::abs(std::sin(theta));
    TIEBitmap result;
    AllocateResult(bitmap, result, std::nearbyint(s * bitmap.Height() + c * bitmap.Width()),
        std::nearbyint(c * bitmap.Height() + s * bitmap.Width()));
    result.FillRect(0, 0, result.Width() - 1, result.Height() - 1, background); // with the image's palette
    const Mapping mapping(bitmap, result, angle);
    const NearestRowCopier copyRow = NearestRowCopierOf(bitmap.PixelFormat());
    MakeRows(result, onProgress, [&](int y) { copyRow(bitmap, result, mapping, y); });
    bitmap.SwitchTo(result);
}

void IERotateInterpolated(
    TIEBitmap& bitmap, double angle, TColor background, TIEAntialiasMode mode, const TIEProgressEvent& onProgress)
{
    if (bitmap.IsEmpty())
        return;
    const TRGB color = IEResolvedRGB(background);
    if (bitmap.PixelFormat() == ie8g) {
        Interpolate<1>(bitmap, angle, { uint8_t(IEGlobalSettings().RGBToGray(color)) }, mode, onProgress);
        return;
    }
    if (bitmap.PixelFormat() == ie32RGB) {
        Interpolate<4>(bitmap, angle, { color.b, color.g, color.r, 0 }, mode, onProgress);
        return;
    }
    if (!bitmap.SetPixelFormat(ie24RGB))
        IERaiseNoMemory();
    Interpolate<3>(bitmap, angle, { color.b, color.g, color.r }, mode, onProgress);
}
