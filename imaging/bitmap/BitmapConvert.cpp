// Conversions between pixel formats. A row goes to the target's form either by way of 8-bit colours or, where the
// target can hold more, by way of 16-bit colours; rows that are already in that form aren't copied.
#include "imaging/bitmap/Bitmap.h"

#include "imaging/bitmap/ConvertRowColors.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/NoMemory.h"
#include "imaging/bitmap/Quantize.h"
#include "imaging/bitmap/ThreadPool.h"
#include "platform/ColorText.h"

#include <QFile>

#include <cmath>
#include <cstring>
#include <unordered_map>
#include <vector>

namespace {

// The levels of a 16-bit or float image that are shown as black and white.
struct Levels
{
    double Black, Scale; // output = (value - Black) * Scale, 0 to 1

    explicit Levels(const TIEBitmap& bitmap)
    {
        const double highest = bitmap.PixelFormat() == ie16g ? 65535 : 1;
        const bool own = bitmap.WhiteValue != bitmap.BlackValue;
        Black = own ? bitmap.BlackValue : 0;
        Scale = 1 / (own ? bitmap.WhiteValue - bitmap.BlackValue : highest);
    }
    bool IsPlain() const { return Black == 0 && Scale == 1.0 / 65535; }
    double operator()(double value) const { return std::clamp((value - Black) * Scale, 0.0, 1.0); }
};

void GrayToRGB(const uint8_t* in, TRGB* out, int width)
{
    for (int x = 0; x < width; ++x)
        out[x] = { in[x], in[x], in[x] };
}

bool GetBit(const uint8_t* row, int x)
{
    return row[x >> 3] & (0x80 >> (x & 7));
}

void RowToRGB(const TIEBitmap& bitmap, int y, TRGB* out)
{
    const int width = bitmap.Width();
    switch (bitmap.PixelFormat()) {
    case ie1g: {
        const uint8_t* in = bitmap.Scanline(y);
        for (int x = 0; x < width; ++x)
            out[x] = GetBit(in, x) ? TRGB { 255, 255, 255 } : TRGB {};
        break;
    }
    case ie8p: {
        const uint8_t* in = bitmap.Scanline(y);
        const auto palette = bitmap.Palette();
        for (int x = 0; x < width; ++x)
            out[x] = palette[in[x]];
        break;
    }
    case ie8g:
        GrayToRGB(bitmap.Scanline(y), out, width);
        break;
    case ie16g: {
        const auto* in = bitmap.Scanline<uint16_t>(y);
        const Levels levels(bitmap);
        const bool plain = levels.IsPlain();
        for (int x = 0; x < width; ++x) {
            const auto v = plain ? uint8_t(in[x] >> 8) : uint8_t(levels(in[x]) * 255 + 0.5);
            out[x] = { v, v, v };
        }
        break;
    }
    case ie32f: {
        const auto* in = bitmap.Scanline<float>(y);
        const Levels levels(bitmap);
        for (int x = 0; x < width; ++x) {
            const auto v = uint8_t(std::isfinite(in[x]) ? levels(double(in[x])) * 255 + 0.5 : 0);
            out[x] = { v, v, v };
        }
        break;
    }
    case ie24RGB:
        std::memcpy(out, bitmap.Scanline(y), size_t(width) * 3);
        break;
    case ie32RGB: {
        const auto* in = bitmap.Scanline<TRGBA>(y);
        for (int x = 0; x < width; ++x)
            out[x] = { in[x].b, in[x].g, in[x].r };
        break;
    }
    case ie48RGB: {
        const auto* in = bitmap.Scanline<TRGB48>(y);
        for (int x = 0; x < width; ++x)
            out[x] = { uint8_t(in[x].b >> 8), uint8_t(in[x].g >> 8), uint8_t(in[x].r >> 8) };
        break;
    }
    case ieCMYK:
        IEConvertRowColors(bitmap.Scanline(y), iecmsCMYK, out, iecmsBGR, width);
        break;
    case ieCIELab:
        IEConvertRowColors(bitmap.Scanline(y), iecmsCIELab, out, iecmsBGR, width);
        break;
    case ieNull:
        break;
    }
}

// An ordered pattern of thresholds: the share of white pixels follows the gray level.
constexpr uint8_t OrderedThresholds[8][8] = { { 1, 33, 9, 41, 3, 35, 11, 43 }, { 49, 17, 57, 25, 51, 19, 59, 27 },
    { 13, 45, 5, 37, 15, 47, 7, 39 }, { 61, 29, 53, 21, 63, 31, 55, 23 }, { 4, 36, 12, 44, 2, 34, 10, 42 },
    { 52, 20, 60, 28, 50, 18, 58, 26 }, { 16, 48, 8, 40, 14, 46, 6, 38 }, { 64, 32, 56, 24, 62, 30, 54, 22 } };

void RowFromRGB(const TRGB* in, TIEBitmap& bitmap, int y)
{
    const int width = bitmap.Width();
    const TIEGlobalSettings& settings = IEGlobalSettings();
    switch (bitmap.PixelFormat()) {
    case ie1g: {
        uint8_t* out = bitmap.Scanline(y);
        std::memset(out, 0, bitmap.RowLen());
        const bool ordered = bitmap.DitherMethod == ieOrdered;
        for (int x = 0; x < width; ++x) {
            const int threshold = ordered ? OrderedThresholds[y & 7][x & 7] * 255 / 65 : 128;
            if (settings.RGBToGray(in[x]) >= std::max(threshold, 1))
                out[x >> 3] |= uint8_t(0x80 >> (x & 7));
        }
        break;
    }
    case ie8g: {
        uint8_t* out = bitmap.Scanline(y);
        const int r = settings.RedToGrayCoef, g = settings.GreenToGrayCoef, b = settings.BlueToGrayCoef;
        for (int x = 0; x < width; ++x)
            out[x] = uint8_t(unsigned(in[x].r * r + in[x].g * g + in[x].b * b) / 100u);
        break;
    }
    case ie24RGB:
        std::memcpy(bitmap.Scanline(y), in, size_t(width) * 3);
        break;
    case ie32RGB: {
        auto* out = bitmap.Scanline<TRGBA>(y);
        for (int x = 0; x < width; ++x)
            out[x] = { in[x].b, in[x].g, in[x].r, 255 };
        break;
    }
    case ieCMYK:
        IEConvertRowColors(in, iecmsBGR, bitmap.Scanline(y), iecmsCMYK, width);
        break;
    case ieCIELab:
        IEConvertRowColors(in, iecmsBGR, bitmap.Scanline(y), iecmsCIELab, width);
        break;
    default:
        break;
    }
}

void RowToRGB48(const TIEBitmap& bitmap, int y, TRGB48* out, std::vector<TRGB>& row)
{
    const int width = bitmap.Width();
    switch (bitmap.PixelFormat()) {
    case ie16g: {
        const auto* in = bitmap.Scanline<uint16_t>(y);
        const Levels levels(bitmap);
        const bool plain = levels.IsPlain();
        for (int x = 0; x < width; ++x) {
            const auto v = plain ? in[x] : uint16_t(levels(in[x]) * 65535 + 0.5);
            out[x] = { v, v, v };
        }
        break;
    }
    case ie32f: {
        const auto* in = bitmap.Scanline<float>(y);
        const Levels levels(bitmap);
        for (int x = 0; x < width; ++x) {
            const auto v = uint16_t(std::isfinite(in[x]) ? levels(double(in[x])) * 65535 + 0.5 : 0);
            out[x] = { v, v, v };
        }
        break;
    }
    case ie48RGB:
        std::memcpy(out, bitmap.Scanline(y), size_t(width) * sizeof(TRGB48));
        break;
    default:
        row.resize(size_t(width));
        RowToRGB(bitmap, y, row.data());
        for (int x = 0; x < width; ++x) {
            const TRGB c = row[size_t(x)];
            out[x] = { uint16_t(c.r * 257), uint16_t(c.g * 257), uint16_t(c.b * 257) };
        }
    }
}

void RowFromRGB48(const TRGB48* in, TIEBitmap& bitmap, int y)
{
    const int width = bitmap.Width();
    if (bitmap.PixelFormat() == ie48RGB) {
        std::memcpy(bitmap.Scanline(y), in, size_t(width) * sizeof(TRGB48));
        return;
    }
    const TIEGlobalSettings& settings = IEGlobalSettings();
    const auto r = unsigned(settings.RedToGrayCoef), g = unsigned(settings.GreenToGrayCoef),
               b = unsigned(settings.BlueToGrayCoef);
    auto gray = [&](TRGB48 c) { return (c.r * r + c.g * g + c.b * b) / 100u; };
    if (bitmap.PixelFormat() == ie16g) {
        auto* out = bitmap.Scanline<uint16_t>(y);
        for (int x = 0; x < width; ++x)
            out[x] = uint16_t(gray(in[x]));
    } else {
        auto* out = bitmap.Scanline<float>(y);
        for (int x = 0; x < width; ++x)
            out[x] = float(gray(in[x])) / 65535.0f;
    }
}

bool HoldsMoreThan8Bits(TIEPixelFormat format)
{
    return format == ie16g || format == ie32f || format == ie48RGB;
}

// Up to 256 different colours keep their exact values, in order of first appearance.
bool TakeExactPalette(const TIEBitmap& source, TIEBitmap& target)
{
    std::unordered_map<uint32_t, uint8_t> indexes;
    std::vector<TRGB> colors;
    uint32_t last = 0xFFFFFFFF;
    uint8_t lastIndex = 0;
    for (int y = 0; y < source.Height(); ++y) {
        const TRGB* in = source.Scanline<TRGB>(y);
        uint8_t* out = target.Scanline(y);
        for (int x = 0; x < source.Width(); ++x) {
            const auto key = uint32_t(TRGB2TColor(in[x]));
            if (key != last) {
                const auto found = indexes.find(key);
                if (found != indexes.end()) {
                    lastIndex = found->second;
                } else {
                    if (colors.size() == 256)
                        return false;
                    lastIndex = uint8_t(colors.size());
                    indexes.emplace(key, lastIndex);
                    colors.push_back(in[x]);
                }
                last = key;
            }
            out[x] = lastIndex;
        }
    }
    target.SetPalette(colors);
    return true;
}

void SetGrayPalette(TIEBitmap& bitmap, int levels)
{
    std::vector<TRGB> colors;
    for (int i = 0; i < levels; ++i) {
        const auto v = uint8_t(i * 255 / (levels - 1));
        colors.push_back({ v, v, v });
    }
    bitmap.SetPalette(colors);
}

void ConvertTo8p(const TIEBitmap& source, TIEBitmap& target)
{
    if (source.PixelFormat() == ie8g) {
        for (int y = 0; y < source.Height(); ++y)
            std::memcpy(target.Scanline(y), source.Scanline(y), size_t(source.Width()));
        SetGrayPalette(target, 256);
    } else if (source.PixelFormat() == ie1g) {
        for (int y = 0; y < source.Height(); ++y)
            for (int x = 0; x < source.Width(); ++x)
                target.Scanline(y)[x] = GetBit(source.Scanline(y), x);
        SetGrayPalette(target, 2);
    } else if (source.PixelFormat() != ie24RGB) {
        TIEBitmap colors(source.Width(), source.Height(), ie24RGB);
        if (colors.IsEmpty())
            throw EIENoMemory();
        for (int y = 0; y < source.Height(); ++y)
            RowToRGB(source, y, colors.Scanline<TRGB>(y));
        ConvertTo8p(colors, target);
    } else if (!TakeExactPalette(source, target)) {
        IEReduceToPalette(source, target);
    }
}

void ConvertRows(const TIEBitmap& source, TIEBitmap& target)
{
    const auto width = size_t(source.Width());
    const bool deep = HoldsMoreThan8Bits(target.PixelFormat());
    const int threads = IEGlobalSettings().ImageProcThreads(int64_t(source.Width()) * source.Height());
    TIEThreadPool::RunStripes(source.Height(), threads, [&](int first, int end, int) {
        std::vector<TRGB> row(width);
        std::vector<TRGB48> deepRow(deep ? width : 0);
        for (int y = first; y < end; ++y) {
            if (deep) {
                RowToRGB48(source, y, deepRow.data(), row);
                RowFromRGB48(deepRow.data(), target, y);
            } else if (target.PixelFormat() == ie24RGB) {
                RowToRGB(source, y, target.Scanline<TRGB>(y));
            } else if (source.PixelFormat() == ie24RGB) {
                RowFromRGB(source.Scanline<TRGB>(y), target, y);
            } else {
                RowToRGB(source, y, row.data());
                RowFromRGB(row.data(), target, y);
            }
        }
    });
}

void CarryAlpha(const TIEBitmap& source, TIEBitmap& target)
{
    if (!source.HasAlphaChannel(true))
        return;
    std::vector<uint8_t> alpha(static_cast<size_t>(source.Width()));
    for (int y = 0; y < source.Height(); ++y) {
        source.CopyAlphaRow(y, alpha.data());
        target.SetAlphaRow(y, alpha.data());
    }
}

// The formats an image is converted to when its own isn't accepted, best first.
constexpr TIEPixelFormat Preferences[IEPixelFormatCount][7] = {
    {}, // ieNull
    { ie8g, ie16g, ie32f, ie24RGB }, // ie1g
    { ie24RGB, ieCMYK, ie48RGB, ieCIELab }, // ie8p
    { ie16g, ie32f, ie24RGB, ieCMYK, ie48RGB }, // ie8g
    { ie32f, ie8g, ie48RGB, ie24RGB, ieCMYK }, // ie16g
    { ieCMYK, ieCIELab, ie48RGB, ie8p, ie16g, ie8g }, // ie24RGB
    { ie16g, ie8g, ie24RGB, ie48RGB, ieCIELab }, // ie32f
    { ie24RGB, ie48RGB, ieCIELab, ie8g }, // ieCMYK
    { ie24RGB, ieCMYK, ieCIELab, ie16g }, // ie48RGB
    { ie24RGB, ieCMYK, ie48RGB, ie8g }, // ieCIELab
    { ie24RGB, ieCMYK, ie48RGB, ie8g }, // ie32RGB
};

TIEPixelFormat ChooseFormat(TIEPixelFormat present, TIEPixelFormats allowed)
{
    for (const TIEPixelFormat format : Preferences[present])
        if (format != ieNull && allowed.Contains(format))
            return format;
    for (int format = ie32RGB; format > ieNull; --format)
        if (allowed.Contains(TIEPixelFormat(format)))
            return TIEPixelFormat(format);
    return ieNull;
}

TIEBitmap OnePixel(TIEPixelFormat format)
{
    TIEBitmap pixel(1, 1, format);
    if (pixel.IsEmpty())
        throw EIENoMemory();
    return pixel;
}

bool IsDebuggerAttached()
{
    QFile status(QStringLiteral("/proc/self/status"));
    return status.open(QIODevice::ReadOnly) && !status.readAll().contains("\nTracerPid:\t0\n");
}

} // namespace

