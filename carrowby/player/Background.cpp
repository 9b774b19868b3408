#include "carrowby/player/Background.h"

#include <QPainter>

void TPlayerBackground::Paint(QPainter& painter, const QRect& area) const
{
    painter.fillRect(area, Color);
    const QSize rest = area.size() - Picture.deviceIndependentSize().toSize();
    switch (Picture.isNull() ? bmNone : Mode) {
    case bmNone:
        break;
    case bmTiled:
        painter.setBrushOrigin(area.topLeft());
        painter.fillRect(area, QBrush(Picture));
        break;
    case bmStretched:
        painter.drawImage(area, Picture);
        break;
    case bmCentered:
        painter.drawImage(area.topLeft() + QPoint(rest.width() / 2, rest.height() / 2), Picture);
        break;
    }
}
