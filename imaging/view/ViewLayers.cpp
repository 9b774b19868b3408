// The list of layers in a view: what is in it, in which order, and what is selected.
#include "imaging/view/View.h"

#include "imaging/io/hub/IO.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <unordered_set>

uint64_t TIEView::LayerId(int index) const
{
    return index >= 0 && index < LayersCount() ? fLayers[size_t(index)]->Id() : 0;
}

TIEBitmap* TIEView::LayerBitmap(uint64_t id)
{
    const int index = LayerIndexOf(id);
    return index < 0 ? nullptr : Layer(index).Bitmap();
}

int TIEView::LayerIndexOf(uint64_t id) const
{
    const auto found = std::ranges::find(fLayers, id, &TIELayer::Id);
    return found == fLayers.end() ? -1 : int(found - fLayers.begin());
}

const TIEBitmap& TIEView::BackgroundBitmap() const
{
    return fLayers.front()->Bitmap() ? *fLayers.front()->Bitmap() : fNoBitmap;
}

void TIEView::SetLayersCurrent(int index)
{
    fCurrentLayer = std::clamp(index, 0, LayersCount() - 1);
    TIEBitmap* const own = CurrentLayer().Bitmap();
    TIEBitmap* const bitmap = own ? own : Layer(0).Bitmap() ? Layer(0).Bitmap() : &fNoBitmap;
    if (std::exchange(fBitmap, bitmap) != bitmap && Selected()) // it was made for the other bitmap
        Deselect();
    fBitmap->Owner = fAsOwner;
    TellListeners();
}

void TIEView::Update()
{
    for (const auto& layer : fLayers)
        layer->Update();
}

void TIEView::LayersChanged()
{
    if (UpdateLocked())
        return;
    TIEView::Update();
    ShowLayers();
    if (OnLayersChange)
        OnLayersChange();
}

std::vector<int> TIEView::LayersNamedBy(int index) const
{
    std::vector<int> indexes;
    for (int i = 0; i < LayersCount(); ++i)
        if (index == i || index == AllLayers || (index == SelectedLayers && fLayers[size_t(i)]->Selected))
            indexes.push_back(i);
    return indexes;
}

// ---- Adding and removing

void TIEView::AppendLayers(TIELayerList layers)
{
    std::unordered_set<uint64_t> ids;
    for (const auto& layer : fLayers)
        ids.insert(layer->Id());
    for (auto& layer : layers) {
        while (layer->Guid.isNull() || !ids.insert(layer->Id()).second)
            layer->Guid = QUuid::createUuid();
        if (fIO && fIO->Params().DpiX > 0)
            layer->RulerDpi = fIO->Params().DpiX;
        fLayers.push_back(std::move(layer));
    }
}

int TIEView::LayersAdd(std::unique_ptr<TIELayer> layer, bool select)
{
    TIELayerList one;
    one.push_back(std::move(layer));
    AppendLayers(std::move(one));
    SetLayersCurrent(LayersCount() - 1);
    if (select)
        SelectOnly(fCurrentLayer);
    LayersChanged();
    return fCurrentLayer;
}

int TIEView::LayersAddEx(TIELayerKind kind, const QRect& rect, const TIEBitmap* source, bool select, bool saveUndo)
{
    std::unique_ptr<TIELayer> layer = TIELayer::Make(kind);
    if (source && layer->Bitmap())
        layer->Bitmap()->AssignEx(*source);
    if (!rect.isEmpty())
        layer->SetRect(rect);
    else
        layer->PosX = rect.x(), layer->PosY = rect.y();
    if (saveUndo)
        SaveLayersUndo(QStringLiteral("Add Layer"));
    return LayersAdd(std::move(layer), select);
}

std::vector<int> TIEView::LayersRemovedWith(int index) const
{
    const std::vector<int> named = LayersNamedBy(index);
    std::vector<int> indexes;
    for (int i = 1; i < LayersCount(); ++i) {
        const bool followsItsLayer = fLayers[size_t(i)]->IsMask && !indexes.empty() && indexes.back() == i - 1
            && !fLayers[size_t(i - 1)]->IsMask;
        if (followsItsLayer || std::ranges::binary_search(named, i))
            indexes.push_back(i);
    }
    return indexes;
}

void TIEView::LayersRemoveEx(int index, bool saveUndo)
{
    const std::vector<int> indexes = LayersRemovedWith(index);
    if (indexes.empty())
        return;
    if (saveUndo)
        SaveLayersUndo(QStringLiteral("Remove Layer"), indexes);
    const uint64_t current = CurrentLayer().Id();
    TIELayerList removed; // they live until nobody looks at their bitmaps any more
    for (const int i : indexes)
        removed.push_back(std::move(fLayers[size_t(i)]));
    std::erase(fLayers, nullptr);
    const int kept = LayerIndexOf(current);
    SetLayersCurrent(kept >= 0 ? kept : indexes.front() - 1);
    LayersChanged();
}

