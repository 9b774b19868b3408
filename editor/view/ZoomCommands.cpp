#include "editor/view/ZoomCommands.h"

#include "controls/imageview/tools/Cursors.h"
#include "editor/options/Options.h"

#include <QKeyEvent>
#include <QMdiArea>

namespace {

constexpr int Levels[] = { 25, 33, 50, 100, 200, 300, 400, 600, 800, 1200, 1600 };

void UseZoomTool(TZidarUdView& view)
{
    const bool selectionZoom = Options().MouseInteract == 1;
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

TEditorZoomCommands::TEditorZoomCommands(TEditorFrame& frame)
    : QObject(&frame)
    , fFrame(frame)
{
    TCommands& commands = frame.Commands();
    const TCondition& open = frame.HasDocument;
    TToolSwitch& tools = TToolSwitch::Of(frame);
    commands.Add({
        { "ZoomIn1", tr("Zoom In"), "zoom-in", {}, [this] { Step(2); }, open },
        { "ZoomOut1", tr("Zoom Out"), "zoom-out", {}, [this] { Step(0.5); }, open },
        { "FitonScreen1", tr("Fit on Screen"), "zoom-fit-best", { Qt::CTRL | Qt::Key_0 },
            [this] { FitonScreen1Click(); }, open },
        { "ActualPixels1", tr("Actual Pixels"), "zoom-original", { Qt::CTRL | Qt::ALT | Qt::Key_0 },
            [this] { SetZoom(100); }, open },
    });
    const TCommandNames levels = AddLevels();
    commands.AddMenu({ "Zoom1", tr("Zoom"), "edit-find", levels, open });
    commands.AddMenu({ "ZoomPopupMenu1", {}, "", levels + TCommandNames { "", "FitonScreen1", "ActualPixels1" } });
    tools.Add({ "HandButton", tr("Hand"), "transform-browse", UseHandTool });
    tools.Add({ .Name = "ZoomButton",
        .Text = tr("Zoom"),
        .Icon = "edit-find",
        .Apply = UseZoomTool,
        .Menu = "ZoomPopupMenu1",
        .PopsUp = false });
    Options().MouseInteract.Watch(this, [&tools] {
        if (tools.IsChosen("ZoomButton"))
            tools.Apply();
    });
    connect(&frame, &TEditorFrame::DocumentCreated, this, [this](TMDIChild& document) {
        TZidarUdView* const view = &document.View();
        connect(view, &TZidarUdView::KeyDown, this, [this, view](QKeyEvent* event) { ViewKeyPress(*view, *event); });
    });
}

TCommandNames TEditorZoomCommands::AddLevels()
{
    const auto fit = [this] {
        fFrame.View().Fit();
        fFrame.Document().SetZoomTruncated(false);
    };
    TCommandNames names = { "Fit1" };
    fFrame.Commands().Add({ "Fit1", tr("Fit"), "", {}, fit, fFrame.HasDocument });
    for (const int level : Levels) {
        names += 'N' + QByteArray::number(level) + '1';
        fFrame.Commands().Add(
            { names.last(), QString::number(level), "", {}, [this, level] { SetZoom(level); }, fFrame.HasDocument });
    }
    return names;
}

void TEditorZoomCommands::SetZoom(double percent)
{
    fFrame.View().SetZoom(percent);
    fFrame.Document().SetZoomTruncated(false);
}

void TEditorZoomCommands::Step(double factor)
{
    fFrame.View().UserZoom(fFrame.View().Zoom() * factor);
    fFrame.Document().SetZoomTruncated(false);
}

void TEditorZoomCommands::FitonScreen1Click()
{
    if (TMDIChild& window = fFrame.Document(); !window.isMaximized() && !window.isMinimized())
        window.setGeometry(QRect(QPoint(), fFrame.Area().maximumViewportSize()));
    fFrame.View().Fit();
    fFrame.Document().SetZoomTruncated(true);
}

// No shortcuts: the frame strip has another use for these keys.
void TEditorZoomCommands::ViewKeyPress(const TZidarUdView& view, QKeyEvent& event)
{
    if ((event.key() != Qt::Key_Plus && event.key() != Qt::Key_Minus) || view.ToolWantsKey(event))
        return;
    fFrame.Commands().Run(event.key() == Qt::Key_Plus ? "ZoomIn1" : "ZoomOut1");
    event.accept();
}
