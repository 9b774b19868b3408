#include "imaging/processing/geometry/Rotate.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/processing/geometry/Flip.h"
#include "imaging/processing/geometry/Orientation.h"
#include "imaging/processing/pixels/BitRows.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <array>
#include <cstring>

namespace {

// Where the pixels of a turned row come from: source column `column`, upwards or downwards.
struct SourceColumn
{
    int column, firstRow, step;

    SourceColumn(const TIEBitmap& source, int targetRow, bool counterClockwise)
        : column(counterClockwise ? source.Width() - 1 - targetRow : targetRow)
        , firstRow(counterClockwise ? 0 : source.Height() - 1)
        , step(counterClockwise ? 1 : -1)
    { }
};

// In tiles that are long in the direction of the source rows, so that these stay in the cache while columns are read.
template <size_t Size>
void TurnRows(const TIEBitmap& source, TIEBitmap& target, bool counterClockwise, int firstRow, int endRow)
{
    using Pixel = std::array<uint8_t, Size>;
    constexpr int TileHeight = 512, TileWidth = 16;
    const auto step = std::ptrdiff_t(source.RowLen()) * (counterClockwise ? 1 : -1);
    for (int top = firstRow; top < endRow; top += TileHeight)
        for (int left = 0; left < target.Width(); left += TileWidth) {
            const int bottom = std::min(top + TileHeight, endRow), right = std::min(left + TileWidth, target.Width());
            for (int y = top; y < bottom; ++y) {
                const SourceColumn from(source, y, counterClockwise);
                const uint8_t* pixel = source.Scanline(from.firstRow + left * from.step) + size_t(from.column) * Size;
                Pixel* out = target.Scanline<Pixel>(y) + left;
                int x = left;
                if constexpr (Size == 3) {
                    // Four bytes move faster than three; the next pixel puts the fourth right.
                    if (from.column + 1 < source.Width())
                        for (; x < right - 1; ++x, pixel += step)
                            std::memcpy(out++, pixel, 4);
                }
                for (; x < right; ++x, pixel += step)
                    *out++ = *reinterpret_cast<const Pixel*>(pixel);
            }
        }
}

void TurnBitRows(const TIEBitmap& source, TIEBitmap& target, bool counterClockwise, int firstRow, int endRow)
{
    for (int y = firstRow; y < endRow; ++y) {
        const SourceColumn from(source, y, counterClockwise);
        uint8_t* out = target.Scanline(y);
        for (int x = 0; x < target.Width(); ++x)
            if (IEGetBit(source.Scanline(from.firstRow + x * from.step), size_t(from.column)))
                out[x >> 3] |= uint8_t(0x80 >> (x & 7));
    }
}

using RowTurner = void (*)(const TIEBitmap& source, TIEBitmap& target, bool counterClockwise, int firstRow, int endRow);

RowTurner TurnerOf(TIEPixelFormat format)
{
    switch (IEBitsPerPixel(format)) {
    case 1:
        return TurnBitRows;
    case 8:
        return TurnRows<1>;
    case 16:
        return TurnRows<2>;
    case 24:
        return TurnRows<3>;
    case 32:
        return TurnRows<4>;
    default:
        return TurnRows<6>;
    }
}

void TurnQuarter(TIEBitmap& bitmap, bool counterClockwise)
{
    const QSize before(bitmap.Width(), bitmap.Height());
    TIEBitmap turned;
    if (!turned.Allocate(bitmap.Height(), bitmap.Width(), bitmap.PixelFormat()))
        IERaiseNoMemory();
    const RowTurner turn = TurnerOf(bitmap.PixelFormat());
    const int threads = IEGlobalSettings().ImageProcThreads(int64_t(bitmap.Width()) * bitmap.Height());
    TIEThreadPool::RunParts(turned.Height(), turned.RowLen(), threads,
        [&](int first, int end, int) { turn(bitmap, turned, counterClockwise, first, end); });
    bitmap.CopyPaletteTo(turned);
    turned.BlackValue = bitmap.BlackValue;
    turned.WhiteValue = bitmap.WhiteValue;
    turned.SetFull(bitmap.Full());
    if (TIEBitmap* alpha = bitmap.AlphaChannelOpt()) {
        TurnQuarter(*alpha, counterClockwise);
        turned.AlphaChannel().SwitchTo(*alpha);
    }
    bitmap.SwitchTo(turned);
    bitmap.Change.Moved(IETurnedPlaces(counterClockwise ? 1 : 3, before), before, before.transposed());
}

} // namespace

void IETurnBitmap(TIEBitmap& bitmap, int quarters)
{
    if (bitmap.IsEmpty())
        return;
    switch (quarters & 3) {
    case 1:
        TurnQuarter(bitmap, true);
        break;
    case 2:
        IEFlipBitmap(bitmap, fdHorizontal);
        IEFlipBitmap(bitmap, fdVertical);
        break;
    case 3:
        TurnQuarter(bitmap, false);
        break;
    }
}