void TIEView::LayersClear(bool clearLayer0)
{
    TIELayerList removed = std::exchange(fLayers, {});
    fLayers.push_back(
        clearLayer0 && !removed.front()->Bitmap() ? TIELayer::Make(ielkImage) : std::move(removed.front()));
    if (clearLayer0) {
        TIEImageLayer empty;
        static_cast<TIEImageLayer&>(Layer(0)).TakeOver(empty);
    }
    SetLayersCurrent(0);
    Update();
}

void TIEView::ClearAll()
{
    LayersClear(true);
    Blank();
}

// An image layer 0 stays the same object: hub and engine work on its bitmap.
void TIEView::ReplaceLayer(int index, std::unique_ptr<TIELayer> layer)
{
    if (index == 0 && layer->Bitmap() && Layer(0).Bitmap())
        static_cast<TIEImageLayer&>(Layer(0)).TakeOver(static_cast<TIEImageLayer&>(*layer));
    else
        fLayers[size_t(index)].swap(layer);
    SetLayersCurrent(fCurrentLayer);
}

void TIEView::PlaceLayers(TIELayerList layers, bool replace, int width, int height)
{
    if (layers.empty())
        return;
    TIELayer& lowest = *layers.front();
    const bool hasOtherSize = lowest.Width() != width || lowest.Height() != height;
    if (lowest.PosX != 0 || lowest.PosY != 0 || (replace && hasOtherSize)) {
        TIEBitmap background;
        IECheckMemory(background.Allocate(width, height, ie24RGB, clWhite, 0) || width < 1 || height < 1);
        layers.insert(layers.begin(), std::make_unique<TIEImageLayer>(std::move(background)));
        layers.front()->Locked = true;
    }
    if (replace) {
        LayersClear(true);
        ReplaceLayer(0, std::move(layers.front()));
        layers.erase(layers.begin());
    }
    AppendLayers(std::move(layers));
    SetLayersCurrent(replace ? 0 : LayersCount() - 1);
    Update();
}

// ---- Order

void TIEView::LayersArrange(int index, TIELayerArrangement where)
{
    // A layer and its mask move as one.
    struct TGroup
    {
        std::vector<size_t> Members;
        bool Moves;
    };
    std::vector<TGroup> groups;
    const std::vector<int> moving = LayersNamedBy(index);
    size_t fixed = 1;
    while (fixed < fLayers.size() && fLayers[fixed]->IsMask)
        ++fixed;
    for (size_t i = fixed; i < fLayers.size(); ++i) {
        if (!fLayers[i]->IsMask)
            groups.push_back({ {}, std::ranges::binary_search(moving, int(i)) });
        groups.back().Members.push_back(i);
    }
    const bool upwards = where == ielaBringToFront || where == ielaBringForward;
    if (upwards)
        std::ranges::reverse(groups);
    if (std::ranges::is_partitioned(groups, &TGroup::Moves))
        return;
    SaveLayersUndo(QStringLiteral("Arrange Layers"));
    if (where == ielaBringToFront || where == ielaSendToBack)
        std::ranges::stable_partition(groups, &TGroup::Moves);
    else
        for (size_t i = 1; i < groups.size(); ++i)
            if (groups[i].Moves && !groups[i - 1].Moves)
                std::swap(groups[i], groups[i - 1]);
    if (upwards)
        std::ranges::reverse(groups);

    const uint64_t current = CurrentLayer().Id();
    TIELayerList ordered;
    for (const TGroup& group : groups)
        for (const size_t member : group.Members)
            ordered.push_back(std::move(fLayers[member]));
    std::ranges::move(ordered, fLayers.begin() + qsizetype(fixed));
    SetLayersCurrent(LayerIndexOf(current));
    LayersChanged();
}

// ---- Selection

void TIEView::SelectOnly(int index)
{
    for (int i = 0; i < LayersCount(); ++i)
        Layer(i).Selected = i == index;
}

void TIEView::LayersSelect(int index, bool add)
{
    if (!add)
        SelectOnly(-1);
    for (const int i : LayersNamedBy(index)) {
        if (!Layer(i).Selectable || (index == AllLayers && i == 0))
            continue;
        Layer(i).Selected = true;
        for (const auto& other : fLayers)
            other->Selected |= other->GroupIndex != 0 && other->GroupIndex == Layer(i).GroupIndex;
        if (i != fCurrentLayer)
            SetLayersCurrent(i);
    }
    LayersChanged();
}

void TIEView::LayersDeselectAll()
{
    SelectOnly(-1);
    LayersChanged();
}

int TIEView::LayersSelCount(bool includeBackground) const
{
    return int(LayersNamedBy(SelectedLayers).size()) - (!includeBackground && fLayers.front()->Selected);
}

int TIEView::FirstSelectedLayer() const
{
    const std::vector<int> selected = LayersNamedBy(SelectedLayers);
    return selected.empty() ? -1 : selected.front();
}
