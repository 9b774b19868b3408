#include "imaging/processing/retouch/BrushStroke.h"

#include "imaging/bitmap/Mask.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>
#include <cstring>

namespace {

void CopyOverlap(const TIEBitmap& source, QPoint sourceAt, TIEBitmap& target, QPoint targetAt)
{
    const QPoint at = sourceAt - targetAt;
    source.CopyRectTo(target, 0, 0, at.x(), at.y(), source.Width(), source.Height());
}

bool HaveSameRows(const TIEBitmap& a, const TIEBitmap& b)
{
    for (int y = 0; y < a.Height(); ++y)
        if (std::memcmp(a.Scanline(y), b.Scanline(y), size_t(a.Width() * a.BitCount() + 7) / 8) != 0)
            return false;
    return !a.AlphaChannelOpt() || !b.AlphaChannelOpt() || HaveSameRows(*a.AlphaChannelOpt(), *b.AlphaChannelOpt());
}

TIEBitmap AsPatch(TIEBitmap raw)
{
    if (raw.PixelFormat() == ie32RGB)
        raw.SynchronizeRGBA(true);
    IECheckMemory(raw.SetPixelFormat(ie24RGB));
    return raw;
}

void MixOpaqueRow(uint8_t* row, const uint8_t* paint, const uint8_t* cover, int count)
{
    for (int x = 0; x < count; ++x)
        for (int i = 3 * x; i < 3 * x + 3; ++i)
            row[i] = uint8_t(unsigned(row[i] * (255 - cover[x]) + paint[i] * cover[x] + 127) / 255);
}

// The colour of what can't be seen has no say.
void MixRow(
    uint8_t* row, uint8_t* alpha, const uint8_t* paint, const uint8_t* paintAlpha, const uint8_t* cover, int count)
{
    for (int x = 0; x < count; ++x) {
        const int kept = alpha[x] * (255 - cover[x]), added = paintAlpha[x] * cover[x], all = kept + added;
        for (int i = 3 * x; added > 0 && i < 3 * x + 3; ++i)
            row[i] = uint8_t((row[i] * kept + paint[i] * added + all / 2) / all);
        alpha[x] = uint8_t((all + 127) / 255);
    }
}

} // namespace

void IEMixPatch(TIEBitmap& patch, const TIEBitmap& paint, QPoint from, const TIEBitmap& cover)
{
    TIEBitmap* const alpha = patch.AlphaChannelOpt();
    const TIEBitmap* const paintAlpha = paint.AlphaChannelOpt();
    for (int y = 0; y < patch.Height(); ++y) {
        const uint8_t* const colors = paint.Scanline(from.y() + y) + 3 * from.x();
        if (alpha && paintAlpha)
            MixRow(patch.Scanline(y), alpha->Scanline(y), colors, paintAlpha->Scanline(from.y() + y) + from.x(),
                cover.Scanline(y), patch.Width());
        else
            IERunVectorised([row = patch.Scanline(y), colors, shares = cover.Scanline(y), count = patch.Width()] {
                MixOpaqueRow(row, colors, shares, count);
            });
    }
    if (alpha)
        alpha->SetFull(false);
}

TIEBrushStroke::TIEBrushStroke(TIEBitmap& bitmap, const TIEMask& selection, TIEBrushTip tip)
    : fTip(tip)
    , fBitmap(bitmap)
    , fSelection(selection)
{ }

QRect TIEBrushStroke::LineTo(QPointF point)
{
    const QRect painted = Paint({ std::exchange(fLast, point).value_or(point), point });
    fBounds |= painted;
    return painted;
}

bool TIEBrushStroke::HasChanged() const
{
    return std::ranges::any_of(fSaved, [this](const auto& entry) {
        const auto& [corner, saved] = entry;
        return !HaveSameRows(saved, Raw({ corner.first, corner.second, saved.Width(), saved.Height() }));
    });
}

void TIEBrushStroke::Exchange()
{
    for (auto& [corner, saved] : fSaved) {
        TIEBitmap present = Raw({ corner.first, corner.second, saved.Width(), saved.Height() });
        fBitmap.CopyPaletteTo(saved); // the stroke may have added colours to it
        CopyOverlap(saved, { corner.first, corner.second }, fBitmap, {});
        saved.SwitchTo(present);
    }
}

TIESavedTiles TIEBrushStroke::SavedTiles() const
{
    TIESavedTiles tiles { {}, IEWorkBitmapLike(fBitmap, TileSize, TileSize * int(fSaved.size())) };
    int top = 0;
    for (const auto& [corner, saved] : fSaved) {
        tiles.Places.emplace_back(corner.first, corner.second, saved.Width(), saved.Height());
        saved.CopyPaletteTo(tiles.Column); // the indexes stay as they are
        CopyOverlap(saved, { 0, top }, tiles.Column, {});
        top += saved.Height();
    }
    return tiles;
}

