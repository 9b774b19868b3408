#include "editor/layers/LayerCommands.h"

#include "controls/commands/Messages.h"
#include "controls/layers/LayerPropertiesDialog.h"
#include "editor/tools/ToolSwitch.h"
#include "imaging/view/Clipboard.h"

namespace {

bool HasSelectedLayers(const TZidarUdView& view)
{
    return view.LayersSelCount() > 0;
}

} // namespace

void DeselectPixelsAndLayers(TZidarUdView& view)
{
    view.Deselect();
    view.LayersDeselectAll();
}

std::function<void()> TLayerCommands::Editing(TEdit edit)
{
    return [this, edit] {
        fFrame.Document().EndEditing();
        fFrame.EditCurrentLayer({}, [&](TZidarUdProc&) { edit(fFrame.View()); });
    };
}

TCondition TLayerCommands::OfView(std::function<bool(TZidarUdView&)> condition) const
{
    return [this, condition] { return fFrame.HasDocument() && condition(fFrame.View()); };
}

void TLayerCommands::AddTools()
{
    constexpr uint32_t Selecting = mlMoveLayers | mlResizeLayers | mlRotateLayers;
    const struct
    {
        const char* Name;
        QString Text;
        const char* Icon;
        uint32_t Interact;
        TIEShape Shape = iesRectangle;
    } rows[] = {
        { TToolSwitch::SelectLayersButton, tr("Select Layers"), "edit-select", Selecting },
        { "NewPolylineLayerButton", tr("New Polyline Layer"), "draw-polyline", mlClickCreatePolylineLayers },
        { "NewLineLayerButton", tr("New Line Layer"), "draw-line", mlClickCreateLineLayers },
        { "NewRectangleLayerButton", tr("New Rectangle Layer"), "draw-rectangle", mlCreateShapeLayers },
        { "NewCircleLayerButton", tr("New Circle Layer"), "draw-circle", mlCreateShapeLayers, iesEllipse },
        { "NewTextLayerButton", tr("New Text Layer"), "draw-text", mlCreateTextLayers },
        { "NewAngleLayerButton", tr("New Angle Layer"), "tool-measure", mlClickCreateAngleLayers },
    };
    for (const auto& row : rows) {
        const auto apply = [interact = row.Interact, shape = row.Shape](TZidarUdView& view) {
            view.SetMouseInteractGeneral(miScroll);
            TIELayerEditing& editing = TIELayerEditing::Of(view);
            editing.Options.DefaultLayerShape = shape;
            editing.SetMouseInteractLayers(interact);
        };
        fTools.Add({ .Name = row.Name,
            .Text = row.Text,
            .Icon = row.Icon,
            .Apply = apply,
            .ShowsPanel = true,
            .AllowsNavigator = row.Interact == Selecting,
            .Begin = DeselectPixelsAndLayers });
    }
}

void TLayerCommands::AddClipboardCommands()
{
    const auto cut = [this](TZidarUdView& view) {
        view.Proc().CutToClipboard(iecpLayer);
        OfferPaste(true);
    };
    const auto paste = [this](TZidarUdView& view) {
        fTools.ShowLayers(); // else it could be neither moved nor seen to be a layer
        view.Proc().PasteFromClipboard(iecpLayer);
        OfferPaste(true);
    };
    fFrame.Commands().Add({
        { "Cut2", tr("Cut"), "edit-cut", { Qt::CTRL | Qt::SHIFT | Qt::Key_X }, Editing(cut),
            OfView(HasSelectedLayers) },
        { "Copy2", tr("Copy"), "edit-copy", { Qt::CTRL | Qt::SHIFT | Qt::Key_C }, [this] { Copy2Click(); },
            OfView(HasSelectedLayers) },
        { "Paste3", tr("Paste"), "edit-paste", { Qt::CTRL | Qt::SHIFT | Qt::Key_V }, Editing(paste),
            OfView([this](auto&) { return fOffersPaste; }) },
        { "CreateLayer1", tr("Create Layer"), "list-add", { Qt::CTRL | Qt::SHIFT | Qt::Key_J },
            [this] { CreateLayer1Click(); }, OfView(&TIEView::Selected) },
        { "DeleteLayer1", tr("Delete Layer"), "edit-delete", { Qt::Key_Delete }, [this] { DeleteLayerButtonClick(); },
            OfView(HasSelectedLayers) },
    });
}

