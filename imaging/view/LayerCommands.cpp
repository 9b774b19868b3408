// What changes layers: placing, converting and merging them.
#include "imaging/view/View.h"

#include "imaging/layers/LayerRendering.h"
#include "imaging/layers/TextLayer.h"
#include "imaging/processing/engine/Proc.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/view/SelectedPixels.h"

#include <cmath>

namespace {

// To whole pixels of the page, so that nothing moves.
void CropToVisible(TIEImageLayer& layer)
{
    const QTransform toPage = layer.BitmapTransform();
    const QRectF onPage = IEPixelBounds(toPage.mapRect(QRectF(layer.Bitmap()->AutoCrop(0, false))));
    const QRect kept = toPage.inverted().mapRect(onPage).toRect();
    if (layer.Bitmap()->Crop(kept.left(), kept.top(), kept.right(), kept.bottom()))
        layer.SetRect(onPage);
}

} // namespace

void TIEView::ChangeLayers(int index, const QString& caption, const std::function<void(TIELayer&)>& change)
{
    const std::vector<int> indexes = LayersNamedBy(index);
    if (indexes.empty())
        return;
    if (SavesLayersUndo())
        Proc().SaveUndo(caption, ieuLayer, true, ieopUnknown);
    for (const int i : indexes)
        change(Layer(i));
    LayersChanged();
}

void TIEView::LayersMoveTo(int index, double x, double y)
{
    const QRect page = IEPageRect(fLayers);
    const QPointF middle = QRectF(page.isEmpty() ? LayersRect() : page).center();
    ChangeLayers(index, QStringLiteral("Move Layer"), [&](TIELayer& layer) {
        layer.PosX = x == LayerPosCenter ? std::floor(middle.x() - layer.Rect().width() / 2) : x;
        layer.PosY = y == LayerPosCenter ? std::floor(middle.y() - layer.Rect().height() / 2) : y;
    });
}

void TIEView::LayersRestoreAspectRatio(int index)
{
    ChangeLayers(index, QStringLiteral("Restore Aspect Ratio"), &TIELayer::RestoreAspectRatio);
}

void TIEView::LayersSizeToText(int index)
{
    ChangeLayers(index, QStringLiteral("Size to Fit"), [](TIELayer& layer) {
        if (auto* text = dynamic_cast<TIETextLayer*>(&layer))
            text->SizeToText();
    });
}

bool TIEView::LayersCropped() const
{
    return std::ranges::all_of(fLayers, [](const auto& layer) { return layer->Cropped; });
}

void TIEView::SetLayersCropped(bool cropped)
{
    for (const auto& layer : fLayers)
        layer->Cropped = cropped;
    LayersChanged();
}

int TIEView::LayersCreateFromSelection()
{
    const TIEImageLayer* const source = IEAsImageLayer(CurrentLayer());
    if (!Selected() || !source || fBitmap->IsEmpty())
        return -1;
    const QRect box = IESelectedBox(*fBitmap, fSelection);
    auto layer = std::make_unique<TIEImageLayer>(IECopySelected(*fBitmap, fSelection, box, clWhite));
    layer->Rotate = source->Rotate;
    layer->Flip = source->Flip;
    const QSizeF size(box.width() * source->Rect().width() / fBitmap->Width(),
        box.height() * source->Rect().height() / fBitmap->Height());
    const QPointF middle = source->BitmapTransform().map(QRectF(box).center());
    layer->SetRect({ (middle - QRectF({}, size).center()).toPoint(), size == box.size() ? QSizeF(0, 0) : size });
    SaveLayersUndo(QStringLiteral("Create Layer"));
    return LayersAdd(std::move(layer));
}