void TIESavedTiles::Exchange(TIEBitmap& bitmap)
{
    bitmap.CopyPaletteTo(Column);
    int top = 0;
    for (const QRect& place : Places) {
        const TIEBitmap present =
            IECopyOfArea(bitmap, { place.x(), place.y(), place.right() + 1, place.bottom() + 1 }, true);
        Column.CopyRectTo(bitmap, 0, top, place.x(), place.y(), place.width(), place.height());
        CopyOverlap(present, { 0, top }, Column, {});
        top += place.height();
    }
}

QRect TIEBrushStroke::Reach(const QLineF& way) const
{
    const double radius = fTip.Size / 2.0 + 1;
    const QRectF around = QRectF(way.p1(), way.p2()).normalized().adjusted(-radius, -radius, radius, radius);
    return (around & QRectF(ImageRect())).toAlignedRect();
}

std::vector<QRect> TIEBrushStroke::TilesIn(const QRect& area) const
{
    std::vector<QRect> tiles;
    for (int y = area.top() / TileSize * TileSize; y <= area.bottom() && !area.isEmpty(); y += TileSize)
        for (int x = area.left() / TileSize * TileSize; x <= area.right(); x += TileSize)
            tiles.push_back(QRect(x, y, TileSize, TileSize) & ImageRect());
    return tiles;
}

TIEBitmap TIEBrushStroke::Cover(const QLineF& way, const QRect& area, int percent) const
{
    // Even a hard brush fades over one pixel.
    const float rim = float(fTip.Size) / 2 + 0.5F, fading = std::max(float(fTip.Size * fTip.Softness) / 200, 1.0F);
    const auto dx = float(way.dx()), dy = float(way.dy()), left = float(area.left() + 0.5 - way.x1());
    const float perLength = 1 / std::max(dx * dx + dy * dy, 1e-6F), full = 2.55F * float(percent);
    const bool isLimited = !fSelection.IsEmpty();
    const int highest = fSelection.BitsPerPixel() == 1 ? 1 : 255;
    TIEBitmap cover = IEWorkBitmap(area.width(), area.height(), ie8g);
    for (int y = 0; y < area.height(); ++y) {
        uint8_t* const row = cover.Scanline(y);
        IERunVectorised([=, down = float(area.top() + y + 0.5 - way.y1()), count = area.width()] {
            for (int x = 0; x < count; ++x) {
                const float across = left + float(x);
                const float along = std::clamp((across * dx + down * dy) * perLength, 0.0F, 1.0F);
                const float offX = across - along * dx, offY = down - along * dy;
                const float inside = std::clamp((rim - std::sqrt(offX * offX + offY * offY)) / fading, 0.0F, 1.0F);
                row[x] = uint8_t(inside * inside * (3 - 2 * inside) * full + 0.5F);
            }
        });
        for (int x = 0; isLimited && x < area.width(); ++x)
            row[x] = uint8_t(row[x] * fSelection.GetPixel(area.left() + x, area.top() + y) / highest);
    }
    return cover;
}

TIEBitmap TIEBrushStroke::Raw(const QRect& area) const
{
    return IECopyOfArea(fBitmap, { area.left(), area.top(), area.right() + 1, area.bottom() + 1 }, true);
}

TIEBitmap TIEBrushStroke::Present(const QRect& area) const
{
    return AsPatch(Raw(area));
}

TIEBitmap TIEBrushStroke::Original(const QRect& area) const
{
    TIEBitmap raw = Raw(area);
    for (const QRect& tile : TilesIn(area))
        if (const auto saved = fSaved.find({ tile.x(), tile.y() }); saved != fSaved.end())
            CopyOverlap(saved->second, tile.topLeft(), raw, area.topLeft());
    return AsPatch(std::move(raw));
}

void TIEBrushStroke::Put(const TIEBitmap& patch, QPoint at)
{
    const QRect area(at, QSize(patch.Width(), patch.Height()));
    for (const QRect& tile : TilesIn(area))
        if (!fSaved.contains({ tile.x(), tile.y() }))
            fSaved.emplace(std::pair(tile.x(), tile.y()), Raw(tile));
    if (IEColorFormats.Contains(fBitmap.PixelFormat())) {
        CopyOverlap(patch, at, fBitmap, {});
        return;
    }
    // Pixels that aren't touched keep their exact values.
    const TIEBitmap before = Present(area);
    for (int y = 0; y < area.height(); ++y)
        for (int x = 0; x < area.width(); ++x)
            if (const TRGB color = patch.Scanline<TRGB>(y)[x]; color != before.Scanline<TRGB>(y)[x])
                fBitmap.SetPixels(at.x() + x, at.y() + y, color);
    if (const TIEBitmap* alpha = patch.AlphaChannelOpt()) {
        CopyOverlap(*alpha, at, fBitmap.AlphaChannel(), {});
        fBitmap.AlphaChannel().SetFull(false);
    }
}
