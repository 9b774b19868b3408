// What benchmarks of codecs share: a picture to decode, and a stopwatch.
#pragma once

#include "imaging/bitmap/Bitmap.h"

#include <chrono>

// Smooth shapes with noise of so many bits: with 4 a JPEG file is about as large as a camera's.
inline TIEBitmap MakePhoto(int width, int height, int noiseBits)
{
    TIEBitmap bitmap(width, height);
    uint32_t noise = 1;
    for (int y = 0; y < height; ++y) {
        TRGB* row = bitmap.Scanline<TRGB>(y);
        for (int x = 0; x < width; ++x) {
            noise = noise * 1664525 + 1013904223;
            const int grain = int(noise >> (32 - noiseBits));
            const int shape = (x / 5 * (y / 7)) / 2048 % 128;
            row[x] = { uint8_t(shape + grain), uint8_t(x / 40 + grain), uint8_t(y / 30 + shape / 2 + grain) };
        }
    }
    return bitmap;
}

template <typename Work> double Seconds(const Work& work)
{
    const auto begin = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
}
