#include "imaging/processing/retouch/RevealingStroke.h"

#include "imaging/processing/pixels/PixelMaps.h"

QRect TIERevealingStroke::Paint(const QLineF& way)
{
    const QRect reach = Reach(way);
    for (const QRect& tile : TilesIn(reach)) {
        const QRect part = tile & reach;
        if (TIEBitmap cover = Cover(way, part, Opacity()); cover.Scanline(0)[0] != 0 || !cover.IsBlank())
            PaintTile(tile, part, std::move(cover));
    }
    return reach;
}

void TIERevealingStroke::PaintTile(const QRect& tile, const QRect& part, TIEBitmap cover)
{
    TTile& known = fTiles[{ tile.x(), tile.y() }];
    if (known.Paint.IsEmpty())
        known = { Revealed(tile), IEWorkBitmap(tile.width(), tile.height(), ie8g) };
    const QPoint inTile = part.topLeft() - tile.topLeft();
    for (int y = 0; y < part.height(); ++y) {
        uint8_t *const now = cover.Scanline(y), *const most = known.Cover.Scanline(inTile.y() + y) + inTile.x();
        for (int x = 0, count = part.width(); x < count; ++x)
            now[x] = most[x] = std::max(now[x], most[x]);
    }
    TIEBitmap patch = Original(part);
    IEMixPatch(patch, known.Paint, inTile, cover);
    Put(patch, part.topLeft());
}

TIEBitmap TIECloneStroke::Revealed(const QRect& tile) const
{
    TIEBitmap paint = Original(tile); // stays where the source lies outside of the image
    const QRect source = tile.translated(fOffset) & ImageRect();
    const QPoint at = source.topLeft() - fOffset - tile.topLeft();
    if (!source.isEmpty())
        Original(source).CopyRectTo(paint, 0, 0, at.x(), at.y(), source.width(), source.height());
    return paint;
}
