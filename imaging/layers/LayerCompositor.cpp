#include "imaging/layers/LayerCompositor.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/layers/LayerMerging.h"
#include "imaging/layers/LayerRendering.h"

#include <QPainter>

namespace {

constexpr int Reserve = 256; // pixels drawn beyond what is shown, for moving
constexpr int MostRectangles = 8; // of a region that is worth its detail

bool IsMagnifier(const TIELayer& layer)
{
    return layer.Kind() == ielkImage && IEAsImageLayer(layer)->Magnify.Enabled;
}

// Whether a picture of the one serves for the other.
bool DrawsTheSame(const TIELayer& known, const TIELayer& layer)
{
    TIELayerProperties moved = known;
    moved.PosX = layer.PosX;
    moved.PosY = layer.PosY;
    moved.Opacity = layer.Opacity;
    moved.Operation = layer.Operation;
    moved.Selected = layer.Selected;
    return moved == layer && known.HasSameContent(layer);
}

bool LiesTheSame(const TIELayer& known, const TIELayer& layer)
{
    return known.PosX == layer.PosX && known.PosY == layer.PosY && known.Opacity == layer.Opacity
        && known.Operation == layer.Operation;
}

void Blend(QImage& target, QPoint at, const QImage& picture, const TIELayer& layer)
{
    QPainter painter(&target);
    if (layer.Operation == ielNormal) {
        painter.setOpacity(layer.TotalOpacity());
        painter.drawImage(at, picture);
        return;
    }
    TIEBitmap under(target.copy({ at, picture.size() }));
    under.MergeWithAlpha(TIEBitmap(picture), 0, 0, IERound(layer.TotalOpacity() * 255), layer.Operation);
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    painter.drawImage(at, under.PixelsAsQImage());
}

} // namespace

void TIELayerCompositor::ForgetPixels()
{
    for (auto& [id, entry] : fEntries)
        if (entry.Known->Kind() == ielkImage)
            entry.Picture = {};
}

QRect TIELayerCompositor::BoundsOf(const TIELayer& layer, const QRect& page) const
{
    if (!IEIsDrawn(layer))
        return {};
    const QRect bounds = IEPixelBounds(layer.Bounds(fScale), fScale).adjusted(-1, -1, 1, 1); // for rounded moves
    return layer.Cropped && !page.isEmpty()
        ? bounds & QRect((QPointF(page.topLeft()) * fScale).toPoint(), (QSizeF(page.size()) * fScale).toSize())
        : bounds;
}

QRegion TIELayerCompositor::Follow(TIELayerSpan layers, double scale)
{
    if (std::exchange(fScale, scale) != scale)
        fEntries.clear();
    QRegion changed;
    const auto mark = [&](const QRect& area) {
        changed += area;
        if (changed.rectCount() > MostRectangles)
            changed = changed.boundingRect();
    };
    const QRect page = IEPageRect(layers);
    auto before = std::exchange(fEntries, {});
    for (size_t i = 0; i < layers.size(); ++i) {
        const TIELayer& layer = *layers[i];
        auto known = before.extract(layer.Id());
        TEntry entry = known ? std::move(known.mapped()) : TEntry();
        const bool isCurrent = entry.Known && DrawsTheSame(*entry.Known, layer)
            && !(IsMagnifier(layer) && (!changed.isEmpty() || !LiesTheSame(*entry.Known, layer) || entry.Index != i));
        // A mask matters wherever the layer before it is.
        const QRect bounds = layer.IsMask && i > 0 ? fEntries[layers[i - 1]->Id()].Bounds : BoundsOf(layer, page);
        if (!isCurrent)
            entry.Picture = {};
        if (!isCurrent || !LiesTheSame(*entry.Known, layer) || entry.Index != i || entry.Bounds != bounds) {
            mark(entry.Bounds);
            mark(bounds);
            entry.Known = layer.Clone(false);
        }
        entry.Index = i;
        entry.Bounds = bounds;
        fEntries[layer.Id()] = std::move(entry);
    }
    for (const auto& [id, removed] : before)
        mark(removed.Bounds);
    return changed;
}

QRect TIELayerCompositor::PictureAreaNow(const TEntry& entry, const TIELayer& layer) const
{
    const QPointF moved = (layer.Rect().topLeft() - entry.PicturePosition) * fScale;
    return entry.Picture.isNull() || moved.manhattanLength() > 1e8 ? QRect()
                                                                   : entry.PictureArea.translated(moved.toPoint());
}

// Looks into the layer's picture, which is first drawn where it doesn't hold that part.
QImage TIELayerCompositor::PartOf(TIELayerSpan layers, size_t index, const QRect& part, const QRect& wanted)
{
    const TIELayer& layer = *layers[index];
    TEntry& entry = fEntries[layer.Id()];
    if (!PictureAreaNow(entry, layer).contains(part)) {
        const TIELayerScene scene = { fScale, layers.first(index) };
        entry.PictureArea = wanted.adjusted(-Reserve, -Reserve, Reserve, Reserve);
        if (!layer.IsMask)
            entry.PictureArea &= IEPixelBounds(layer.Bounds(fScale), fScale).adjusted(-3, -3, 3, 3);
        entry.PicturePosition = layer.Rect().topLeft();
        entry.Picture = (layer.IsMask ? IERenderMask : IERenderLayer)(layer, entry.PictureArea, fScale, scene);
    }
    const QImage& picture = entry.Picture;
    const QPoint at = part.topLeft() - PictureAreaNow(entry, layer).topLeft();
    return { picture.constScanLine(at.y()) + qsizetype(at.x()) * picture.depth() / 8, part.width(), part.height(),
        picture.bytesPerLine(), picture.format() };
}

void TIELayerCompositor::Draw(TIELayerSpan layers, size_t first, QImage& target, QPoint corner, const QRect& shown)
{
    const QRect area(corner, target.size());
    for (size_t i = first; i < layers.size(); ++i) {
        const QRect bounds = fEntries[layers[i]->Id()].Bounds, part = bounds & area;
        if (!IEIsDrawn(*layers[i]) || part.isEmpty())
            continue;
        const QRect wanted = bounds & (shown | area);
        QImage picture = PartOf(layers, i, part, wanted);
        if (IEMaskOf(layers, i)) {
            picture = picture.copy();
            QPainter painter(&picture);
            painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
            painter.drawImage(0, 0, PartOf(layers, i + 1, part, wanted));
        }
        Blend(target, part.topLeft() - corner, picture, *layers[i]);
    }
}
