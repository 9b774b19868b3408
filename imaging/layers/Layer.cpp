#include "imaging/layers/Layer.h"

#include "imaging/processing/resample/Resample.h"

#include <atomic>
#include <cmath>

namespace {

std::atomic<uint64_t> lastId = 0;

// Makes transparent what the mask hides.
void ApplyMask(TIEBitmap& bitmap, int left, int top, TIELayer& mask)
{
    const TIEBitmap& values = *mask.Bitmap();
    const int dx = left - int(mask.PosX), dy = top - int(mask.PosY);
    std::vector<uint8_t> alpha(size_t(bitmap.Width()));
    for (int y = 0; y < bitmap.Height(); ++y) {
        const bool isInside = y + dy >= 0 && y + dy < values.Height() && values.PixelFormat() == ie8g;
        const uint8_t* row = isInside ? values.Scanline(y + dy) : nullptr;
        bitmap.CopyAlphaRow(y, alpha.data());
        for (int x = 0; x < bitmap.Width(); ++x) {
            const int value = row && x + dx >= 0 && x + dx < values.Width() ? row[x + dx] : mask.MaskOutside;
            alpha[size_t(x)] = uint8_t((alpha[size_t(x)] * value + 127) / 255);
        }
        bitmap.SetAlphaRow(y, alpha.data());
    }
}

TIELayer* MaskAfter(const TIELayerList& layers, size_t index)
{
    TIELayer* const next = index + 1 < layers.size() ? layers[index + 1].get() : nullptr;
    return next && next->IsMask && next->MaskEnabled && next->Bitmap() ? next : nullptr;
}

} // namespace

TIELayer::TIELayer(TIELayerKind kind)
    : fKind(kind)
    , fId(++lastId)
{ }

TIEBitmap IEMergeLayers(const TIELayerList& layers, int width, int height, TIEPixelFormat format)
{
    constexpr int transparent = 0;
    TIEBitmap merged;
    if (!merged.Allocate(width, height, format, clWhite, transparent))
        return merged;
    IEDrawLayers(layers, merged);
    merged.AlphaChannel().SyncFull();
    if (merged.AlphaChannel().Full())
        merged.RemoveAlphaChannel();
    return merged;
}

TIEBitmap IEMergeLayers(const TIELayerList& layers)
{
    constexpr TIEPixelFormats mergeable(ie8g, ie16g, ie48RGB, ieCMYK, ieCIELab);
    TIELayer& lowest = *layers.front();
    TIEPixelFormat format = lowest.Bitmap() ? lowest.Bitmap()->PixelFormat() : ie24RGB;
    for (const auto& layer : layers)
        if (!mergeable.Contains(format)
            || (layer->Bitmap() && !layer->IsMask && layer->Bitmap()->PixelFormat() != format))
            format = ie24RGB;
    return IEMergeLayers(layers, lowest.Width(), lowest.Height(), format);
}

const TIEBitmap& IELayerPixels(TIELayer& layer, TIEBitmap& copy)
{
    TIEBitmap& bitmap = *layer.Bitmap();
    const auto* image = dynamic_cast<TIEImageLayer*>(&layer);
    if (!image || (layer.Width() == bitmap.Width() && layer.Height() == bitmap.Height()))
        return bitmap;
    copy.AssignEx(bitmap);
    IEResampleBitmapInPlace(
        copy, image->UseResampleFilter ? image->ResampleFilter : rfNone, layer.Width(), layer.Height());
    return copy;
}

void IEDrawLayers(const TIELayerList& layers, TIEBitmap& destination)
{
    for (size_t i = 0; i < layers.size(); ++i) {
        TIELayer& layer = *layers[i];
        if (!layer.Visible || layer.IsMask || !layer.Bitmap() || layer.Bitmap()->IsEmpty())
            continue;
        TIEBitmap copy;
        const TIEBitmap* pixels = &IELayerPixels(layer, copy);
        const int x = int(layer.PosX), y = int(layer.PosY);
        if (TIELayer* mask = MaskAfter(layers, i)) {
            if (pixels != &copy)
                copy.AssignEx(*pixels);
            ApplyMask(copy, x, y, *mask);
            pixels = &copy;
        }
        destination.MergeWithAlpha(*pixels, x, y, int(std::lround(layer.Opacity * 255)), layer.Operation);
    }
}