bool TIEBitmap::CopyAndConvertFormat(const TIEBitmap& source)
{
    if (source.fFormat == fFormat) {
        AssignEx(source);
        return true;
    }
    TIEBitmap converted;
    converted.fLocation = fLocation;
    converted.fMinFileSize = fMinFileSize;
    converted.DitherMethod = DitherMethod;
    if (source.IsEmpty() || fFormat == ieNull)
        return false;
    if (!converted.Allocate(source.fWidth, source.fHeight, fFormat))
        throw EIENoMemory(); // few callers would look for it
    if (fFormat == ie8p)
        ConvertTo8p(source, converted);
    else
        ConvertRows(source, converted);
    CarryAlpha(source, converted);
    SwitchTo(converted);
    return true;
}

bool TIEBitmap::SetPixelFormat(TIEPixelFormat format)
{
    if (format == fFormat)
        return true;
    if (format == ieNull)
        return false;
    if (IsEmpty()) {
        fFormat = format;
        return true;
    }
    TIEBitmap converted;
    converted.fFormat = format;
    converted.fLocation = fLocation;
    converted.fMinFileSize = fMinFileSize;
    converted.DitherMethod = DitherMethod;
    if (!converted.CopyAndConvertFormat(*this))
        return false;
    SwitchTo(converted);
    return true;
}

