#include "controls/layers/LayerEditing.h"

#include "controls/imageview/ImageView.h"
#include "controls/imageview/tools/ToolMarks.h"
#include "controls/layers/LayerGrips.h"
#include "controls/layers/LayerTextEditor.h"
#include "controls/layers/tools/BoxLayerTool.h"
#include "controls/layers/tools/PointsLayerTool.h"
#include "imaging/processing/engine/Proc.h"

namespace {

template <typename T> TIEMouseTool* ToolOf(TZidarUdView& view)
{
    return &view.Tool<T>();
}

constexpr std::pair<uint32_t, TIEMouseTool* (*)(TZidarUdView&)> Tools[] = {
    { mlCreateImageLayers | mlCreateShapeLayers | mlCreatePolylineLayers, ToolOf<TIEBoxLayerTool> },
    { mlCreateTextLayers, ToolOf<TIETextLayerTool> },
    { mlCreateLineLayers | mlClickCreateLineLayers, ToolOf<TIELineLayerTool> },
    { mlCreateAngleLayers | mlClickCreateAngleLayers, ToolOf<TIEAngleLayerTool> },
    { mlClickCreatePolylineLayers | mlDrawCreatePolylineLayers, ToolOf<TIEPolylineLayerTool> },
    { mlMoveLayers | mlResizeLayers | mlRotateLayers | mlEditLayerPoints, ToolOf<TIELayerTool> },
};

} // namespace

TIELayerEditing::TIELayerEditing(TZidarUdView& view)
    : QObject(&view)
    , fView(view)
    , fKnown(Present())
    , fCurrent(view.CurrentLayer().Clone(false))
{
    connect(&view, &TZidarUdView::PictureChange, this, &TIELayerEditing::FollowLayers);
    connect(&view, &TZidarUdView::DrawBackBuffer, this, &TIELayerEditing::PaintBoxes);
}

TIELayerEditing& TIELayerEditing::Of(TZidarUdView& view)
{
    auto* const known = view.findChild<TIELayerEditing*>({}, Qt::FindDirectChildrenOnly);
    return known ? *known : *new TIELayerEditing(view);
}

uint32_t TIELayerEditing::MouseInteractLayers() const
{
    return dynamic_cast<TIELayerTool*>(fView.MouseTool()) ? fInteract : 0;
}

void TIELayerEditing::SetMouseInteractLayers(uint32_t interact)
{
    const auto chosen = std::ranges::find_if(Tools, [interact](const auto& row) { return interact & row.first; });
    if (chosen != std::end(Tools))
        fView.SetMouseTool(chosen->second(fView));
    else if (MouseInteractLayers())
        fView.SetMouseTool(nullptr);
    fInteract = interact;
}

void TIELayerEditing::EditText(int index)
{
    EndTextEditing();
    const auto* const text = dynamic_cast<const TIETextLayer*>(&fView.Layer(index));
    if (!text || text->ReadOnly || text->Locked)
        return;
    connect(new TIELayerTextEditor(fView, index), &TIELayerTextEditor::Edited, this,
        [this](int edited) { Notify(edited, ielEdited); });
}

bool TIELayerEditing::IsEditingText() const
{
    return TIELayerTextEditor::OpenIn(fView);
}

void TIELayerEditing::EndTextEditing(bool keep)
{
    if (TIELayerTextEditor* editor = TIELayerTextEditor::OpenIn(fView))
        editor->Finish(keep);
}

int TIELayerEditing::Add(std::unique_ptr<TIELayer> layer)
{
    fView.SaveLayersUndo(tr("New %1 Layer").arg(IELayerKindToStr(layer->Kind())));
    const TIELayerKind kind = layer->Kind();
    int index = 0;
    {
        const QSignalBlocker quiet(this); // NewLayer comes first: the program may still show the layer before
        index = fView.LayersAdd(std::move(layer));
    }
    Q_EMIT NewLayer(index, kind);
    fView.LayersChanged();
    fView.ImageChange();
    Notify(index, ielCreated);
    Q_EMIT LayerSelectionChange();
    return index;
}

std::vector<TIELayerEditing::TKnown> TIELayerEditing::Present() const
{
    std::vector<TKnown> present;
    for (const auto& layer : fView.Layers())
        present.push_back({ layer->Id(), layer->Selected });
    return present;
}

// Commands, undo and loading change layers too, and know nothing of these events.
void TIELayerEditing::FollowLayers()
{
    const std::vector<TKnown> before = std::exchange(fKnown, Present()), now = fKnown;
    const TIELayer& current = fView.CurrentLayer();
    const bool isSame = fCurrent->Id() == current.Id() && static_cast<const TIELayerProperties&>(*fCurrent) == current
        && fCurrent->HasSameContent(current);
    if (!isSame)
        fCurrent = current.Clone(false);
    if (now == before) {
        const auto* const tool = dynamic_cast<TIELayerTool*>(fView.MouseTool());
        if (!isSame && !(tool && tool->IsChanging()))
            Notify(fView.LayersCurrent(), ielAction);
        return;
    }
    FollowOrder(before);
    const auto selectedIn = [](const std::vector<TKnown>& list, uint64_t id) {
        return std::ranges::find(list, TKnown { id, true }) != list.end();
    };
    for (int i = 0; i < int(now.size()); ++i)
        if (const auto [id, selected] = now[size_t(i)]; selected != selectedIn(before, id))
            Notify(i, selected ? ielSelected : ielDeselected);
    Q_EMIT LayerSelectionChange();
}

void TIELayerEditing::FollowOrder(const std::vector<TKnown>& before)
{
    const std::vector<TKnown> now = fKnown;
    const auto firstMissing = [](const std::vector<TKnown>& of, const std::vector<TKnown>& in) {
        const auto found = std::ranges::find_if(
            of, [&](TKnown layer) { return std::ranges::find(in, layer.Id, &TKnown::Id) == in.end(); });
        return found == of.end() ? -1 : int(found - of.begin());
    };
    const int removed = firstMissing(before, now), added = firstMissing(now, before);
    if (removed >= 0)
        Notify(removed, ielRemoved);
    if (added >= 0)
        Notify(added, ielCreated);
    if (removed < 0 && added < 0 && !std::ranges::equal(before, now, {}, &TKnown::Id, &TKnown::Id))
        Notify(fView.LayersCurrent(), ielArranged);
}

void TIELayerEditing::PaintBoxes(QPainter& painter) const
{
    if (!Options.LayersDrawBox)
        return;
    painter.save();
    for (const auto& layer : TIELayerSpan(fView.Layers()).subspan(1))
        if (layer->Visible && layer->VisibleBox)
            IEPaintOutline(painter, IELayerBox(*layer, fView.PageToView()), Qt::DotLine);
    painter.restore();
}
