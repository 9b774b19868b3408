#include "controls/imageview/tools/PolygonSelectionTool.h"

#include "controls/imageview/ImageView.h"

#include <QKeyEvent>
#include <QPainter>

namespace {

constexpr double Near = 5; // logical pixels

} // namespace

void TIEPolygonSelectionTool::BeginShape(const TIEPointer& at)
{
    fNext = Inside(at.Bitmap);
    fCorners = QPolygonF({ fNext });
}

bool TIEPolygonSelectionTool::IsNextAt(QPointF corner) const
{
    return fView.BitmapToView().map(QLineF(corner, fNext)).length() <= Near;
}

void TIEPolygonSelectionTool::ReleaseShape(const TIEPointer&)
{
    if (WouldClose())
        SelectPolygon(fCorners);
    else if (!IsNextAt(fCorners.last()))
        fCorners << fNext;
}

bool TIEPolygonSelectionTool::DoubleClick(const TIEPointer&)
{
    if (IsDrawing())
        SelectPolygon(fCorners);
    return true;
}

void TIEPolygonSelectionTool::Hover(const TIEPointer& at)
{
    if (!IsDrawing())
        return;
    DragShape(at);
    fView.viewport()->update();
}

bool TIEPolygonSelectionTool::WantsKey(const QKeyEvent& event) const
{
    return IsDrawing()
        && QList { Qt::Key_Return, Qt::Key_Enter, Qt::Key_Escape, Qt::Key_Backspace }.contains(event.key());
}

void TIEPolygonSelectionTool::Key(const QKeyEvent& event)
{
    if (event.key() == Qt::Key_Backspace && fCorners.size() > 1)
        fCorners.removeLast();
    else if (event.key() == Qt::Key_Backspace || event.key() == Qt::Key_Escape)
        Cancel();
    else
        SelectPolygon(fCorners);
    fView.viewport()->update();
}

void TIEPolygonSelectionTool::Paint(QPainter& painter) const
{
    if (!IsDrawing())
        return;
    PaintLine(painter, QPolygonF(fCorners) << (WouldClose() ? fCorners.first() : fNext));
    const double radius = WouldClose() ? Near + 1 : 3;
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(IEScreenColor(fView.SelectionStyle().GripBorder));
    painter.setBrush(IEScreenColor(fView.SelectionStyle().GripFill));
    painter.drawEllipse(fView.BitmapToView().map(fCorners.first()), radius, radius);
}
