#include "editor/view/ZoomCommands.h"

#include "controls/imageview/ImageView.h"
#include "controls/imageview/tools/Cursors.h"

#include <QKeyEvent>
#include <QMdiArea>
#include <QMdiSubWindow>

namespace {

constexpr int Levels[] = { 25, 33, 50, 100, 200, 300, 400, 600, 800, 1200, 1600 };

void UseZoomTool(TZidarUdView& view, bool selectionZoom)
{
    view.SetMouseInteractGeneral(selectionZoom ? miSelectZoom : miScroll);
    view.SetToolCursor(IEToolCursor(iecZoom));
    if (selectionZoom)
        view.Deselect();
}

void UseHandTool(TZidarUdView& view)
{
    view.SetMouseInteractGeneral(miScroll);
    view.SetToolCursor(Qt::OpenHandCursor);
}

} // namespace

TEditorZoomCommands::TEditorZoomCommands(TWorkspace& workspace, TToolSwitch& tools, const TCondition& selectionZoom)
    : fWorkspace(workspace)
{
    TCommands& commands = workspace.Commands();
    const TCondition document = workspace.HasDocument();
    commands.Add({
        { "ZoomIn1", tr("Zoom In"), "zoom-in", {}, [this] { SetZoom(fWorkspace.View().Zoom() * 2); }, document },
        { "ZoomOut1", tr("Zoom Out"), "zoom-out", {}, [this] { SetZoom(fWorkspace.View().Zoom() / 2); }, document },
        { "FitonScreen1", tr("Fit on Screen"), "zoom-fit-best", { Qt::CTRL | Qt::Key_0 },
            [this] { FitonScreen1Click(); }, document },
        { "ActualPixels1", tr("Actual Pixels"), "zoom-original", { Qt::CTRL | Qt::ALT | Qt::Key_0 },
            [this] { SetZoom(100); }, document },
    });
    const TCommandNames levels = AddLevels();
    commands.AddMenu({ "Zoom1", tr("Zoom"), "zoom", levels, document });
    commands.AddMenu({ "ZoomPopupMenu1", {}, "", levels + TCommandNames { "", "FitonScreen1", "ActualPixels1" } });
    tools.Add({ "HandButton", tr("Hand"), "transform-browse", UseHandTool });
    tools.Add({ .Name = "ZoomButton",
        .Text = tr("Zoom"),
        .Icon = "zoom",
        .Apply = [selectionZoom](TZidarUdView& view) { UseZoomTool(view, selectionZoom()); },
        .Menu = "ZoomPopupMenu1",
        .PopsUp = false });
    connect(&workspace, &TWorkspace::DocumentCreated, this, [this](TZidarUdView* view) {
        view->MouseWheelParams.AltSwapsAction = view->MouseWheelParams.ScrollsInPercent = true;
        connect(view, &TZidarUdView::KeyDown, this, [this, view](QKeyEvent* event) { ViewKeyPress(*view, *event); });
    });
}

TCommandNames TEditorZoomCommands::AddLevels()
{
    const auto fit = [this] {
        fWorkspace.View().Fit();
        fWorkspace.UpdateCaption(false);
    };
    TCommandNames names = { "Fit1" };
    fWorkspace.Commands().Add({ "Fit1", tr("Fit"), "", {}, fit, fWorkspace.HasDocument() });
    for (const int level : Levels) {
        names += 'N' + QByteArray::number(level) + '1';
        fWorkspace.Commands().Add({ names.last(), QString::number(level), "", {}, [this, level] { SetZoom(level); },
            fWorkspace.HasDocument() });
    }
    return names;
}

void TEditorZoomCommands::SetZoom(double percent)
{
    fWorkspace.View().SetZoom(percent);
    fWorkspace.UpdateCaption(false);
}

void TEditorZoomCommands::FitonScreen1Click()
{
    QMdiArea& windows = fWorkspace.Windows();
    if (QMdiSubWindow* window = windows.currentSubWindow(); window && !window->isMaximized() && !window->isMinimized())
        window->setGeometry(QRect(QPoint(), windows.maximumViewportSize()));
    fWorkspace.View().Fit();
    fWorkspace.UpdateCaption(true);
}

// No shortcuts: the frame strip has another use for these keys.
void TEditorZoomCommands::ViewKeyPress(const TZidarUdView& view, QKeyEvent& event)
{
    if ((event.key() != Qt::Key_Plus && event.key() != Qt::Key_Minus) || view.ToolWantsKey(event))
        return;
    fWorkspace.Commands().Run(event.key() == Qt::Key_Plus ? "ZoomIn1" : "ZoomOut1");
    event.accept();
}
