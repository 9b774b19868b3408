#include "imaging/layers/LayerTiles.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/layers/LayerRendering.h"

#include <QPainter>

namespace {

constexpr int TileShift = 8, TileSide = 1 << TileShift;
constexpr int KeptAround = 2 * TileSide;
constexpr double FarthestMove = 1e8;

bool IsTransparent(const QImage& tile)
{
    const auto* pixels = reinterpret_cast<const QRgb*>(tile.constBits());
    return std::all_of(pixels, pixels + TileSide * TileSide, std::logical_not());
}

} // namespace

std::vector<TIELayerTiles::TPlace> TIELayerTiles::PlacesIn(const QRect& area) const
{
    const QRect own = area.translated(-fOrigin);
    std::vector<TPlace> places;
    for (int row = own.top() >> TileShift; row <= own.bottom() >> TileShift; ++row)
        for (int column = own.left() >> TileShift; column <= own.right() >> TileShift; ++column)
            places.emplace_back(row, column);
    return places;
}

QRect TIELayerTiles::RectOf(TPlace place) const
{
    return { fOrigin + QPoint(place.second, place.first) * TileSide, QSize(TileSide, TileSide) };
}

// Parts of tiles: in a reduced view a whole tile stands for millions of pixels.
void TIELayerTiles::RedrawStale(const TIELayer& layer, double scale, const TIELayerScene& scene)
{
    const QRect stale = std::exchange(fStale, {}).translated(fOrigin);
    if (stale.isEmpty())
        return;
    std::erase_if(
        fTiles, [&](const auto& tile) { return tile.second.isNull() && RectOf(tile.first).intersects(stale); });
    for (auto& [place, tile] : fTiles) {
        const QRect piece = RectOf(place) & stale;
        if (piece.isEmpty())
            continue;
        QPainter painter(&tile);
        painter.setCompositionMode(QPainter::CompositionMode_Source);
        painter.drawImage(piece.topLeft() - RectOf(place).topLeft(),
            (layer.IsMask ? IERenderMask : IERenderLayer)(layer, piece, scale, scene));
    }
}

void TIELayerTiles::Provide(
    const TIELayer& layer, const QRect& area, const QRect& shown, double scale, TIELayerScene scene)
{
    const QPointF position = layer.Rect().topLeft();
    if (fTiles.empty() || ((position - fFirstPosition) * scale).manhattanLength() > FarthestMove) {
        fTiles.clear();
        fFirstPosition = position;
        fFirstOrigin = area.topLeft();
    }
    const QPointF moved = (position - fFirstPosition) * scale;
    fOrigin = fFirstOrigin + moved.toPoint();
    scene.Shift = (moved.toPoint() - moved) / scale; // so that new tiles fit the old ones
    RedrawStale(layer, scale, scene);

    std::vector<TPlace> missing = PlacesIn(area);
    std::erase_if(missing, [&](TPlace place) { return fTiles.contains(place); });
    if (missing.empty())
        return;
    const QRect near = (shown | area).adjusted(-KeptAround, -KeptAround, KeptAround, KeptAround);
    std::erase_if(fTiles, [&](const auto& tile) { return !RectOf(tile.first).intersects(near); });

    const int count = int(missing.size());
    std::vector<QImage> drawn(missing.size());
    const int threads = std::min(count, IEGlobalSettings().ImageProcThreads(int64_t(count) * TileSide * TileSide));
    TIEThreadPool::RunStripes(count, threads, [&](int first, int end, int) {
        for (auto i = size_t(first); i < size_t(end); ++i) {
            drawn[i] = (layer.IsMask ? IERenderMask : IERenderLayer)(layer, RectOf(missing[i]), scale, scene);
            if (!layer.IsMask && IsTransparent(drawn[i]))
                drawn[i] = {};
        }
    });
    for (size_t i = 0; i < missing.size(); ++i)
        fTiles[missing[i]] = std::move(drawn[i]);
}

void TIELayerTiles::ForPieces(const QRect& area, const std::function<void(QPoint, const QImage&)>& use) const
{
    for (const TPlace& place : PlacesIn(area)) {
        const QImage& tile = fTiles.at(place);
        if (tile.isNull())
            continue;
        const QRect piece = RectOf(place) & area;
        const QPoint at = piece.topLeft() - RectOf(place).topLeft();
        use(piece.topLeft(),
            { tile.constScanLine(at.y()) + at.x() * tile.depth() / 8, piece.width(), piece.height(),
                tile.bytesPerLine(), tile.format() });
    }
}
