// How the image view hands mouse and keys to its tool.
#include "controls/imageview/ImageView.h"
#include "controls/imageview/tools/BoxSelectionTool.h"
#include "controls/imageview/tools/CloneTool.h"
#include "controls/imageview/tools/LassoTool.h"
#include "controls/imageview/tools/MagicWandTool.h"
#include "controls/imageview/tools/PolygonSelectionTool.h"
#include "controls/imageview/tools/RetouchTool.h"
#include "controls/imageview/tools/ZoomRectangleTool.h"

#include <QMouseEvent>

namespace {

template <typename T> TIEMouseTool* ToolOf(TZidarUdView& view)
{
    return &view.Tool<T>();
}

constexpr std::pair<TIEMouseInteract, TIEMouseTool* (*)(TZidarUdView&)> Tools[] = {
    { miSelectZoom, ToolOf<TIEZoomRectangleTool> },
    { miSelect, ToolOf<TIERectangleSelectionTool> },
    { miSelectCircle, ToolOf<TIEEllipseSelectionTool> },
    { miSelectPolygon, ToolOf<TIEPolygonSelectionTool> },
    { miSelectLasso, ToolOf<TIELassoTool> },
    { miSelectMagicWand, ToolOf<TIEMagicWandTool> },
    { miRetouchTool, ToolOf<TIERetouchTool> },
    { miCloneTool, ToolOf<TIECloneTool> },
};

} // namespace

void TZidarUdView::SetMouseInteractGeneral(uint32_t interact)
{
    const auto chosen = std::ranges::find_if(Tools, [interact](const auto& row) { return interact & row.first; });
    fMouseInteract = interact;
    fToolCursor.reset();
    fGlide.stop();
    CancelTool();
    fTool = chosen == std::end(Tools) ? nullptr : chosen->second(*this);
    UpdateCursor();
}

void TZidarUdView::SetToolCursor(std::optional<QCursor> cursor)
{
    fToolCursor = std::move(cursor);
    UpdateCursor();
}

void TZidarUdView::SetMouseTool(TIEMouseTool* tool)
{
    if (tool == fTool)
        return;
    CancelTool();
    fTool = tool;
    UpdateCursor();
}

void TZidarUdView::CancelTool()
{
    fDrag = dragNone;
    fEdgeScroll.stop();
    if (fTool)
        fTool->Cancel();
    viewport()->update();
}

TIEPointer TZidarUdView::Pointer() const
{
    return { fPointer, ToImage(fPointer), ToBitmap(fPointer), fModifiers };
}

void TZidarUdView::FollowPointer(const QMouseEvent& event)
{
    fPointer = event.position();
    fModifiers = event.modifiers();
}

void TZidarUdView::DragTool()
{
    fTool->Drag(Pointer());
    if (fDrag == dragTool && fTool->ScrollsAtEdges() && !EdgeScrollStep().isNull() && !fEdgeScroll.isActive())
        fEdgeScroll.start();
}

// The farther outside, the faster. A thin rim counts as outside: in full screen the pointer can't leave.
QPoint TZidarUdView::EdgeScrollStep() const
{
    constexpr int Rim = 2, Fastest = 60;
    const auto step = [&](double place, int size) {
        const double beyond = place - std::max(double(Rim), std::min(place, size - 1.0 - Rim));
        return std::clamp(int(std::copysign(std::ceil(std::abs(beyond) / 3), beyond)), -Fastest, Fastest);
    };
    return { step(fPointer.x(), viewport()->width()), step(fPointer.y(), viewport()->height()) };
}

void TZidarUdView::ScrollAtEdge()
{
    const QPoint before = fGeometry.Place(), step = EdgeScrollStep();
    if (fDrag == dragTool)
        ScrollBy(step.x(), step.y());
    if (fGeometry.Place() == before)
        fEdgeScroll.stop();
    else
        fTool->Drag(Pointer());
}

bool TZidarUdView::ToolWantsKey(const QKeyEvent& event) const
{
    return fTool && (fDrag == dragTool || fTool->WantsKey(event));
}

// Pressed or released. True: it was the tool's.
bool TZidarUdView::GiveKeyToTool(const QKeyEvent& event)
{
    if (!fTool)
        return false;
    const bool pressed = event.type() == QEvent::KeyPress, wanted = ToolWantsKey(event);
    const std::pair<int, Qt::KeyboardModifier> modifiers[] = { { Qt::Key_Shift, Qt::ShiftModifier },
        { Qt::Key_Control, Qt::ControlModifier }, { Qt::Key_Alt, Qt::AltModifier } };
    for (const auto& [key, modifier] : modifiers) {
        if (event.key() != key)
            continue;
        fModifiers.setFlag(modifier, pressed);
        if (fDrag == dragTool)
            DragTool();
    }
    if (event.key() == Qt::Key_Space && !event.isAutoRepeat())
        fSpaceHeld = pressed && !wanted;
    if (pressed && fDrag == dragTool && event.key() == Qt::Key_Escape)
        CancelTool();
    else if (pressed && fTool->WantsKey(event))
        fTool->Key(event);
    UpdateCursor();
    return wanted;
}

bool TZidarUdView::event(QEvent* event)
{
    if (event->type() == QEvent::ShortcutOverride && ToolWantsKey(*static_cast<QKeyEvent*>(event))) {
        event->accept();
        return true;
    }
    if (event->type() == QEvent::FocusOut)
        fSpaceHeld = false;
    return QAbstractScrollArea::event(event);
}

bool TZidarUdView::viewportEvent(QEvent* event)
{
    if (event->type() == QEvent::Leave && fTool)
        fTool->Leave();
    if (event->type() == QEvent::ContextMenu && fDrag == dragTool) // it would take the release away
        return true;
    return QAbstractScrollArea::viewportEvent(event);
}