bool TIEBitmap::CheckFormat(TIEPixelFormats allowed, bool convert)
{
    if (allowed.Accepts(fFormat))
        return true;
    return convert && SetPixelFormat(ChooseFormat(fFormat, allowed));
}

bool TIEBitmap::CheckFormat_Exception(TIEPixelFormats allowed, int procedureId, bool force) const
{
    if (allowed.Accepts(fFormat))
        return true;
    const TIEShowDebugInfo when = force ? diAlways : IEGlobalSettings().RaisePixelFormatExceptions;
    if (!IsEmpty() && (when == diAlways || (when == diUnderDebugger && IsDebuggerAttached()))) {
        std::string text = when == diAlways ? "" : "Debugger: ";
        text += "Pixel format not supported for operation";
        if (procedureId > 0)
            text += " (" + std::to_string(procedureId) + ")";
        throw EIEException(text);
    }
    return false;
}

void TIEBitmap::CopyColorRow(int row, TRGB* destination) const
{
    RowToRGB(*this, row, destination);
}

TRGB TIEBitmap::GetPixels(int x, int y) const
{
    if (x < 0 || y < 0 || x >= fWidth || y >= fHeight)
        return {};
    switch (fFormat) {
    case ie24RGB:
        return Scanline<TRGB>(y)[x];
    case ie32RGB: {
        const TRGBA c = Scanline<TRGBA>(y)[x];
        return { c.b, c.g, c.r };
    }
    case ie8p:
        return fPalette[Scanline(y)[x]];
    default: {
        // One pixel of the row, as an image of its own.
        TIEBitmap pixel = OnePixel(fFormat);
        pixel.BlackValue = BlackValue;
        pixel.WhiteValue = WhiteValue;
        if (fFormat == ie1g)
            pixel.Scanline(0)[0] = GetBit(Scanline(y), x) ? 0x80 : 0;
        else
            std::memcpy(pixel.Scanline(0), Scanline(y) + size_t(x) * size_t(BitCount() / 8), size_t(BitCount() / 8));
        TRGB color;
        RowToRGB(pixel, 0, &color);
        return color;
    }
    }
}

