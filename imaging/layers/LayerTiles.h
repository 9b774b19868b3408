// What has been drawn of one layer at one scale. The tiles move with the layer, by whole pixels; those that come into
// view are drawn then. Rectangles are in pixels of the page at that scale.
#pragma once

#include "imaging/layers/Layer.h"

#include <map>

class TIELayerTiles
{
public:
    void Clear() { fTiles.clear(); }
    void Forget(const QRect& area) { fStale |= area.translated(-fOrigin); } // the layer looks different there

    // Draws what is missing of `area`, and lets go of what lies far from `shown`.
    void Provide(const TIELayer& layer, const QRect& area, const QRect& shown, double scale, TIELayerScene scene);

    // The pieces of an area that was provided, without those that are all transparent (of a mask, all). They look into
    // the tiles. Several threads may call it.
    void ForPieces(const QRect& area, const std::function<void(QPoint corner, const QImage& piece)>& use) const;

private:
    using TPlace = std::pair<int, int>; // row and column

    std::vector<TPlace> PlacesIn(const QRect& area) const;
    QRect RectOf(TPlace place) const;
    void RedrawStale(const TIELayer& layer, double scale, const TIELayerScene& scene);

    QRect fStale; // from the origin
    std::map<TPlace, QImage> fTiles;
    QPointF fFirstPosition; // of the layer, when its first tile was drawn
    QPoint fOrigin; // of tile (0, 0)
    QPoint fFirstOrigin;
};
