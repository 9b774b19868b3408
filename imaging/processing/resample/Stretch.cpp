#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/processing/pixels/BitRows.h"
#include "imaging/processing/resample/Resample.h"

#include <array>
#include <cstring>
#include <vector>

namespace {

// The source pixel of every destination pixel.
std::vector<int> NearestPixels(int sourceSize, int targetSize)
{
    const double ratio = double(sourceSize) / targetSize;
    std::vector<int> pixels(static_cast<size_t>(targetSize));
    for (int i = 0; i < targetSize; ++i)
        pixels[size_t(i)] = std::min(int(i * ratio), sourceSize - 1);
    return pixels;
}

template <size_t Size> void StretchRow(const uint8_t* source, uint8_t* dest, const std::vector<int>& columns)
{
    using Pixel = std::array<uint8_t, Size>;
    auto* from = reinterpret_cast<const Pixel*>(source);
    auto* to = reinterpret_cast<Pixel*>(dest);
    for (const int column : columns)
        *to++ = from[column];
}

void StretchBitRow(const uint8_t* source, uint8_t* dest, const std::vector<int>& columns)
{
    for (size_t x = 0; x < columns.size(); ++x)
        IESetBit(dest, x, IEGetBit(source, size_t(columns[x])));
}

using RowStretcher = void (*)(const uint8_t* source, uint8_t* dest, const std::vector<int>& columns);

RowStretcher StretcherOf(TIEPixelFormat format)
{
    switch (IEBitsPerPixel(format)) {
    case 1:
        return StretchBitRow;
    case 8:
        return StretchRow<1>;
    case 16:
        return StretchRow<2>;
    case 24:
        return StretchRow<3>;
    case 32:
        return StretchRow<4>;
    default:
        return StretchRow<6>;
    }
}

} // namespace

void IEBmpStretchTo(const TIEBitmap& source, TIEBitmap& target, const TIEProgressEvent& onProgress)
{
    if (source.IsEmpty() || target.IsEmpty())
        return;
    target.CheckFormat_Exception(source.PixelFormat(), 6060012, true);
    const std::vector<int> columns = NearestPixels(source.Width(), target.Width());
    const std::vector<int> rows = NearestPixels(source.Height(), target.Height());
    const RowStretcher stretch = StretcherOf(source.PixelFormat());
    const int threads = IEGlobalSettings().ImageProcThreads(int64_t(target.Width()) * target.Height());
    TIEThreadPool::RunStripes(target.Height(), threads, [&](int first, int end, int stripe) {
        TProgressRec progress;
        if (stripe == 0)
            progress.OnProgress = onProgress;
        progress.Start(end - first);
        for (int y = first; y < end; ++y) {
            TIEThreadPool::EndIfStopped();
            if (y > first && rows[size_t(y)] == rows[size_t(y) - 1])
                std::memcpy(target.Scanline(y), target.Scanline(y - 1), target.RowLen());
            else
                stretch(source.Scanline(rows[size_t(y)]), target.Scanline(y), columns);
            progress.Step(y - first + 1);
        }
    });
    if (source.PixelFormat() == ie8p)
        source.CopyPaletteTo(target);
}
