#include "imaging/layers/LayerMerging.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/layers/LayerRendering.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/resample/Resample.h"

#include <numeric>

namespace {

constexpr int MergedTileSide = 4096;

bool IsPlainImage(const TIELayer& layer)
{
    const TIEImageLayer* image = IEAsImageLayer(layer);
    return image && image->IsPlain();
}

QRect VisibleBounds(const TIELayer& layer, const QRect& page)
{
    const QRect bounds = IEPixelBounds(layer.Bounds());
    return layer.Cropped && !page.isEmpty() ? bounds & page : bounds;
}

TIEBitmap PixelsOfPart(const TIELayer& layer, const QRect& part, const TIELayerScene& scene)
{
    if (!IsPlainImage(layer))
        return TIEBitmap(IERenderLayer(layer, part, 1, scene));
    const QRect own = part.translated(-layer.Rect().topLeft().toPoint());
    return IECopyOfArea(*layer.Bitmap(), { own.x(), own.y(), own.right() + 1, own.bottom() + 1 }, true);
}

void ApplyMask(TIEBitmap& bitmap, const QImage& values)
{
    std::vector<uint8_t> alpha(size_t(bitmap.Width()));
    for (int y = 0; y < bitmap.Height(); ++y) {
        const uint8_t* row = values.constScanLine(y);
        bitmap.CopyAlphaRow(y, alpha.data());
        for (size_t x = 0; x < alpha.size(); ++x)
            alpha[x] = uint8_t((alpha[x] * row[x] + 127) / 255);
        bitmap.SetAlphaRow(y, alpha.data());
    }
}

void DrawLayer(TIELayerSpan layers, size_t index, const QRect& area, TIEBitmap& destination, QPoint origin)
{
    const TIELayer& layer = *layers[index];
    const TIELayer* const mask = IEMaskOf(layers, index);
    const auto merge = [&](const TIEBitmap& pixels, QPoint at) {
        destination.MergeWithAlpha(
            pixels, at.x() - origin.x(), at.y() - origin.y(), IERound(layer.TotalOpacity() * 255), layer.Operation);
    };
    if (!mask && IsPlainImage(layer) && area == layer.Rect().toRect()) {
        merge(*layer.Bitmap(), area.topLeft());
        return;
    }
    for (int y = area.top(); y <= area.bottom(); y += MergedTileSide)
        for (int x = area.left(); x <= area.right(); x += MergedTileSide) {
            const QRect tile = QRect(x, y, MergedTileSide, MergedTileSide) & area;
            TIEBitmap pixels = PixelsOfPart(layer, tile, { .Below = layers.first(index) });
            if (mask)
                ApplyMask(pixels, IERenderMask(*mask, tile));
            merge(pixels, tile.topLeft());
        }
}

using TIndexes = std::vector<size_t>; // of layers, the lowest first

TIndexes IndexesFrom(size_t first, size_t end)
{
    TIndexes indexes(std::max(first, end) - first);
    std::iota(indexes.begin(), indexes.end(), first);
    return indexes;
}

void DrawLayers(
    TIELayerSpan layers, std::span<const size_t> chosen, const QRect& page, TIEBitmap& destination, QPoint origin)
{
    const QRect target(origin, QSize(destination.Width(), destination.Height()));
    for (const size_t i : chosen)
        if (const QRect area = VisibleBounds(*layers[i], page) & target; IEIsDrawn(*layers[i]) && !area.isEmpty())
            DrawLayer(layers, i, area, destination, origin);
}

TIEBitmap Merge(
    TIELayerSpan layers, const TIndexes& chosen, const QRect& page, const QRect& area, TIEPixelFormat format)
{
    constexpr int Transparent = 0;
    const TIELayer& lowest = *layers[chosen.front()];
    // A copy keeps all bits of the pixels that nothing is drawn on.
    const bool beginsAsCopy = IsPlainImage(lowest) && IEIsDrawn(lowest) && lowest.TotalOpacity() == 1
        && !IEMaskOf(layers, chosen.front()) && lowest.Rect().toRect() == area
        && lowest.Bitmap()->PixelFormat() == format;
    TIEBitmap merged;
    if (beginsAsCopy)
        merged.AssignEx(*lowest.Bitmap());
    else if (!merged.Allocate(area.width(), area.height(), format, clWhite, Transparent))
        return merged;
    DrawLayers(layers, std::span(chosen).subspan(beginsAsCopy ? 1 : 0), page, merged, area.topLeft());
    if (const TIEImageLayer* const background = IEAsImageLayer(*layers.front())) { // the others follow its colours
        const TIEBitmap& picture = *background->Bitmap();
        merged.TakeMeaningOf(picture);
        if (!beginsAsCopy || chosen.size() > 1) {
            const QTransform toArea = background->BitmapTransform() * QTransform::fromTranslate(-area.x(), -area.y());
            merged.Change.Moved(toArea, { picture.Width(), picture.Height() }, area.size());
            merged.Change.Pixels = true;
            for (const size_t i : std::span(chosen).subspan(1))
                if (const QRect part = VisibleBounds(*layers[i], page);
                    !part.contains(area) || IEHidesPeople(layers[i]->TotalOpacity()))
                    merged.Change.ChangedPart(part.translated(-area.topLeft()));
        }
    }
    if (!merged.HasAlphaChannel(true))
        merged.RemoveAlphaChannel();
    return merged;
}

TIEPixelFormat CommonFormat(TIELayerSpan layers, const TIndexes& chosen)
{
    constexpr TIEPixelFormats Mergeable(ie8g, ie16g, ie48RGB, ieCMYK, ieCIELab);
    const TIEBitmap* const lowest = layers[chosen.front()]->Bitmap();
    const TIEPixelFormat format = lowest ? lowest->PixelFormat() : ie24RGB;
    const bool isGray = IEIsGrayFormat(format);
    const auto fits = [&](size_t index) {
        const TIEImageLayer* image = IEAsImageLayer(*layers[index]);
        return layers[index]->IsMask
            || (image && image->IsUpright() ? image->Bitmap()->PixelFormat() == format || format == ie48RGB : !isGray);
    };
    return Mergeable.Contains(format) && std::ranges::all_of(chosen, fits) ? format : ie24RGB;
}

} // namespace

