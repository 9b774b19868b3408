#include "editor/windows/WindowCommands.h"

#include "controls/commands/Messages.h"
#include "controls/commands/Translate.h"
#include "editor/document/Frame.h"

#include <QAction>
#include <QMdiArea>

namespace {

void UpdateMenu(TEditorFrame& frame)
{
    const TMDIChild* const document = frame.ActiveMDIChild();
    frame.Commands()["Undo1"].setText(tr("&Undo ") + (document ? MenuText(document->UndoCaption()) : ""));
    frame.Commands()["Redo1"].setText(tr("&Redo ") + (document ? MenuText(document->Proc().RedoCaption(0)) : ""));
}

// Along the bottom of the area.
void ArrangeIcons(const TEditorFrame& frame)
{
    const QSize room = frame.Area().viewport()->size();
    QPoint corner(0, room.height());
    for (TMDIChild* document : frame.MDIChildren()) {
        if (!document->isMinimized())
            continue;
        if (corner.x() > 0 && corner.x() + document->width() > room.width())
            corner = { 0, corner.y() - document->height() };
        document->move(corner.x(), corner.y() - document->height());
        corner.rx() += document->width();
    }
}

// Minimized ones come back.
void ShowAllNormal(TEditorFrame& frame)
{
    TMDIChild& active = frame.Document();
    for (TMDIChild* document : frame.MDIChildren())
        if (document->isMaximized() || document->isMinimized())
            document->showNormal();
    frame.Activate(active);
}

void Cascade(TEditorFrame& frame)
{
    ShowAllNormal(frame);
    frame.Area().cascadeSubWindows();
}

void Tile(TEditorFrame& frame, bool sideBySide)
{
    ShowAllNormal(frame);
    const QList<TMDIChild*>& shown = frame.MDIChildren();
    const QSize room = frame.Area().viewport()->size();
    const int count = int(shown.size()), length = sideBySide ? room.width() : room.height();
    for (int i = 0; i < count; ++i) {
        const int from = length * i / count, extent = length * (i + 1) / count - from;
        shown[i]->setGeometry(
            sideBySide ? QRect(from, 0, extent, room.height()) : QRect(0, from, room.width(), extent));
    }
}

void MinimizeAll(const TEditorFrame& frame)
{
    for (qsizetype i = frame.MDIChildren().size() - 1; i >= 0; --i)
        frame.MDIChildren()[i]->showMinimized();
    ArrangeIcons(frame);
}

void ActivateNeighbour(TEditorFrame& frame, int by)
{
    const QList<TMDIChild*>& all = frame.MDIChildren();
    frame.Activate(*all[(all.indexOf(frame.ActiveMDIChild()) + by + all.size()) % all.size()]);
}

} // namespace

void AddUndoCommands(TEditorFrame& frame)
{
    const auto step = [&frame](void (TMDIChild::*direction)()) {
        return [&frame, direction] {
            (frame.Document().*direction)();
            frame.RefreshControls();
        };
    };
    frame.Commands().Add({
        { "Undo1", tr("&Undo "), "edit-undo", { Qt::CTRL | Qt::Key_Z }, step(&TMDIChild::Undo),
            [&frame] { return frame.HasDocument() && frame.Document().CanUndo(); }, {}, {}, tr("Undo") },
        { "Redo1", tr("&Redo "), "edit-redo", { Qt::CTRL | Qt::Key_Y }, step(&TMDIChild::Redo),
            [&frame] { return frame.HasDocument() && frame.Document().Proc().CanRedo(); }, {}, {}, tr("Redo") },
    });
    frame.Commands().RepeatWhileHeld({ "Undo1", "Redo1" });
    QObject::connect(&frame, &TEditorFrame::HistoryChanged, &frame, [&frame] { UpdateMenu(frame); });
}

void AddWindowCommands(TEditorFrame& frame)
{
    const TCondition& on = frame.HasDocument;
    frame.Commands().Add({
        { "WindowCascadeItem", tr("&Cascade"), "window-duplicate", {}, [&frame] { Cascade(frame); }, on },
        { "TileVertically1", tr("Vertically"), "view-split-left-right", {}, [&frame] { Tile(frame, true); }, on, {}, {},
            tr("Tile Vertically") },
        { "TileHorizontally1", tr("Horizontally"), "view-split-top-bottom", {}, [&frame] { Tile(frame, false); }, on,
            {}, {}, tr("Tile Horizontally") },
        { "WindowArrangeItem", tr("&Arrange Icons"), "", {}, [&frame] { ArrangeIcons(frame); }, on },
        { "WindowMinimizeItem", tr("&Minimize All"), "", {}, [&frame] { MinimizeAll(frame); }, on },
        { "Next1", tr("Next"), "go-next", { Qt::CTRL | Qt::Key_F6 }, [&frame] { ActivateNeighbour(frame, 1); }, on },
        { "Previous1", tr("Previous"), "go-previous", { Qt::CTRL | Qt::SHIFT | Qt::Key_F6 },
            [&frame] { ActivateNeighbour(frame, -1); }, on },
    });
    frame.Commands().RepeatWhileHeld({ "Next1", "Previous1" });
}
