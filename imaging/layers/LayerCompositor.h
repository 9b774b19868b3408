// Many layers for the screen. It keeps what it has drawn of each, so that moving one, or the view, draws none anew.
// Rectangles are in pixels of the page at the compositor's scale.
#pragma once

#include "imaging/layers/LayerTiles.h"

#include <QRegion>

#include <unordered_map>

class TIELayerCompositor
{
public:
    void ForgetPixels(); // some layer's bitmap may have changed
    void ForgetPixels(const TIELayer& layer, const QRect& area); // its own has, only there

    // Takes note of the layers as they are now, and answers where they look different than before.
    QRegion Follow(TIELayerSpan layers, double scale);

    // Draws the layers from `first` on over `target`, whose colours are multiplied with alpha and whose corner lies at
    // `corner`. `shown` is all that the view shows. The layers must be those that were followed last.
    void Draw(TIELayerSpan layers, size_t first, QImage& target, QPoint corner, const QRect& shown);

private:
    struct TEntry
    {
        std::unique_ptr<TIELayer> Known; // without pixels
        size_t Index = 0;
        QRect Bounds;
        TIELayerTiles Tiles;
    };

    QRect BoundsOf(const TIELayer& layer, const QRect& page) const;
    void DrawLayer(TIELayerSpan layers, size_t index, QImage& target, QPoint corner) const;

    std::unordered_map<uint64_t, TEntry> fEntries;
    QRect fSpread; // where such a change may show beyond its area
    double fScale = 0;
};
