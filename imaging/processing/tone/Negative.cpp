#include "imaging/processing/tone/Negative.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/ConvertRowColors.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/bitmap/Vectorise.h"

#include <vector>

namespace {

IE_VECTORISED
void InvertBytes(uint8_t* bytes, size_t count)
{
    for (size_t i = 0; i < count; ++i)
        bytes[i] = uint8_t(~bytes[i]);
}

void InvertBits(uint8_t* row, int x1, int x2)
{
    const int first = x1 / 8, last = (x2 - 1) / 8;
    for (int i = first; i <= last; ++i) {
        uint8_t mask = 0xFF;
        if (i == first)
            mask &= uint8_t(0xFF >> (x1 & 7));
        if (i == last)
            mask &= uint8_t(0xFF << (7 - ((x2 - 1) & 7)));
        row[i] ^= mask;
    }
}

// All ones in the channels to invert, so that one exclusive or does it.
template <typename Pixel> Pixel ChannelMask(TIEChannels channels)
{
    Pixel mask {};
    using Level = decltype(mask.r);
    if (channels & iecRed)
        mask.r = Level(~0);
    if (channels & iecGreen)
        mask.g = Level(~0);
    if (channels & iecBlue)
        mask.b = Level(~0);
    return mask;
}

template <typename Pixel> void InvertColors(Pixel* pixels, int count, TIEChannels channels)
{
    const Pixel mask = ChannelMask<Pixel>(channels);
    for (int i = 0; i < count; ++i) {
        pixels[i].r ^= mask.r;
        pixels[i].g ^= mask.g;
        pixels[i].b ^= mask.b;
    }
}

void InvertByWayOfRGB(void* pixels, TIECMSColorSpace space, int count, TIEChannels channels, std::vector<TRGB>& colors)
{
    colors.resize(size_t(count));
    IEConvertRowColors(pixels, space, colors.data(), iecmsBGR, count);
    InvertColors(colors.data(), count, channels);
    IEConvertRowColors(colors.data(), iecmsBGR, pixels, space, count);
}

void InvertRow(TIEBitmap& bitmap, int y, int x1, int x2, TIEChannels channels, std::vector<TRGB>& colors)
{
    const int width = x2 - x1;
    switch (bitmap.PixelFormat()) {
    case ie1g:
        InvertBits(bitmap.Scanline(y), x1, x2);
        break;
    case ie8g:
    case ie16g: {
        const auto step = size_t(bitmap.BitCount() / 8);
        InvertBytes(bitmap.Scanline(y) + size_t(x1) * step, size_t(width) * step);
        break;
    }
    case ie24RGB:
        if (channels == (iecRed | iecGreen | iecBlue))
            InvertBytes(bitmap.Scanline(y) + size_t(x1) * 3, size_t(width) * 3);
        else
            InvertColors(bitmap.Scanline<TRGB>(y) + x1, width, channels);
        break;
    case ie32RGB:
        InvertColors(bitmap.Scanline<TRGBA>(y) + x1, width, channels);
        break;
    case ie48RGB:
        InvertColors(bitmap.Scanline<TRGB48>(y) + x1, width, channels);
        break;
    case ie32f: {
        auto* levels = bitmap.Scanline<float>(y);
        for (int x = x1; x < x2; ++x)
            levels[x] = 1.0f - levels[x];
        break;
    }
    case ieCMYK:
        InvertByWayOfRGB(bitmap.Scanline<TCMYK>(y) + x1, iecmsCMYK, width, channels, colors);
        break;
    case ieCIELab:
        InvertByWayOfRGB(bitmap.Scanline<TCIELab>(y) + x1, iecmsCIELab, width, channels, colors);
        break;
    default:
        break;
    }
}

} // namespace

void IENegative(
    TIEBitmap& bitmap, int x1, int y1, int x2, int y2, TIEChannels channels, const TIEProgressEvent& onProgress)
{
    constexpr TIEChannels All = iecRed | iecGreen | iecBlue;
    x1 = std::max(x1, 0);
    y1 = std::max(y1, 0);
    x2 = std::min(x2, bitmap.Width());
    y2 = std::min(y2, bitmap.Height());
    if (x1 >= x2 || y1 >= y2)
        return;
    if (bitmap.PixelFormat() == ie8p) {
        InvertColors(bitmap.Palette().data(), 256, All);
        return;
    }
    const int threads = IEGlobalSettings().ImageProcThreads(int64_t(x2 - x1) * (y2 - y1));
    TIEThreadPool::RunStripes(y2 - y1, threads, [&](int first, int end, int stripe) {
        TProgressRec progress;
        if (stripe == 0)
            progress.OnProgress = onProgress;
        progress.Start(end - first);
        std::vector<TRGB> colors;
        for (int y = first; y < end; ++y) {
            InvertRow(bitmap, y1 + y, x1, x2, channels ? channels : All, colors);
            progress.Step(y - first + 1);
        }
    });
}
