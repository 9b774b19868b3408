// Codecs on files in memory.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Progress.h"
#include "imaging/io/params/IOParams.h"

#include <QBuffer>

#include <functional>

using TCodecReader = std::function<void(QIODevice&, TIEBitmap&, TIOParams&, TProgressRec&, bool)>;
using TCodecWriter = std::function<void(QIODevice&, const TIEBitmap&, TIOParams&, TProgressRec&)>;

// False when the codec gave up.
inline bool ReadWith(
    const TCodecReader& read, QByteArray file, TIEBitmap& bitmap, TIOParams& params, bool paramsOnly = false)
{
    QBuffer stream(&file);
    stream.open(QIODevice::ReadOnly);
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    read(stream, bitmap, params, progress, paramsOnly);
    return !aborting;
}

// Empty when the codec gave up.
inline QByteArray WriteWith(const TCodecWriter& write, const TIEBitmap& bitmap, TIOParams& params)
{
    QBuffer stream;
    stream.open(QIODevice::ReadWrite);
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    write(stream, bitmap, params, progress);
    return aborting ? QByteArray() : stream.data();
}

// Every pixel in another colour, as far as there are any.
inline TIEBitmap Rainbow(int width, int height)
{
    TIEBitmap bitmap(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            bitmap.Scanline<TRGB>(y)[x] = { uint8_t(x * 7), uint8_t(y * 11), uint8_t(x + y * 3) };
    return bitmap;
}

// The count of pixels that differ in colour or alpha; all of them when the sizes do.
inline int CountDifferent(const TIEBitmap& first, const TIEBitmap& second)
{
    if (first.Width() != second.Width() || first.Height() != second.Height())
        return std::max(1, first.Width() * first.Height());
    int count = 0;
    std::vector<uint8_t> a(size_t(first.Width())), b(size_t(first.Width()));
    for (int y = 0; y < first.Height(); ++y) {
        first.CopyAlphaRow(y, a.data());
        second.CopyAlphaRow(y, b.data());
        for (int x = 0; x < first.Width(); ++x)
            count += a[size_t(x)] != b[size_t(x)] || !(first.GetPixels(x, y) == second.GetPixels(x, y));
    }
    return count;
}
