#include "controls/layers/LayerChange.h"

#include "imaging/layers/AngleLayer.h"
#include "imaging/layers/LineLayer.h"
#include "imaging/layers/PolylineLayer.h"
#include "imaging/layers/ShapeLayer.h"
#include "imaging/layers/TextLayer.h"
#include "imaging/processing/engine/Proc.h"
#include "imaging/view/View.h"

namespace {

template <typename... Records> void AssignRecords(TIELayer& to, const TIELayer& from)
{
    const auto assign = []<typename Record>(Record* target, const Record* source) {
        if (target && source)
            *target = *source;
    };
    static_cast<TIELayerProperties&>(to) = from;
    (assign(dynamic_cast<Records*>(&to), dynamic_cast<const Records*>(&from)), ...);
}

TIELayerList StateOf(const TIEView& view)
{
    TIELayerList state;
    for (const auto& layer : view.Layers())
        state.push_back(layer->Clone(false));
    return state;
}

} // namespace

TIELayerChange::TIELayerChange(TIEView& view)
    : fView(view)
    , fBefore(StateOf(view))
{ }

const TIELayer* TIELayerChange::Before(const TIELayer& layer) const
{
    const auto found = std::ranges::find(fBefore, layer.Id(), &TIELayer::Id);
    return found == fBefore.end() ? nullptr : found->get();
}

void TIELayerChange::PutBack(const TIELayerList& state)
{
    for (const auto& layer : state)
        if (const int index = fView.LayerIndexOf(layer->Id()); index >= 0)
            AssignRecords<TIEImageLayerContent, TIEShapeLayerContent, TIELineLayerContent, TIEPolylineLayerContent,
                TIETextLayerContent, TIEAngleLayerContent>(fView.Layer(index), *layer);
}

void TIELayerChange::Revert()
{
    PutBack(fBefore);
}

bool TIELayerChange::Commit(const QString& caption)
{
    const auto shown = qScopeGuard([this] { fView.LayersChanged(); });
    const auto isSame = [this](const std::unique_ptr<TIELayer>& layer) {
        const TIELayer* const before = Before(*layer);
        return !before || (static_cast<const TIELayerProperties&>(*before) == *layer && before->HasSameContent(*layer));
    };
    if (std::ranges::all_of(fView.Layers(), isSame))
        return false;
    TIELayerList after = StateOf(fView);
    if ((fView.LayerOptions & loAutoUndoChangesByUser) && fView.Proc().AutoUndo) {
        Revert();
        fView.Proc().SaveUndo(caption, ieuLayer, true, ieopUnknown);
        PutBack(after);
    }
    fBefore = std::move(after);
    fView.ImageChange();
    return true;
}

void IEMakeLayerCurrent(TIEView& view, int index)
{
    if (std::max(index, 0) != view.LayersCurrent())
        view.SetLayersCurrent(index);
}

TColor& IEOutlineColor(TIELayer& layer)
{
    return layer.Kind() == ielkLine ? static_cast<TIELineLayer&>(layer).LineColor : layer.BorderColor;
}

int& IEOutlineWidth(TIELayer& layer)
{
    return layer.Kind() == ielkLine ? static_cast<TIELineLayer&>(layer).LineWidth : layer.BorderWidth;
}

bool IESupportsFill(const TIELayer& layer)
{
    return layer.Kind() != ielkImage;
}

bool IESupportsGradient(const TIELayer& layer)
{
    return IESupportsFill(layer) && layer.Kind() != ielkLine;
}

QString IELayerKindToStr(TIELayerKind kind)
{
    return QStringList { "Image", "Shape", "Line", "Polyline", "Text", "Angle" }.value(kind);
}

QStringList IELayerOperationNames()
{
    return { "Normal", "Add (Additive)", "Sub (Difference)", "Div", "Mul", "OR", "AND", "XOR", "MAX (Lighten)",
        "MIN (Darken)", "Average", "Screen", "Negation", "Exclusion", "Overlay", "Hard Light", "Soft Light", "XFader",
        "Color Edge", "Color Burn", "Inverse Color Dodge", "Inverse Color Burn", "Soft Dodge", "Soft Burn", "Reflect",
        "Glow", "Freeze", "Eat", "Subtractive", "Interpolation", "Stamp", "Red", "Green", "Blue", "Hue", "Saturation",
        "Color", "Luminosity" };
}
