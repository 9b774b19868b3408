#include "imaging/processing/geometry/Flip.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/processing/geometry/TurnedPlace.h"
#include "imaging/processing/pixels/BitRows.h"

#include <algorithm>
#include <array>
#include <vector>

namespace {

template <size_t Size> void ReverseRow(uint8_t* row, int width)
{
    auto* pixels = reinterpret_cast<std::array<uint8_t, Size>*>(row);
    std::reverse(pixels, pixels + width);
}

uint8_t ReversedBits(uint8_t byte)
{
    byte = uint8_t((byte & 0xF0) >> 4 | (byte & 0x0F) << 4);
    byte = uint8_t((byte & 0xCC) >> 2 | (byte & 0x33) << 2);
    return uint8_t((byte & 0xAA) >> 1 | (byte & 0x55) << 1);
}

void ReverseBitRow(uint8_t* row, int width)
{
    const int bytes = (width + 7) / 8;
    std::vector<uint8_t> reversed(row, row + bytes);
    std::reverse(reversed.begin(), reversed.end());
    std::transform(reversed.begin(), reversed.end(), reversed.begin(), ReversedBits);
    IECopyBitsEx(row, reversed.data(), 0, bytes * 8 - width, width, bytes); // the padding now comes first
}

using RowReverser = void (*)(uint8_t* row, int width);

RowReverser ReverserOf(TIEPixelFormat format)
{
    switch (IEBitsPerPixel(format)) {
    case 1:
        return ReverseBitRow;
    case 8:
        return ReverseRow<1>;
    case 16:
        return ReverseRow<2>;
    case 24:
        return ReverseRow<3>;
    case 32:
        return ReverseRow<4>;
    default:
        return ReverseRow<6>;
    }
}

} // namespace

void IEFlipBitmap(TIEBitmap& bitmap, TFlipDir direction)
{
    if (direction == fdNone || bitmap.IsEmpty())
        return;
    const int width = bitmap.Width();
    const int height = bitmap.Height();
    bitmap.Change.Moved(IEMirroredPlaces(direction, { width, height }), { width, height }, { width, height });
    const int threads = IEGlobalSettings().ImageProcThreads(int64_t(width) * height);
    if (direction == fdHorizontal) {
        const RowReverser reverse = ReverserOf(bitmap.PixelFormat());
        TIEThreadPool::RunParts(height, bitmap.RowLen(), threads, [&](int first, int end, int) {
            for (int y = first; y < end; ++y)
                reverse(bitmap.Scanline(y), width);
        });
    } else {
        const size_t rowLen = bitmap.RowLen();
        TIEThreadPool::RunParts(height / 2, 2 * rowLen, threads, [&](int first, int end, int) {
            for (int y = first; y < end; ++y)
                std::swap_ranges(bitmap.Scanline(y), bitmap.Scanline(y) + rowLen, bitmap.Scanline(height - 1 - y));
        });
    }
    if (TIEBitmap* alpha = bitmap.AlphaChannelOpt())
        IEFlipBitmap(*alpha, direction);
}
