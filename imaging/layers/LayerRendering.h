// One layer as pixels. Rectangles are in pixels of the page at `scale`.
#pragma once

#include "imaging/layers/ImageLayer.h"

QRect IEPixelBounds(const QRectF& onPage, double scale = 1); // the pixels that it touches

// With feathered edge, inner glow and shadow; colours multiplied with alpha. Raises without memory, as all here do.
QImage IERenderLayer(const TIELayer& layer, const QRect& part, double scale = 1, const TIELayerScene& scene = {});
// What a mask lets through, in Format_Alpha8.
QImage IERenderMask(const TIELayer& mask, const QRect& part, double scale = 1, const TIELayerScene& scene = {});

// An upright image layer with the same identity that looks the same, with `quality` times the resolution. The shadow
// and the faded edge are drawn into it, or stay properties.
std::unique_ptr<TIEImageLayer> IERasterizeLayer(
    const TIELayer& layer, double quality = 1, bool drawShadow = true, const TIELayerScene& scene = {});
