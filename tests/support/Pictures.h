// Small pictures for tests of processing, and their comparison.
#pragma once

#include "imaging/bitmap/Bitmap.h"

#include <gtest/gtest.h>

#include <cstring>
#include <vector>

// Slopes with noise, the same for the same arguments.
inline TIEBitmap NoisyPicture(int width, int height, TIEPixelFormat format = ie24RGB, bool withAlpha = false)
{
    TIEBitmap bitmap(width, height);
    uint32_t noise = 7;
    const auto grain = [&] { return int((noise = noise * 1664525 + 1013904223) >> 25); };
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            bitmap.Scanline<TRGB>(y)[x] = { uint8_t(x * 128 / width + grain()), uint8_t(y * 128 / height + grain()),
                uint8_t(2 * grain()) };
    bitmap.SetPixelFormat(format);
    std::vector<uint8_t> alpha(size_t(width), 0);
    for (int y = 0; withAlpha && y < height; ++y) {
        for (uint8_t& value : alpha)
            value = IELimit255(4 * grain() - 100);
        bitmap.SetAlphaRow(y, alpha.data());
    }
    return bitmap;
}

inline int AlphaAt(const TIEBitmap& bitmap, int x, int y)
{
    std::vector<uint8_t> alpha(size_t(bitmap.Width()));
    bitmap.CopyAlphaRow(y, alpha.data());
    return alpha[size_t(x)];
}

// In the bytes that are stored, the colour they mean, and alpha.
inline bool SamePixel(const TIEBitmap& a, const TIEBitmap& b, int x, int y)
{
    const int size = a.BitCount() / 8;
    return std::memcmp(a.Scanline(y) + x * size, b.Scanline(y) + x * size, size_t(size)) == 0
        && (size > 1 || a.GetPixels(x, y) == b.GetPixels(x, y)) && AlphaAt(a, x, y) == AlphaAt(b, x, y);
}

inline testing::AssertionResult SamePicture(const TIEBitmap& a, const TIEBitmap& b)
{
    if (a.Width() != b.Width() || a.Height() != b.Height() || a.PixelFormat() != b.PixelFormat())
        return testing::AssertionFailure()
            << a.Width() << " x " << a.Height() << " " << IEPixelFormatName(a.PixelFormat()) << " against " << b.Width()
            << " x " << b.Height() << " " << IEPixelFormatName(b.PixelFormat());
    for (int y = 0; y < a.Height(); ++y)
        for (int x = 0; x < a.Width(); ++x)
            if (!SamePixel(a, b, x, y))
                return testing::AssertionFailure() << "pixel " << x << ", " << y << " differs";
    return testing::AssertionSuccess();
}

// `color(x, y)` answers each pixel.
template <typename Color> TIEBitmap PictureOf(int width, int height, const Color& color)
{
    TIEBitmap bitmap(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            bitmap.Scanline<TRGB>(y)[x] = color(x, y);
    return bitmap;
}

// `level(x, y, channel)` answers each byte as an int, which is limited to 0..255.
template <typename Level> TIEBitmap PictureOfLevels(int width, int height, const Level& level)
{
    return PictureOf(width, height, [&](int x, int y) {
        return TRGB { IELimit255(level(x, y, 0)), IELimit255(level(x, y, 1)), IELimit255(level(x, y, 2)) };
    });
}

inline int LevelAt(const TIEBitmap& bitmap, int x, int y, int channel)
{
    return bitmap.Scanline(y)[x * bitmap.BitCount() / 8 + channel];
}

inline int LargestDifference(const TIEBitmap& a, const TIEBitmap& b)
{
    int largest = 0;
    for (int y = 0; y < a.Height(); ++y)
        for (int i = 0; i < a.Width() * 3; ++i)
            largest = std::max(largest, std::abs(LevelAt(a, i / 3, y, i % 3) - LevelAt(b, i / 3, y, i % 3)));
    return largest;
}
