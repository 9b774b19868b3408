// Undo of what adds, removes, arranges or replaces layers. Pixels that the edit leaves alone are not copied.
#include "imaging/view/View.h"

#include "imaging/processing/engine/Proc.h"

#include <unordered_set>

namespace {

void ExchangeContents(TIELayer& first, TIELayer& second)
{
    auto &one = static_cast<TIEImageLayer&>(first), &other = static_cast<TIEImageLayer&>(second);
    TIEImageLayer spare;
    spare.TakeOver(one);
    one.TakeOver(other);
    other.TakeOver(spare);
    std::swap(one.Guid, other.Guid);
}

} // namespace

class TIEView::TLayersStep : public TIEUndoStep
{
public:
    TLayersStep(TIEView& view, const std::vector<int>& changing)
        : fView(view)
        , fCurrent(view.CurrentLayer().Id())
    {
        for (int i = 0; i < view.LayersCount(); ++i) {
            const bool changes = std::ranges::count(changing, i) > 0;
            fOther.push_back(view.Layer(i).Clone(changes));
            if (!changes)
                fShared.insert(view.LayerId(i));
        }
    }

    TLayersStep(const TLayersStep& other)
        : fView(other.fView)
        , fCurrent(other.fCurrent)
        , fShared(other.fShared)
    {
        for (const auto& layer : other.fOther)
            fOther.push_back(layer->Clone());
    }

    std::unique_ptr<TIEUndoStep> Clone() const override { return std::make_unique<TLayersStep>(*this); }

    void Exchange() override
    {
        const bool bringsPixels = !Bitmaps().empty();
        const uint64_t current = fView.CurrentLayer().Id();
        for (const auto& layer : fOther)
            if (TIEBitmap* present = fView.LayerBitmap(layer->Id());
                present && layer->Bitmap() && fShared.contains(layer->Id()))
                *layer->Bitmap() = std::move(*present);
        TIELayerList& layers = fView.fLayers;
        if (layers.front()->Bitmap() && fOther.front()->Bitmap()) { // hub and engine work on that very bitmap
            ExchangeContents(*layers.front(), *fOther.front());
            layers.front().swap(fOther.front());
        }
        layers.swap(fOther);
        fView.SetLayersCurrent(fView.LayerIndexOf(std::exchange(fCurrent, current)));
        if (bringsPixels)
            fView.Update();
        fView.LayersChanged();
    }

    std::vector<TIEBitmap*> Bitmaps() override
    {
        std::vector<TIEBitmap*> bitmaps;
        for (const auto& layer : fOther)
            if (layer->Bitmap() && !layer->Bitmap()->IsEmpty())
                bitmaps.push_back(layer->Bitmap());
        return bitmaps;
    }

private:
    TIEView& fView;
    uint64_t fCurrent;
    TIELayerList fOther;
    std::unordered_set<uint64_t> fShared; // their pixels are the same in both lists, and always with the view
};

std::unique_ptr<TIEUndoStep> TIEView::RememberLayers(const std::vector<int>& changing)
{
    return std::make_unique<TLayersStep>(*this, changing);
}

bool TIEView::SavesLayersUndo()
{
    return (LayerOptions & loAutoUndoChangesByUser) && Proc().AutoUndo;
}

void TIEView::SaveLayersUndo(const QString& caption, const std::vector<int>& changing, int operation)
{
    if (SavesLayersUndo())
        Proc().SaveUndoStep(caption, ieuObjectsAndLayers, operation, RememberLayers(changing));
}
