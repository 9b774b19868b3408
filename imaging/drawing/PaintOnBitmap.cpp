#include "imaging/drawing/PaintOnBitmap.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/NoMemory.h"
#include "imaging/bitmap/QtThreads.h"

#include <QPainter>

namespace {

constexpr int LargestDevice = 32767;
constexpr QSize TileSize(2048, 1024);

bool IsPaintable(const TIEBitmap& bitmap, bool writeAlpha)
{
    if (std::max(bitmap.Width(), bitmap.Height()) > LargestDevice)
        return false;
    if (bitmap.PixelFormat() == ie32RGB)
        return writeAlpha && !bitmap.AlphaChannelOpt();
    return bitmap.PixelFormat() == ie24RGB && !writeAlpha;
}

TIEBitmap CopyOfTile(const TIEBitmap& bitmap, const QRect& tile, bool withAlpha)
{
    TIEBitmap copy;
    if (!copy.Allocate(tile.width(), tile.height(), ie32RGB))
        throw EIENoMemory();
    copy.AlphaFillRect(0, 0, tile.width() - 1, tile.height() - 1, 255);
    bitmap.CopyRectTo(copy, tile.x(), tile.y(), 0, 0, tile.width(), tile.height(), withAlpha);
    return copy;
}

// The colours of `drawn` in the format of `bitmap`, whose palette takes new colours while it has room.
TIEBitmap InFormatOf(TIEBitmap& bitmap, const TIEBitmap& drawn)
{
    TIEBitmap colors(drawn.Width(), drawn.Height(), bitmap.PixelFormat());
    if (colors.IsEmpty())
        throw EIENoMemory();
    if (bitmap.PixelFormat() == ie1g) {
        colors.DitherMethod = ieThreshold;
        colors.CopyAndConvertFormat(drawn);
        return colors;
    }
    bitmap.CopyPaletteTo(colors);
    drawn.CopyRectTo(colors, 0, 0, 0, 0, drawn.Width(), drawn.Height(), false);
    colors.CopyPaletteTo(bitmap);
    return colors;
}

void WriteChanges(TIEBitmap& bitmap, QPoint at, const TIEBitmap& before, const TIEBitmap& drawn, bool withAlpha)
{
    const TIEBitmap colors = InFormatOf(bitmap, drawn);
    TIEBitmap* const plane = withAlpha ? bitmap.AlphaChannelOpt() : nullptr;
    const bool alphaInPixels = withAlpha && bitmap.PixelFormat() == ie32RGB;
    const int width = drawn.Width();
    for (int y = 0; y < drawn.Height(); ++y) {
        const TRGBA *was = before.Scanline<TRGBA>(y), *is = drawn.Scanline<TRGBA>(y);
        for (int x = 0; x < width; ++x) {
            const int first = x;
            for (; x < width && was[x] != is[x]; ++x) {
                if (plane)
                    plane->Scanline(at.y() + y)[at.x() + x] = is[x].a;
                if (alphaInPixels)
                    bitmap.Scanline<TRGBA>(at.y() + y)[at.x() + x].a = is[x].a;
            }
            if (x > first)
                colors.CopyRectTo(bitmap, first, y, at.x() + first, at.y() + y, x - first, 1, false);
        }
    }
    if (plane)
        plane->SetFull(false);
}

void PaintInPlace(TIEBitmap& bitmap, QPoint origin, const QRect& area, const std::function<void(QPainter&)>& draw)
{
    QImage image(bitmap.Scanline(0), bitmap.Width(), bitmap.Height(), qsizetype(bitmap.RowLen()),
        bitmap.PixelFormat() == ie32RGB ? QImage::Format_ARGB32 : QImage::Format_BGR888);
    QPainter painter(&image);
    painter.translate(-origin);
    painter.setClipRect(area);
    draw(painter);
}

} // namespace

void IEPaintOnBitmap(TIEBitmap& bitmap, const QRect& area, bool writeAlpha, const std::function<void(QPainter&)>& draw)
{
    const QRect inside = area & QRect(0, 0, bitmap.Width(), bitmap.Height());
    writeAlpha = writeAlpha && bitmap.HasAlphaChannel();
    if (inside.isEmpty())
        return;
    IEStartThreadsOfQt();
    if (IsPaintable(bitmap, writeAlpha)) {
        PaintInPlace(bitmap, {}, inside, draw);
        return;
    }
    for (int y = inside.top(); y <= inside.bottom(); y += TileSize.height())
        for (int x = inside.left(); x <= inside.right(); x += TileSize.width()) {
            const QRect tile = QRect(QPoint(x, y), TileSize) & inside;
            const TIEBitmap before = CopyOfTile(bitmap, tile, writeAlpha);
            TIEBitmap drawn = before;
            PaintInPlace(drawn, tile.topLeft(), tile, draw);
            WriteChanges(bitmap, tile.topLeft(), before, drawn, writeAlpha);
        }
}