uint8_t TIEBitmap::PaletteIndexFor(TRGB color)
{
    int nearest = 0, distance = 1 << 20;
    for (int i = 0; i < fPaletteUsed; ++i) {
        const TRGB c = fPalette[size_t(i)];
        const int d = std::abs(c.r - color.r) + std::abs(c.g - color.g) + std::abs(c.b - color.b);
        if (d < distance) {
            distance = d;
            nearest = i;
        }
    }
    if (distance == 0 || fPaletteUsed == 256)
        return uint8_t(nearest);
    fPalette[size_t(fPaletteUsed)] = color;
    return uint8_t(fPaletteUsed++);
}

void TIEBitmap::SetPixels(int x, int y, TRGB color)
{
    FillRect(x, y, x, y, TRGB2TColor(color));
}

void TIEBitmap::FillRect(int x1, int y1, int x2, int y2, TColor color)
{
    x1 = std::max(x1, 0);
    y1 = std::max(y1, 0);
    x2 = std::min(x2, fWidth - 1);
    y2 = std::min(y2, fHeight - 1);
    if (x1 > x2 || y1 > y2)
        return;
    const TRGB rgb = TColor2TRGB(IEResolveColor(color));
    if (fFormat == ie1g) {
        const bool white = IEGlobalSettings().RGBToGray(rgb) >= 128;
        for (int y = y1; y <= y2; ++y)
            for (int x = x1; x <= x2; ++x) {
                uint8_t& byte = Scanline(y)[x >> 3];
                const int bit = 0x80 >> (x & 7);
                byte = uint8_t(white ? byte | bit : byte & ~bit);
            }
        return;
    }
    TIEBitmap pixel = OnePixel(fFormat);
    if (fFormat == ie8p)
        pixel.Scanline(0)[0] = PaletteIndexFor(rgb);
    else if (HoldsMoreThan8Bits(fFormat)) {
        const TRGB48 deep { uint16_t(rgb.r * 257), uint16_t(rgb.g * 257), uint16_t(rgb.b * 257) };
        RowFromRGB48(&deep, pixel, 0);
    } else {
        RowFromRGB(&rgb, pixel, 0);
    }
    const auto step = size_t(BitCount() / 8);
    for (int y = y1; y <= y2; ++y) {
        uint8_t* out = Scanline(y) + size_t(x1) * step;
        if (y > y1 && fFormat != ie32RGB) {
            std::memcpy(out, Scanline(y1) + size_t(x1) * step, size_t(x2 - x1 + 1) * step);
            continue;
        }
        for (int x = x1; x <= x2; ++x, out += step) {
            const uint8_t alpha = fFormat == ie32RGB ? out[3] : 0;
            std::memcpy(out, pixel.Scanline(0), step);
            if (fFormat == ie32RGB)
                out[3] = alpha;
        }
    }
}

void TIEBitmap::Fill(TColor color, int alpha)
{
    fPaletteUsed = std::min(fPaletteUsed, 255); // no pixel keeps its colour, so that there is room for this one
    FillRect(0, 0, fWidth - 1, fHeight - 1, color);
    if (alpha != NoAlpha)
        AlphaFillRect(0, 0, fWidth - 1, fHeight - 1, alpha);
}