void TIEView::LayersConvertToImageLayer(int index, double quality, bool cropAlpha)
{
    std::vector<std::pair<int, std::unique_ptr<TIEImageLayer>>> converted;
    for (const int i : LayersNamedBy(index))
        if (Layer(i).Kind() != ielkImage)
            converted.emplace_back(i, IERasterizeLayer(Layer(i), quality, false));
    if (converted.empty())
        return;
    SaveLayersUndo(QStringLiteral("Convert to Image Layer"));
    for (auto& [i, layer] : converted) {
        if (cropAlpha && layer->Bitmap()->HasAlphaChannel(true))
            CropToVisible(*layer);
        ReplaceLayer(i, std::move(layer));
    }
    LayersChanged();
    Update();
}

void TIEView::LayersMerge(int first, int second, bool saveUndo)
{
    const int lower = std::min(first, second), upper = std::max(first, second);
    if (lower < 0 || lower == upper || upper >= LayersCount() || Layer(lower).IsMask)
        return;
    const bool isOwnMask = Layer(upper).IsMask;
    if (isOwnMask && upper != lower + 1)
        return;
    const QRect page = IEPageRect(fLayers);
    QRect area = IEPixelBounds(Layer(lower).Bounds()) | (isOwnMask ? QRect() : IEPixelBounds(Layer(upper).Bounds()));
    if (lower == 0 && !page.isEmpty())
        area = page;
    if (area.isEmpty())
        return;
    TIEBitmap pixels = IEMergeTwoLayers(fLayers, size_t(lower), size_t(upper), area);
    IECheckMemory(!pixels.IsEmpty());
    if (saveUndo)
        SaveLayersUndo(QStringLiteral("Merge Layers"), LayersNamedBy(AllLayers));
    LockUpdate();
    LayersRemoveEx(upper, false);
    if (lower + 1 < LayersCount() && Layer(lower + 1).IsMask)
        LayersRemoveEx(lower + 1, false);
    const TIERenderOperation operation = Layer(lower).Operation;
    PutMerged(lower, std::move(pixels), area.topLeft());
    Layer(lower).Operation = operation;
    UnlockUpdate();
}

void TIEView::LayersMergeAll(bool alphaCompositing, bool saveUndo)
{
    if (IEIsOnePicture(fLayers) || LayersRect().isEmpty())
        return;
    TIEBitmap pixels;
    LayersSaveMergedTo(pixels);
    if (!alphaCompositing)
        pixels.RemoveAlphaChannel(true, Background());
    if (saveUndo)
        SaveLayersUndo(QStringLiteral("Merge Layers"), LayersNamedBy(AllLayers));
    LockUpdate();
    LayersClear(false);
    PutMerged(0, std::move(pixels), {});
    UnlockUpdate();
}

void TIEView::PutMerged(int index, TIEBitmap pixels, QPoint at)
{
    const TIELayer& before = Layer(index);
    auto merged = std::make_unique<TIEImageLayer>(std::move(pixels));
    merged->Guid = before.Guid;
    merged->Name = before.Name;
    merged->Locked = before.Locked;
    merged->Cropped = before.Cropped;
    merged->SetRect({ at, QSizeF(0, 0) });
    ReplaceLayer(index, std::move(merged));
    Deselect();
    SetLayersCurrent(index);
    const QRectF parts = fBitmap->Change.Parts; // those that lay below others
    fBitmap->Changed();
    fBitmap->Change.Parts = parts;
}

void TIEView::LayersSaveMergedTo(TIEBitmap& destination) const
{
    const QRect area = LayersRect();
    TIEBitmap merged = area.isEmpty() ? TIEBitmap() : IEMergeLayers(fLayers, area);
    IECheckMemory(area.isEmpty() || !merged.IsEmpty());
    destination.SwitchTo(merged);
    destination.TakeMeaningOf(merged);
}

void TIEView::LayersDrawTo(TIEBitmap& destination, bool adjustBitmap) const
{
    if (adjustBitmap)
        LayersSaveMergedTo(destination);
    else
        IEDrawLayers(fLayers, destination);
}
