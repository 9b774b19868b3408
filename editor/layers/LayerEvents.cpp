// How the layer commands and the panel follow the documents.
#include "editor/layers/LayerCommands.h"

#include "editor/options/Options.h"
#include "editor/tools/ToolSwitch.h"
#include "imaging/layers/PolylineLayer.h"
#include "imaging/view/Clipboard.h"

#include <QApplication>
#include <QClipboard>
#include <QDockWidget>
#include <QMainWindow>

namespace {

void ApplyOptions(TZidarUdView& view)
{
    constexpr int BestDelayed = 1, BestQuality = 2;
    TIELayerEditingOptions& options = TIELayerEditing::Of(view).Options;
    options.LayersDrawBox = Options().Layer.DrawBoxaroundLayers;
    options.LayersFastDrawing = Options().Layer.PreviewQuality != BestQuality;
    options.LayersDelayedDrawing = Options().Layer.PreviewQuality == BestDelayed;
    view.viewport()->update();
}

} // namespace

TLayerCommands::TLayerCommands(TEditorFrame& frame)
    : QObject(&frame)
    , fFrame(frame)
    , fTools(TToolSwitch::Of(frame))
    , fPanel(new TLayerPanel)
{
    auto* dock = new QDockWidget(&frame.Window());
    dock->setObjectName("LayerPanelDock");
    dock->setFeatures(QDockWidget::NoDockWidgetFeatures);
    dock->setTitleBarWidget(new QWidget);
    dock->setWidget(fPanel);
    dock->hide();
    frame.Window().addDockWidget(Qt::RightDockWidgetArea, dock);
    fTools.SetPanel(*dock);

    AddTools();
    AddClipboardCommands();
    AddCommands();
    AddMenus();
    connect(&frame, &TEditorFrame::DocumentCreated, this, &TLayerCommands::Attach);
    connect(&frame, &TEditorFrame::DocumentActivated, this, &TLayerCommands::Activate);
    connect(&frame, &TEditorFrame::ControlsOutdated, fPanel, &TLayerPanel::RefreshControls);
    connect(qApp, &QGuiApplication::focusWindowChanged, this, &TLayerCommands::FollowClipboard);
    connect(QApplication::clipboard(), &QClipboard::dataChanged, this, &TLayerCommands::FollowClipboard);
    Options().Layer.Watch(this, [this] {
        if (fFrame.HasDocument())
            ApplyOptions(fFrame.View());
    });
}

void TLayerCommands::Attach(TMDIChild& document)
{
    TZidarUdView& view = document.View();
    TIELayerEditing& editing = TIELayerEditing::Of(view);
    editing.Options = {
        .PropsOnDblClick = true, .CornersKeepAspectRatio = true, .DefaultLayerText = tr("Double-click to edit text")
    };
    ApplyOptions(view);
    connect(&document, &TMDIChild::EditingEnds, &editing, [&editing] { editing.EndTextEditing(); });
    connect(&document, &TMDIChild::EditingEnds, this, [this, &document] {
        if (&document == fFrame.ActiveMDIChild())
            fPanel->EndTyping();
    });
    connect(
        &document, &TMDIChild::StateChanged, fPanel,
        [this, &document] {
            if (&document == fFrame.ActiveMDIChild())
                fPanel->RefreshControls(); // another page may have another size
        },
        Qt::QueuedConnection);
    connect(&editing, &TIELayerEditing::LayerNotifyEx, this,
        [this, &view](int layer, TIELayerEvent event) { LayerNotifyEx(view, layer, event); });
    connect(&editing, &TIELayerEditing::Drawing, fPanel, &TLayerPanel::ShowRectangle);
    connect(&editing, &TIELayerEditing::NewLayer, this,
        [this, &view](int index, TIELayerKind kind) { NewLayer(view, index, kind); });
    connect(&editing, &TIELayerEditing::LayerSelectionChange, this,
        [this, &view] { OfferPaste(view.LayersSelCount() == 0); });
}

void TLayerCommands::Activate(TMDIChild* document)
{
    fPanel->SetView(document ? &document->View() : nullptr);
    FollowClipboard();
}

void TLayerCommands::LayerNotifyEx(TZidarUdView& view, int layer, TIELayerEvent event)
{
    if (!fFrame.HasDocument() || &view != &fFrame.View() || event == ielCreating || event == ielRotating)
        return;
    if (event == ielMoving || event == ielResizing) {
        fPanel->ShowRectangle(view.Layer(layer).Rect().toRect());
        return;
    }
    fPanel->RefreshControls();
    fFrame.Commands().UpdateSoon();
}

void TLayerCommands::NewLayer(TZidarUdView& view, int index, TIELayerKind kind)
{
    TIELayer& layer = view.Layer(index);
    if (kind == ielkPolyline && (TIELayerEditing::Of(view).MouseInteractLayers() & mlCreatePolylineLayers)) {
        auto& polyline = static_cast<TIEPolylineLayer&>(layer);
        const QRect box = layer.Rect().toRect();
        polyline.SetPoints({ IEGetShapePoints(iesExplosion, box.x(), box.y(), box.width(), box.height()) });
        polyline.PolylineClosed = true;
    }
    if (kind == fPanel->LastLayerKind())
        fPanel->AssignControlValues(false);
    layer.Visible = layer.Selectable = true;
    layer.Locked = index <= 0;
}

void TLayerCommands::OfferPaste(bool offered)
{
    fOffersPaste = offered;
    fFrame.Commands().UpdateSoon();
}

void TLayerCommands::FollowClipboard()
{
    if (fFrame.HasDocument() && fFrame.View().Proc().CanPasteFromClipboard(iecpLayer, true))
        OfferPaste(true);
}
