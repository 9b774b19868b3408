#include "imaging/io/icc/PictureColors.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/io/icc/ColorEngine.h"
#include "imaging/io/icc/IccProfile.h"

#include <limits>

namespace {

bool IsGray(const TIEICC& profile)
{
    return profile.InputColorSpace() == "GRAY";
}

bool IsUsable(const TIEICC& profile)
{
    return (IsGray(profile) || profile.InputColorSpace() == "RGB ") && profile.IsValid();
}

// For each level that a sample can have, the one that it becomes: as a gray level, or in three equal channels.
template <typename Sample> std::vector<Sample> ConvertedLevels(const TIEICC& from, const TIEICC& to)
{
    constexpr int Highest = std::numeric_limits<Sample>::max(), Unit = 65535 / Highest;
    const TIEColorTransform transform =
        from.TransformTo(to, IsGray(from) ? iecmsGray16 : iecmsRGB48, IsGray(to) ? iecmsGray16 : iecmsRGB48);
    const size_t channelsFrom = IsGray(from) ? 1 : 3, channelsTo = IsGray(to) ? 1 : 3;
    std::vector<uint16_t> before, after((size_t(Highest) + 1) * channelsTo);
    for (int level = 0; level <= Highest; ++level)
        before.insert(before.end(), channelsFrom, uint16_t(level * Unit));
    if (!transform.IsReady())
        return {};
    transform.Convert(before.data(), after.data(), Highest + 1);
    std::vector<Sample> levels;
    for (size_t i = channelsTo / 2; i < after.size(); i += channelsTo) // of three, the green one
        levels.push_back(Sample((after[i] + Unit / 2) / Unit));
    return levels;
}

using TRowChange = std::function<void(int y)>;

void ForRows(const TIEBitmap& bitmap, const TRowChange& change)
{
    const int threads = IEGlobalSettings().ImageProcThreads(int64_t(bitmap.Width()) * bitmap.Height());
    TIEThreadPool::RunStripes(bitmap.Height(), threads, [&](int first, int end, int) {
        for (int y = first; y < end; ++y)
            change(y);
    });
}

template <typename Sample> bool MapLevels(TIEBitmap& bitmap, const TIEICC& from, const TIEICC& to)
{
    const std::vector<Sample> levels = ConvertedLevels<Sample>(from, to);
    if (levels.empty())
        return false;
    const size_t step = size_t(bitmap.BitCount()) / 8 / sizeof(Sample), colors = std::min(step, size_t(3));
    ForRows(bitmap, [&](int y) {
        Sample* sample = bitmap.Scanline<Sample>(y);
        for (int x = 0; x < bitmap.Width(); ++x, sample += step)
            for (size_t i = 0; i < colors; ++i)
                sample[i] = levels[sample[i]];
    });
    return true;
}

void ConvertRow(TRGBA* pixels, int width, const TIEColorTransform& transform)
{
    std::vector<TRGB> colors(static_cast<size_t>(width));
    for (size_t x = 0; x < colors.size(); x++)
        colors[x] = { pixels[x].b, pixels[x].g, pixels[x].r };
    transform.Convert(colors.data(), colors.data(), width);
    for (size_t x = 0; x < colors.size(); x++)
        pixels[x] = { colors[x].b, colors[x].g, colors[x].r, pixels[x].a };
}

bool MapColors(TIEBitmap& bitmap, const TIEICC& from, const TIEICC& to)
{
    const TIECMSColorSpace rows = bitmap.PixelFormat() == ie48RGB ? iecmsRGB48 : iecmsBGR;
    const TIEColorTransform transform = from.TransformTo(to, rows, rows);
    if (!transform.IsReady())
        return false;
    const int width = bitmap.Width();
    ForRows(bitmap, [&](int y) {
        if (bitmap.PixelFormat() == ie32RGB)
            ConvertRow(bitmap.Scanline<TRGBA>(y), width, transform);
        else
            transform.Convert(bitmap.Scanline(y), bitmap.Scanline(y), width);
    });
    return true;
}

// By way of a picture of its entries.
bool MapPalette(TIEBitmap& bitmap, const TIEICC& from, const TIEICC& to)
{
    const int used = bitmap.PaletteUsed();
    std::vector<TRGB> colors(bitmap.Palette().begin(), bitmap.Palette().end());
    TIEBitmap entries(int(colors.size()), 1, ie24RGB);
    std::ranges::copy(colors, entries.Scanline<TRGB>(0));
    if (!IEConvertColors(entries, from, to))
        return false;
    std::copy_n(entries.Scanline<TRGB>(0), colors.size(), colors.begin());
    bitmap.SetPalette(colors);
    bitmap.SetPaletteUsed(used);
    return true;
}

const TIEICC& ProfileOf(const TIEBitmap& picture)
{
    static const TIEICC sRGB = [] {
        TIEICC profile;
        profile.Assign_sRGBProfile();
        return profile;
    }();
    return picture.ColorProfile ? *picture.ColorProfile : sRGB;
}

} // namespace

