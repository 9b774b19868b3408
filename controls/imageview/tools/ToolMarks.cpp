#include "controls/imageview/tools/ToolMarks.h"

#include <QPainter>

void IEPaintOutline(QPainter& painter, const QPainterPath& outline, Qt::PenStyle style)
{
    painter.setRenderHint(QPainter::Antialiasing);
    painter.strokePath(outline, QPen(QColor(0, 0, 0, 150), 2.5));
    painter.strokePath(outline, QPen(Qt::white, 1, style));
}

void IEPaintHint(QPainter& painter, QPointF pointer, const QString& text)
{
    constexpr int Away = 18;
    const QRectF view = painter.window();
    QRectF box(pointer + QPointF(Away, Away), painter.fontMetrics().size(0, text) + QSize(12, 6));
    if (box.right() > view.right())
        box.moveRight(pointer.x() - Away);
    if (box.bottom() > view.bottom())
        box.moveBottom(pointer.y() - Away);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(0, 0, 0, 180));
    painter.drawRoundedRect(box, 3, 3);
    painter.setPen(Qt::white);
    painter.drawText(box, Qt::AlignCenter, text);
}
