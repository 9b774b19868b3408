#include "imaging/layers/LayerCompositor.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/layers/LayerMerging.h"
#include "imaging/layers/LayerRendering.h"

#include <QPainter>

namespace {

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

TRGB ColorOf(QRgb premultiplied)
{
    const QRgb color = qUnpremultiply(premultiplied);
    return { uint8_t(qBlue(color)), uint8_t(qGreen(color)), uint8_t(qRed(color)) };
}

// `share` 255ths of the first and the rest of the second, two channels at a time.
QRgb Mixed(QRgb first, QRgb second, uint share)
{
    constexpr uint Pair = 0x00FF00FF;
    const auto mixed = [share](uint a, uint b) {
        const uint sum = (a & Pair) * share + (b & Pair) * (255 - share) + 0x00800080;
        return (sum + (sum >> 8 & Pair)) >> 8 & Pair;
    };
    return mixed(first, second) | mixed(first >> 8, second >> 8) << 8;
}

// Where there was nothing below, the layer's own colour counts and not the blended one.
void Blend(QImage& target, QPoint at, const QImage& piece, const TIELayer& layer, int firstRow)
{
    const auto width = size_t(piece.width());
    const int opacity = IERound(layer.TotalOpacity() * 255);
    const auto opaque = [](TRGB color) { return qRgb(color.r, color.g, color.b); };
    std::vector<TRGB> own(width), blended(width);
    for (int y = 0; y < piece.height(); ++y) {
        const auto* over = reinterpret_cast<const QRgb*>(piece.constScanLine(y));
        QRgb* under = reinterpret_cast<QRgb*>(target.scanLine(at.y() + y)) + at.x();
        std::transform(over, over + width, own.begin(), ColorOf);
        std::transform(under, under + width, blended.begin(), ColorOf);
        IEBlendRow(own.data(), blended.data(), piece.width(), layer.Operation, firstRow + y);
        for (size_t x = 0; x < width; ++x) {
            const auto cover = uint((qAlpha(over[x]) * opacity + 127) / 255), below = uint(qAlpha(under[x]));
            const QRgb color = below == 255 ? opaque(blended[x]) : Mixed(opaque(blended[x]), opaque(own[x]), below);
            under[x] = cover == 255 ? color : Mixed(color, under[x], cover);
        }
    }
}

} // namespace

void TIELayerCompositor::ForgetPixels()
{
    for (auto& [id, entry] : fEntries)
        if (entry.Known->Kind() == ielkImage)
            entry.Tiles.Clear();
}

void TIELayerCompositor::ForgetPixels(const TIELayer& layer, const QRect& area)
{
    const bool spreads = layer.SoftShadow.Enabled || layer.InnerGlow.Enabled || layer.AlphaEdgeFeathering > 0;
    for (auto& [id, entry] : fEntries) {
        if (IsMagnifier(*entry.Known) || (id == layer.Id() && spreads)) {
            entry.Tiles.Clear();
            fSpread |= entry.Bounds;
        } else if (id == layer.Id()) {
            entry.Tiles.Forget(area);
        }
    }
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
    QRegion changed = std::exchange(fSpread, {});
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
            entry.Tiles.Clear();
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

void TIELayerCompositor::DrawLayer(TIELayerSpan layers, size_t index, QImage& target, QPoint corner) const
{
    const TIELayer& layer = *layers[index];
    const TIELayer* const mask = IEMaskOf(layers, index);
    const TEntry& entry = fEntries.at(layer.Id());
    const QRect part = entry.Bounds & QRect(corner, target.size());
    if (!IEIsDrawn(layer) || part.isEmpty())
        return;
    entry.Tiles.ForPieces(part, [&](QPoint at, QImage piece) {
        if (mask) {
            piece = piece.copy();
            QPainter painter(&piece);
            painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
            fEntries.at(mask->Id()).Tiles.ForPieces({ at, piece.size() }, [&](QPoint maskAt, const QImage& values) {
                painter.drawImage(maskAt - at, values);
            });
        }
        if (layer.Operation != ielNormal) {
            Blend(target, at - corner, piece, layer, at.y());
            return;
        }
        QPainter painter(&target);
        painter.setOpacity(layer.TotalOpacity());
        painter.drawImage(at - corner, piece);
    });
}

void TIELayerCompositor::Draw(TIELayerSpan layers, size_t first, QImage& target, QPoint corner, const QRect& shown)
{
    for (size_t i = first; i < layers.size(); ++i) {
        TEntry& entry = fEntries.at(layers[i]->Id());
        if (const QRect part = entry.Bounds & QRect(corner, target.size()); !part.isEmpty())
            entry.Tiles.Provide(*layers[i], part, shown, fScale, { .Zoom = fScale, .Below = layers.first(i) });
    }
    uchar* const bits = target.bits();
    const int threads = IEGlobalSettings().ImageProcThreads(int64_t(target.width()) * target.height());
    TIEThreadPool::RunStripes(target.height(), threads, [&](int top, int end, int) {
        QImage stripe(
            bits + top * target.bytesPerLine(), target.width(), end - top, target.bytesPerLine(), target.format());
        for (size_t i = first; i < layers.size(); ++i)
            DrawLayer(layers, i, stripe, corner + QPoint(0, top));
    });
}
