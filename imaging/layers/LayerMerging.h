// Many layers as one bitmap, pixel for pixel.
#pragma once

#include "imaging/layers/ImageLayer.h"

// ---- The page is the lowest layer's rectangle. Where that is empty, nothing is cropped to it.
QRect IEPageRect(TIELayerSpan layers);
QRect IELayersRect(TIELayerSpan layers); // around the page and all that is visible
QSize IEMaxLayerSize(TIELayerSpan layers);
const TIELayer* IEMaskOf(TIELayerSpan layers, size_t index); // nullptr: it has none that is switched on
bool IEIsDrawn(const TIELayer& layer);
bool IEIsOnePicture(TIELayerSpan layers); // merging them would change nothing

// Draws the visible layers over the bitmap's content, the mask of each applied. The bitmap's corner lies at `origin`.
void IEDrawLayers(TIELayerSpan layers, TIEBitmap& destination, QPoint origin = {});
// Only the layers from `first` to `end`, `end` excluded.
void IEDrawLayers(TIELayerSpan layers, size_t first, size_t end, TIEBitmap& destination, QPoint origin);

// A picture of this area with all that is visible; empty without memory. It has an alpha plane only where something
// shines through.
TIEBitmap IEMergeLayers(TIELayerSpan layers, const QRect& area, TIEPixelFormat format);
// The same in the format of the lowest layer where that holds the others too, else in ie24RGB.
TIEBitmap IEMergeLayers(TIELayerSpan layers, const QRect& area);
TIEBitmap IEMergeLayers(TIELayerSpan layers); // of the page
// Of a page of this size, whatever the lowest layer is.
TIEBitmap IEMergeLayers(TIELayerSpan layers, int width, int height, TIEPixelFormat format = ie24RGB);
// Of these two alone, each through its mask, and not cropped to the page.
TIEBitmap IEMergeTwoLayers(TIELayerSpan layers, size_t lower, size_t upper, const QRect& area);

// An upright layer's pixels in the size in which it is shown; `copy` is used where they have to be made.
const TIEBitmap& IELayerPixels(const TIELayer& layer, TIEBitmap& copy);