void TLayerCommands::AddCommands()
{
    const TCondition& open = fFrame.HasDocument;
    const TCondition aboveImage = OfView([](TZidarUdView& view) { return view.LayersCurrent() > 0; });
    const auto arrange = [this](TIELayerArrangement where) {
        return Editing([where](TZidarUdView& view) { view.LayersArrange(TIEView::SelectedLayers, where); });
    };
    const auto onCurrent = [this](void (TIEView::*command)(int)) {
        return Editing([command](TZidarUdView& view) { (view.*command)(view.LayersCurrent()); });
    };
    const auto selectAll = [this] {
        if (!TIELayerEditing::Of(fFrame.View()).MouseInteractLayers()) // only they show what is selected
            fTools.Choose(TToolSwitch::SelectLayersButton);
        fFrame.View().LayersSelectAll();
    };
    fFrame.Commands().Add({
        { "LayerMergeAll1", tr("Merge All"), "merge", { Qt::CTRL | Qt::Key_M },
            Editing([](TZidarUdView& view) { view.LayersMergeAll(); }), open },
        { "BringtoFront1", tr("Bring to Front"), "object-order-front", {}, arrange(ielaBringToFront), open },
        { "BringForward1", tr("Bring Forward"), "object-order-raise", {}, arrange(ielaBringForward), open },
        { "SendBackward1", tr("Send Backward"), "object-order-lower", {}, arrange(ielaSendBackward), open },
        { "SendtoBack1", tr("Send to Back"), "object-order-back", {}, arrange(ielaSendToBack), open },
        { "LayerSizetoFit1", tr("Size to Fit"), "", {}, onCurrent(&TIEView::LayersSizeToText),
            OfView([](TZidarUdView& view) { return view.CurrentLayer().Kind() == ielkText; }) },
        { "LayerRestoreAspectRatio1", tr("Restore Aspect Ratio"), "", {}, onCurrent(&TIEView::LayersRestoreAspectRatio),
            aboveImage },
        { "LayerCenterLayer1", tr("Center Layer"), "align-horizontal-center", {}, onCurrent(&TIEView::LayersCenter),
            aboveImage },
        { "ConverttoImageLayer1", tr("Convert to Image Layer"), "", {}, [this] { ConverttoImageLayer1Click(); }, open },
        { "SelectAll2", tr("Select All"), "edit-select-all", { Qt::CTRL | Qt::SHIFT | Qt::Key_A }, selectAll, open },
        { "Deselect2", tr("Deselect All"), "edit-select-none", { Qt::CTRL | Qt::SHIFT | Qt::Key_D },
            [this] { fFrame.View().LayersDeselectAll(); }, open },
        { "Properties1", tr("Properties"), "document-properties", { Qt::ALT | Qt::Key_Return, Qt::ALT | Qt::Key_Enter },
            [this] {
                fFrame.Document().EndEditing();
                ShowLayerPropertiesDialog(fFrame.View());
            },
            open },
    });
}

void TLayerCommands::AddMenus()
{
    TCommands& commands = fFrame.Commands();
    commands.AddMenu({ "Arrange1", tr("Arrange"), "",
        { "BringtoFront1", "BringForward1", "SendBackward1", "SendtoBack1" }, fFrame.HasDocument });
    commands.AddMenu({ "Layer2", tr("Layer"), "",
        { "Cut2", "Copy2", "Paste3", "", "CreateLayer1", "DeleteLayer1", "", "Arrange1", "ConverttoImageLayer1", "",
            "SelectAll2", "Deselect2", "", "Properties1" } });
}

void TLayerCommands::Copy2Click()
{
    fFrame.View().Proc().CopyToClipboard(iecpLayer);
    OfferPaste(true);
}

void TLayerCommands::CreateLayer1Click()
{
    if (!fFrame.View().Selected()) {
        ShowInformation(&fFrame.Window(), tr("Create Layer"), tr("Please select an area first"));
        return;
    }
    if (!fFrame.View().CurrentLayer().Bitmap()) // then the selection is one of the background
        fFrame.Document().ChooseBackground();
    int index = -1;
    Editing([&index](TZidarUdView& view) { index = view.LayersCreateFromSelection(); })();
    if (index < 0)
        return;
    fTools.Choose(TToolSwitch::SelectLayersButton);
    fFrame.View().LayersSelect(index);
    Copy2Click();
}

void TLayerCommands::DeleteLayerButtonClick()
{
    const int saved = fFrame.Document().SavedUndoCount();
    Editing([&](TZidarUdView& view) {
        view.LayersRemove(TIEView::SelectedLayers);
        if (fFrame.Document().SavedUndoCount() != saved)
            view.Proc().SetUndoCaption(0, {});
    })();
    fTools.Choose(TToolSwitch::SelectLayersButton);
    OfferPaste(false);
}

void TLayerCommands::ConverttoImageLayer1Click()
{
    Editing([](TZidarUdView& view) {
        view.LayersConvertToImageLayer(view.LayersCurrent(), view.CurrentLayer().Kind() == ielkText ? 1 : 2, false);
    })();
}