QRect IEPageRect(TIELayerSpan layers)
{
    const TIELayer& lowest = *layers.front();
    const bool isPage = lowest.Bitmap() && (lowest.Width() > 1 || lowest.Height() > 1 || layers.size() == 1);
    return isPage ? IEPixelBounds(lowest.ContentBounds()) : QRect();
}

QRect IELayersRect(TIELayerSpan layers)
{
    const QRect page = IEPageRect(layers);
    QRect all = page;
    for (const auto& layer : layers.subspan(layers.front()->Bitmap() && page.isEmpty() ? 1 : 0))
        if (const QRect bounds = IEIsDrawn(*layer) ? VisibleBounds(*layer, page) : QRect(); !bounds.isEmpty())
            all |= bounds;
    return all;
}

QSize IEMaxLayerSize(TIELayerSpan layers)
{
    QSize size(0, 0);
    for (const auto& layer : layers)
        size = size.expandedTo({ layer->Width(), layer->Height() });
    return size;
}

const TIELayer* IEMaskOf(TIELayerSpan layers, size_t index)
{
    const TIELayer* const next = index + 1 < layers.size() ? layers[index + 1].get() : nullptr;
    return next && next->IsMask && next->MaskEnabled ? next : nullptr;
}

bool IEIsOnePicture(TIELayerSpan layers)
{
    return layers.size() == 1 && IsPlainImage(*layers.front()) && layers.front()->TotalOpacity() == 1;
}

bool IEIsDrawn(const TIELayer& layer)
{
    return layer.Visible && !layer.IsMask;
}

void IEDrawLayers(TIELayerSpan layers, size_t first, size_t end, TIEBitmap& destination, QPoint origin)
{
    DrawLayers(layers, IndexesFrom(first, end), IEPageRect(layers), destination, origin);
}

void IEDrawLayers(TIELayerSpan layers, TIEBitmap& destination, QPoint origin)
{
    IEDrawLayers(layers, 0, layers.size(), destination, origin);
}

TIEBitmap IEMergeLayers(TIELayerSpan layers, const QRect& area, TIEPixelFormat format)
{
    return Merge(layers, IndexesFrom(0, layers.size()), IEPageRect(layers), area, format);
}

TIEBitmap IEMergeLayers(TIELayerSpan layers, int width, int height, TIEPixelFormat format)
{
    const QRect page(0, 0, width, height);
    return Merge(layers, IndexesFrom(0, layers.size()), page, page, format);
}

TIEBitmap IEMergeLayers(TIELayerSpan layers, const QRect& area)
{
    return IEMergeLayers(layers, area, CommonFormat(layers, IndexesFrom(0, layers.size())));
}

TIEBitmap IEMergeTwoLayers(TIELayerSpan layers, size_t lower, size_t upper, const QRect& area)
{
    const TIndexes both = { lower, upper };
    return Merge(layers, both, {}, area, CommonFormat(layers, both)); // what lies beyond the page may come back on it
}

TIEBitmap IEMergeLayers(TIELayerSpan layers)
{
    const QRect page = IEPageRect(layers);
    return IEMergeLayers(layers, page.isEmpty() ? QRect(QPoint(), IELayersRect(layers).bottomRight()) : page);
}

const TIEBitmap& IELayerPixels(const TIELayer& layer, TIEBitmap& copy)
{
    const TIEImageLayer& image = *IEAsImageLayer(layer);
    const TIEBitmap& bitmap = *image.Bitmap();
    if (layer.Width() == bitmap.Width() && layer.Height() == bitmap.Height())
        return bitmap;
    copy.AssignEx(bitmap);
    const TResampleFilter usual = image.AntiAlias ? rfBilinear : rfNone;
    IEResampleBitmapInPlace(
        copy, image.UseResampleFilter ? image.ResampleFilter : usual, layer.Width(), layer.Height());
    return copy;
}
