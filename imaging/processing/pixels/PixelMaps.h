// Operations in which each pixel becomes a function of itself. All clip the area to the bitmap, share its rows among
// threads, report progress, and leave the fourth byte of ie32RGB alone.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/processing/pixels/Area.h"

#include <array>

constexpr TIEPixelFormats IEColorFormats = { ie24RGB, ie32RGB };

// ---- Through tables: the fastest way where the channels don't depend on each other

using TIELevelTable = std::array<uint8_t, 256>;

// `level(i)` answers an int, which is limited to 0..255.
template <typename Level> TIELevelTable IEMakeLevelTable(const Level& level)
{
    TIELevelTable table;
    for (int i = 0; i < 256; ++i)
        table[size_t(i)] = IELimit255(level(i));
    return table;
}

// For ie24RGB and ie32RGB.
void IEMapLevels(TIEBitmap& bitmap, const TIEArea& area, const TIELevelTable& red, const TIELevelTable& green,
    const TIELevelTable& blue, const TIEProgressEvent& onProgress);
// Also for ie8g and the indexes of ie8p, which have no channels to choose from.
void IEMapLevels(TIEBitmap& bitmap, const TIEArea& area, const TIELevelTable& table, const TIEProgressEvent& onProgress,
    TIEChannels channels = 0);

// ---- Through formulas

// Runs `loop`, and all that is inlined into it, compiled for wide vectors where the processor has them. Let it capture
// numbers by value: what it reaches through a reference may be changed by any byte written, and stops the vectors.
#ifdef __x86_64__
template <typename Loop> [[gnu::target("avx2"), gnu::flatten]] void IERunWithAvx2(Loop loop)
{
    loop();
}
#endif
template <typename Loop> void IERunVectorised(const Loop& loop)
{
#if defined(__x86_64__) && !defined(SUITE_SANITIZE)
    if (__builtin_cpu_supports("avx2"))
        return IERunWithAvx2(loop);
#endif
    loop();
}

// `work(pixels, count, row)` gets the area's part of each row, as TRGB* or TRGBA* (const where the bitmap is).
template <typename Bitmap, typename Work>
void IEForColorRows(Bitmap& bitmap, const TIEArea& area, const TIEProgressEvent& onProgress, const Work& work)
{
    if (!bitmap.CheckFormat_Exception(IEColorFormats))
        return;
    const TIEArea part = area.ClippedTo(bitmap);
    IEForRows(part, onProgress, [&](int row) {
        if (bitmap.PixelFormat() == ie24RGB)
            work(bitmap.template Scanline<TRGB>(row) + part.x1, part.Width(), row);
        else
            work(bitmap.template Scanline<TRGBA>(row) + part.x1, part.Width(), row);
    });
}

// `map(TRGB)` answers the new TRGB. It is copied for each row, so that the loop over a formula without branches and
// tables is vectorised: capture numbers by value, tables by reference.
template <typename Map>
void IEMapColors(TIEBitmap& bitmap, const TIEArea& area, const TIEProgressEvent& onProgress, const Map& map)
{
    IEForColorRows(bitmap, area, onProgress, [&](auto* pixels, int count, int) {
        IERunVectorised([pixels, count, map] {
            for (int x = 0; x < count; ++x) {
                const TRGB color = map(TRGB { pixels[x].b, pixels[x].g, pixels[x].r });
                pixels[x].b = color.b;
                pixels[x].g = color.g;
                pixels[x].r = color.r;
            }
        });
    });
}

// The gray level by the global coefficients, as they were when this was made.
class TIEGrayWeights
{
public:
    TIEGrayWeights();
    template <typename Pixel> uint8_t operator()(Pixel color) const
    {
        return uint8_t(uint16_t(color.r * fRed + color.g * fGreen + color.b * fBlue) / uint16_t(100));
    }

private:
    uint16_t fRed, fGreen, fBlue;
};

// Memory for a worker's result or copy: raises "Not enough memory for the image" instead of staying empty.
[[nodiscard]] TIEBitmap IEWorkBitmap(int width, int height, TIEPixelFormat format);
[[nodiscard]] TIEBitmap IECopyOfArea(const TIEBitmap& bitmap, const TIEArea& area, bool withAlpha = false);
[[noreturn]] void IERaiseNoMemory();
[[nodiscard]] TIEBitmap IEWorkBitmapLike(const TIEBitmap& model, int width, int height); // format, palette and levels
void IECheckMemory(bool succeeded); // for the calls of a bitmap that answer false without memory