bool IEDescribesColors(const TIEICC& profile, TIEPixelFormat format)
{
    const QByteArray& colors = profile.InputColorSpace();
    if (format == ieCMYK || format == ieCIELab)
        return colors == (format == ieCMYK ? "CMYK" : "Lab ");
    return colors == "GRAY" || colors == "RGB ";
}

bool IEConvertColors(TIEBitmap& bitmap, const TIEICC& from, const TIEICC& to)
{
    if (!IsUsable(from) || !IsUsable(to))
        return false;
    const bool byLevels = IsGray(from) || IsGray(to);
    switch (bitmap.PixelFormat()) {
    case ie1g: // black and white are the same everywhere
        return true;
    case ie8g:
        return MapLevels<uint8_t>(bitmap, from, to);
    case ie16g:
        return MapLevels<uint16_t>(bitmap, from, to);
    case ie8p:
        return MapPalette(bitmap, from, to);
    case ie24RGB:
    case ie32RGB:
        return byLevels ? MapLevels<uint8_t>(bitmap, from, to) : MapColors(bitmap, from, to);
    case ie48RGB:
        return byLevels ? MapLevels<uint16_t>(bitmap, from, to) : MapColors(bitmap, from, to);
    default:
        return false;
    }
}

void IEMatchColors(TIEBitmap& picture, const TIEBitmap& of)
{
    if (IEColorsDiffer(picture, of))
        IEConvertColors(picture, ProfileOf(picture), ProfileOf(of));
    picture.ColorProfile = of.ColorProfile;
}

bool IEColorsDiffer(const TIEBitmap& picture, const TIEBitmap& other)
{
    return picture.ColorProfile != other.ColorProfile && IEColorsDiffer(ProfileOf(picture), ProfileOf(other));
}

bool IEColorsDiffer(const TIEICC& from, const TIEICC& to)
{
    constexpr int Levels = 6, Unit = 51, Tolerance = 2;
    if (from.Raw() == to.Raw())
        return false;
    TIEBitmap colors(Levels * Levels, Levels, ie24RGB);
    for (int y = 0; y < Levels; ++y)
        for (int x = 0; x < Levels * Levels; ++x)
            colors.Scanline<TRGB>(y)[x] = { uint8_t(y * Unit), uint8_t(x / Levels * Unit), uint8_t(x % Levels * Unit) };
    TIEBitmap converted = colors;
    if (!IEConvertColors(converted, from, to))
        return false;
    for (int y = 0; y < Levels; ++y) {
        const uint8_t *before = colors.Scanline(y), *after = converted.Scanline(y);
        for (int i = 0; i < 3 * colors.Width(); ++i)
            if (std::abs(before[i] - after[i]) > Tolerance)
                return true;
    }
    return false;
}

// All common ones that are wider reach beyond its green, which then doesn't come back as it was.
bool IEHasWideColors(const TIEICC& profile)
{
    constexpr int Tolerance = 16; // those of many ordinary screens aren't exactly sRGB
    TIEBitmap bitmap(1, 1, ie24RGB);
    const TIEICC& sRGB = ProfileOf(bitmap);
    TRGB& green = *bitmap.Scanline<TRGB>(0);
    green = { 0, 255, 0 };
    return IEConvertColors(bitmap, profile, sRGB) && IEConvertColors(bitmap, sRGB, profile)
        && std::max(green.r, green.b) > Tolerance;
}
