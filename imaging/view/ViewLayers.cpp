// The list of layers in a view.
#include "imaging/view/View.h"

uint64_t TIEView::LayerId(int index) const
{
    return index >= 0 && index < LayersCount() ? fLayers[size_t(index)]->Id() : 0;
}

TIEBitmap* TIEView::LayerBitmap(uint64_t id)
{
    for (const auto& layer : fLayers)
        if (layer->Id() == id)
            return layer->Bitmap();
    return nullptr;
}

void TIEView::SetLayersCurrent(int index)
{
    fCurrentLayer = std::clamp(index, 0, LayersCount() - 1);
    fBitmap = fLayers[size_t(fCurrentLayer)]->Bitmap();
    if (!fBitmap) {
        fCurrentLayer = 0;
        fBitmap = fLayers.front()->Bitmap();
    }
    ImageChange();
}

void TIEView::LayersClear(bool clearLayer0)
{
    fBitmap = fLayers.front()->Bitmap();
    fCurrentLayer = 0;
    fLayers.resize(1);
    if (clearLayer0) {
        static_cast<TIELayerProperties&>(*fLayers.front()) = {};
        fBitmap->FreeImage();
        fBitmap->ColorProfile.reset();
    }
    ImageChange();
}

void TIEView::PlaceLayers(TIELayerList layers, bool replace, int width, int height)
{
    if (layers.empty())
        return;
    TIELayer& lowest = *layers.front();
    const bool hasOtherSize = lowest.Width() != width || lowest.Height() != height;
    if (lowest.PosX != 0 || lowest.PosY != 0 || (replace && hasOtherSize)) {
        TIEBitmap background;
        background.Allocate(width, height, ie24RGB, clWhite);
        layers.insert(layers.begin(), std::make_unique<TIEImageLayer>(std::move(background)));
        layers.front()->Locked = true;
    }
    auto next = layers.begin();
    if (replace) {
        // Layer 0 itself stays: hub and engine work on its bitmap.
        LayersClear(true);
        static_cast<TIELayerProperties&>(*fLayers.front()) = **next;
        fBitmap->SwitchTo(*(*next)->Bitmap());
        fBitmap->ColorProfile = (*next)->Bitmap()->ColorProfile;
        ++next;
    }
    fLayers.insert(fLayers.end(), std::make_move_iterator(next), std::make_move_iterator(layers.end()));
    SetLayersCurrent(replace ? 0 : LayersCount() - 1);
}
