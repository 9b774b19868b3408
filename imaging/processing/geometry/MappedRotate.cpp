// Rotations that ask for every pixel of the result where it comes from.
#include "imaging/processing/geometry/Rotate.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/processing/pixels/BitRows.h"

#include <array>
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
        throw EIEException("Not enough memory for the image");
    source.CopyPaletteTo(result);
    result.BlackValue = source.BlackValue;
    result.WhiteValue = source.WhiteValue;
}

// Calls make(y) for every row of the result.
template <typename Make> void MakeRows(const TIEBitmap& result, const TIEProgressEvent& onProgress, const Make& make)
{
    const int threads = IEGlobalSettings().ImageProcThreads(int64_t(result.Width()) * result.Height());
    TIEThreadPool::RunStripes(result.Height(), threads, [&](int first, int end, int stripe) {
        TProgressRec progress;
        if (stripe == 0)
            progress.OnProgress = onProgress;
        progress.Start(end - first);
        for (int y = first; y < end; ++y) {
            make(y);
            progress.Step(y - first + 1);
        }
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

// ---- Whole places with four decimals

struct CutMapping
{
    struct Place
    {
        int x, y;
    };
    std::vector<Place> columns, rows;

    CutMapping(const TIEBitmap& source, double angle)
    {
        const double u = -angle * std::numbers::pi / 180;
        const double c = std::trunc(std::cos(u) * 10000) / 10000, s = std::trunc(std::sin(u) * 10000) / 10000;
        const int width = std::max(1, int(std::abs(source.Width() * c) + std::abs(source.Height() * s)));
        const int height = std::max(1, int(std::abs(source.Width() * s) + std::abs(source.Height() * c)));
        const double centerX = width / 2.0 - 0.5, centerY = height / 2.0 - 0.5;
        const double sourceCenterX = source.Width() / 2.0 - 0.5, sourceCenterY = source.Height() / 2.0 - 0.5;
        for (int x = 0; x < width; ++x)
            columns.push_back({ int((x - centerX) * c), int(-(x - centerX) * s) });
        for (int y = 0; y < height; ++y)
            rows.push_back({ int((y - centerY) * s + sourceCenterX), int((y - centerY) * c + sourceCenterY) });
    }
};

// copy(result row, x, source row, source x) where the source has a pixel; the rest keeps the fill.
template <typename Copy>
void RotateCut(TIEBitmap& bitmap, double angle, TColor fill, const TIEProgressEvent& onProgress, const Copy& copy)
{
    const CutMapping mapping(bitmap, angle);
    TIEBitmap result;
    AllocateResult(bitmap, result, double(mapping.columns.size()), double(mapping.rows.size()));
    if (bitmap.PixelFormat() == ie1g)
        result.Fill(fill);
    else
        std::memset(result.Scanline(0), fill & 255, result.RowLen() * size_t(result.Height()));
    MakeRows(result, onProgress, [&](int y) {
        const auto& row = mapping.rows[size_t(y)];
        for (size_t i = 0; i < mapping.columns.size(); ++i) {
            const int x = mapping.columns[i].x + row.x, sourceY = mapping.columns[i].y + row.y;
            if (x >= 0 && x < bitmap.Width() && sourceY >= 0 && sourceY < bitmap.Height())
                copy(result.Scanline(y), i, bitmap.Scanline(sourceY), size_t(x));
        }
    });
    bitmap.SwitchTo(result);
}

// ---- Interpolation

template <int Channels> struct Sampler
{
    using Pixel = std::array<uint8_t, Channels>;
    const TIEBitmap& source;
    Pixel background;

    const Pixel& At(int x, int y) const
    {
        return x >= 0 && x < source.Width() && y >= 0 && y < source.Height() ? source.Scanline<Pixel>(y)[x]
                                                                             : background;
    }

    Pixel Bilinear(double x, double y) const
    {
        const int x0 = int(std::floor(x)), y0 = int(std::floor(y));
        const double fx = x - x0, fy = y - y0;
        const Pixel &a = At(x0, y0), &b = At(x0 + 1, y0), &c = At(x0, y0 + 1), &d = At(x0 + 1, y0 + 1);
        Pixel result;
        for (size_t i = 0; i < Channels; ++i) {
            const double top = a[i] + (b[i] - a[i]) * fx, bottom = c[i] + fx * (d[i] - c[i]);
            result[i] = uint8_t(top + (bottom - top) * fy);
        }
        return result;
    }

    // Cubic convolution with the parameter -1, for the pixels from one before to two behind.
    static std::array<double, 4> CubicWeights(double f)
    {
        return { -f * (1 - f) * (1 - f), 1 - 2 * f * f + f * f * f, f + f * f - f * f * f, -f * f * (1 - f) };
    }

    Pixel Bicubic(double x, double y) const
    {
        const int x0 = int(std::floor(x)), y0 = int(std::floor(y));
        const auto across = CubicWeights(x - x0), down = CubicWeights(y - y0);
        std::array<double, Channels> sums = {};
        for (int j = 0; j < 4; ++j)
            for (int i = 0; i < 4; ++i) {
                const Pixel& pixel = At(x0 - 1 + i, y0 - 1 + j);
                const double weight = across[size_t(i)] * down[size_t(j)];
                for (size_t c = 0; c < Channels; ++c)
                    sums[c] += pixel[c] * weight;
            }
        Pixel result;
        for (size_t c = 0; c < Channels; ++c)
            result[c] = uint8_t(std::lrint(std::clamp(sums[c], 0.0, 255.0)));
        return result;
    }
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
    const Sampler<Channels> sampler { bitmap, background };
    MakeRows(result, onProgress, [&](int y) {
        const Mapping::Place row = mapping.Row(y);
        auto* out = result.Scanline<std::array<uint8_t, Channels>>(y);
        if (mode == ierBicubic)
            for (const auto& column : mapping.columns)
                *out++ = sampler.Bicubic(column.x + row.x, column.y + row.y);
        else
            for (const auto& column : mapping.columns)
                *out++ = sampler.Bilinear(column.x + row.x, column.y + row.y);
    });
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
    result.Fill(background);
    const Mapping mapping(bitmap, result, angle);
    const NearestRowCopier copyRow = NearestRowCopierOf(bitmap.PixelFormat());
    MakeRows(result, onProgress, [&](int y) { copyRow(bitmap, result, mapping, y); });
    bitmap.SwitchTo(result);
}

void IERotateBitmap1Bit(TIEBitmap& bitmap, double angle, bool backgroundBit, const TIEProgressEvent& onProgress)
{
    if (bitmap.IsEmpty() || !bitmap.CheckFormat_Exception(ie1g))
        return;
    if (IsQuarterMultiple(angle))
        TurnExactly(bitmap, angle, onProgress);
    else
        RotateCut(bitmap, angle, backgroundBit ? clWhite : clBlack, onProgress,
            [](uint8_t* dest, size_t x, const uint8_t* source, size_t sourceX) {
                IESetBit(dest, x, IEGetBit(source, sourceX));
            });
}

void IERotateGray8Nearest(TIEBitmap& plane, double angle, uint8_t fillValue)
{
    if (plane.IsEmpty() || !plane.CheckFormat_Exception({ ie8g, ie8p }))
        return;
    if (IsQuarterMultiple(angle))
        TurnExactly(plane, angle, {});
    else
        RotateCut(plane, angle, fillValue, {},
            [](uint8_t* dest, size_t x, const uint8_t* source, size_t sourceX) { dest[x] = source[sourceX]; });
}

void IERotateInterpolated(
    TIEBitmap& bitmap, double angle, TColor background, TIEAntialiasMode mode, const TIEProgressEvent& onProgress)
{
    if (bitmap.IsEmpty())
        return;
    const TRGB color = TColor2TRGB(background);
    if (bitmap.PixelFormat() == ie8g) {
        Interpolate<1>(bitmap, angle, { uint8_t(IEGlobalSettings().RGBToGray(color)) }, mode, onProgress);
        return;
    }
    if (!bitmap.SetPixelFormat(ie24RGB))
        throw EIEException("Not enough memory for the image");
    Interpolate<3>(bitmap, angle, { color.b, color.g, color.r }, mode, onProgress);
}

void IERotateAlphaInterpolated(TIEBitmap& plane, double angle, uint8_t fillValue, TIEAntialiasMode mode)
{
    if (!plane.IsEmpty() && plane.CheckFormat_Exception({ ie8g, ie8p }))
        Interpolate<1>(plane, angle, { fillValue }, mode, {});
}
