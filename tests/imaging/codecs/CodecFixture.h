// For tests of codecs: a picture that every coder can take, and reading and writing in memory.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Progress.h"
#include "imaging/io/params/IOParams.h"
#include "tests/support/Codecs.h"

#include <QBuffer>

#include <gtest/gtest.h>

// Smooth in both directions, different in every corner. With alpha it fades out to the right.
inline TIEBitmap SmoothPicture(int width, int height, TIEPixelFormat format = ie24RGB, bool alpha = false)
{
    TIEBitmap bitmap(width, height, ie24RGB);
    const bool gray = IEIsGrayFormat(format);
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            const auto level = uint8_t(x * 255 / width), other = uint8_t(y * 255 / height);
            bitmap.SetPixels(x, y, gray ? TRGB { level, level, level } : TRGB { level, other, 80 });
        }
    bitmap.SetPixelFormat(format);
    if (alpha) {
        std::vector<uint8_t> row(static_cast<size_t>(width));
        for (int x = 0; x < width; x++)
            row[size_t(x)] = uint8_t(255 - x * 255 / width);
        bitmap.AlphaChannel();
        for (int y = 0; y < height; y++)
            bitmap.SetAlphaRow(y, row.data());
    }
    return bitmap;
}

inline QByteArray WriteToMemory(const TCodecWriter& write, const TIEBitmap& bitmap, TIOParams& params)
{
    const QByteArray file = WriteWith(write, bitmap, params);
    EXPECT_FALSE(file.isEmpty());
    return file;
}

// Of any channel of any pixel, alpha too; 256 for pictures of different sizes.
inline int GreatestDifference(const TIEBitmap& a, const TIEBitmap& b)
{
    if (a.Width() != b.Width() || a.Height() != b.Height())
        return 256;
    int greatest = 0;
    std::vector<uint8_t> alphaA(static_cast<size_t>(a.Width())), alphaB(alphaA.size());
    for (int y = 0; y < a.Height(); y++) {
        a.CopyAlphaRow(y, alphaA.data());
        b.CopyAlphaRow(y, alphaB.data());
        for (int x = 0; x < a.Width(); x++) {
            const TRGB first = a.GetPixels(x, y), second = b.GetPixels(x, y);
            greatest = std::max({ greatest, std::abs(first.r - second.r), std::abs(first.g - second.g),
                std::abs(first.b - second.b), std::abs(alphaA[size_t(x)] - alphaB[size_t(x)]) });
        }
    }
    return greatest;
}
