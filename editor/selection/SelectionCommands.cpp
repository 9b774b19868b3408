#include "editor/selection/SelectionCommands.h"

#include "editor/selection/CustomSelectedAreaForm.h"
#include "editor/tools/InputBox.h"

#include <QKeyEvent>
#include <QMainWindow>

namespace {

constexpr char MagicWandButton[] = "MagicWandButton";
constexpr int DefaultTolerance = 15;

void MoveByArrow(TZidarUdView& view, QKeyEvent& event)
{
    const std::pair<int, QPoint> arrows[] = { { Qt::Key_Left, { -1, 0 } }, { Qt::Key_Right, { 1, 0 } },
        { Qt::Key_Up, { 0, -1 } }, { Qt::Key_Down, { 0, 1 } } };
    for (const auto& [key, by] : arrows) {
        if (event.key() == key && view.Selected() && !view.ToolWantsKey(event)) {
            view.MoveSelection(by.x(), by.y());
            event.accept();
        }
    }
}

} // namespace

TSelectionCommands::TSelectionCommands(TEditorFrame& frame)
    : QObject(&frame)
    , fFrame(frame)
    , fTools(TToolSwitch::Of(frame))
    , fRatio(frame)
{
    AddTools();
    AddCommands();
    TCommands& commands = frame.Commands();
    commands.AddMenu({ "MagicWandTolerancePopupMenu1", {}, "", { "MagicWandTolerance1" } });
    connect(&frame, &TEditorFrame::DocumentCreated, this, [this, &commands](TMDIChild& document) {
        TZidarUdView* const view = &document.View();
        connect(view, &TZidarUdView::SelectionChange, &commands, &TCommands::UpdateSoon);
        connect(view, &TZidarUdView::KeyDown, this, [view](QKeyEvent* event) { MoveByArrow(*view, *event); });
    });
}

void TSelectionCommands::AddTools()
{
    const struct
    {
        TIEMouseInteract Interact;
        const char* Item;
        QString ItemText;
        TEditorTool Tool;
    } rows[] = {
        { miSelect, "Rectangle1", tr("Rectangle"),
            { TToolSwitch::FirstTool, tr("Make a Rectangular Selection"), "select-rectangular" } },
        { miSelectPolygon, "Polygon1", tr("Polygon"),
            { "MakeaPolygonSelectionButton", tr("Make a Polygon Selection"), "draw-polygon" } },
        { miSelectCircle, "Circle1", tr("Ellipse"),
            { "MakeaEllipseSelectionButton", tr("Make a Ellipse Selection"), "tool_elliptical_selection" } },
        { miSelectLasso, "Lasso1", tr("Lasso"),
            { "LassoSelectionButton", tr("Lasso Selection"), "edit-select-lasso", {}, tr("Make a Lasso Selection") } },
        { miSelectMagicWand, "MagicWand1", tr("Magic Wand"),
            { MagicWandButton, tr("Magic Wand"), "tools-wizard", {}, tr("Magic Wand - Shift-Click to Expand Selection"),
                "MagicWandTolerancePopupMenu1" } },
    };
    for (auto row : rows) {
        row.Tool.Apply = [this, interact = row.Interact](TZidarUdView& view) {
            fFrame.Document().ChooseBackground(); // on which the image commands work
            view.SetMouseInteractGeneral(interact);
        };
        fTools.Add(row.Tool);
        fFrame.Commands().Add({ row.Item, row.ItemText, row.Tool.Icon, {},
            [this, name = row.Tool.Name] { fTools.Choose(name); }, fFrame.HasDocument });
    }
}

void TSelectionCommands::AddCommands()
{
    const auto view = [this]() -> TZidarUdView& { return fFrame.View(); };
    const TCondition document = fFrame.HasDocument;
    const auto all = [view] { view().SelectBox(view().BitmapRect()); };
    const auto invert = [view] { view().InvertSelection(); };
    fFrame.Commands().Add({
        { "All1", tr("&All"), "edit-select-all", { Qt::CTRL | Qt::Key_A }, all, document },
        { "SelectAll1", tr("Select &All"), "edit-select-all", {}, all, document },
        { "Deselect1", tr("&Deselect"), "edit-select-none", { Qt::CTRL | Qt::Key_D }, [view] { view().Deselect(); },
            document },
        { "DeselectButton", tr("Deselect"), "edit-select-none", {}, [this] { DeselectButtonClick(); }, document },
        { "Invert1", tr("&Invert"), "edit-select-invert", { Qt::CTRL | Qt::SHIFT | Qt::Key_I }, invert, document },
        { "InvertSelection1", tr("&Invert Selection"), "edit-select-invert", {}, invert, document },
        { "CustomSelection1", tr("Custom Area"), "", { Qt::CTRL | Qt::SHIFT | Qt::Key_U },
            [this] { CustomSelection1Click(); }, document },
        { "SaveSelection1", tr("Save Selection"), "", {}, [view] { view().SaveSelection(); },
            [=] { return document() && view().Selected(); } },
        { "RestoreSelection1", tr("Restore Selection"), "", {}, [view] { view().RestoreSelection(iersMoveToAdapt); },
            [=] { return document() && view().HasSavedSelection(); } },
        { "MagicWandTolerance1", tr("Magic Wand Tolerance"), "", {}, [this] { MagicWandTolerance1Click(); }, document },
    });
}

void TSelectionCommands::DeselectButtonClick()
{
    fFrame.View().Deselect();
    fTools.Choose(TToolSwitch::FirstTool);
}

void TSelectionCommands::MagicWandTolerance1Click()
{
    const std::optional<int> tolerance = AskNumber(
        fFrame.Window(), tr("Magic Wand Tolerance"), tr("Insert Magic Wand Tolerance (default 15):"), DefaultTolerance);
    if (!tolerance)
        return;
    fTools.Choose(MagicWandButton);
    fFrame.View().MagicWandTolerance = std::clamp(*tolerance, 0, 255);
}

void TSelectionCommands::CustomSelection1Click()
{
    if (!fCustomArea)
        fCustomArea = new TCustomSelectedAreaForm1(&fFrame.Window());
    const std::optional<QRect> area =
        fCustomArea->Ask(fFrame.View().PageSize(), fFrame.View().ProcResolution().width());
    if (!area)
        return;
    fTools.Choose(TToolSwitch::FirstTool);
    fRatio.SetFree();
    fFrame.View().SelectBox(*area);
}
