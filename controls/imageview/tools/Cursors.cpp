#include "controls/imageview/tools/Cursors.h"

#include <QGuiApplication>
#include <QPainter>
#include <QPainterPath>
#include <QPixmapCache>

namespace {

constexpr int Side = 32, Spot = 9;

void AddLine(QPainterPath& path, QPointF from, QPointF to)
{
    path.moveTo(from);
    path.lineTo(to);
}

void AddCross(QPainterPath& path, QPointF middle, double gap, double arm)
{
    for (const QPointF way : { QPointF(1, 0), QPointF(-1, 0), QPointF(0, 1), QPointF(0, -1) })
        AddLine(path, middle + way * gap, middle + way * arm);
}

QPainterPath LinesOf(TIEToolCursor tool)
{
    QPainterPath path;
    if (tool != iecZoom)
        AddCross(path, { Spot, Spot }, 3, 8);
    switch (tool) {
    case iecRectangle:
        path.addRect(17, 18, 11, 8);
        break;
    case iecEllipse:
        path.addEllipse(16, 17, 13, 10);
        break;
    case iecPolygon:
        path.addPolygon(QPolygonF({ { 16, 19 }, { 28, 16 }, { 24, 22 }, { 28, 28 }, { 18, 27 }, { 16, 19 } }));
        break;
    case iecLasso:
        path.addEllipse(16, 16, 13, 8);
        path.moveTo(19, 23);
        path.quadTo(22, 27, 17, 29);
        break;
    case iecMagicWand:
        AddLine(path, { 22, 22 }, { 29, 29 });
        AddCross(path, { 19, 19 }, 2, 4);
        break;
    case iecZoom:
        path.addEllipse(QPointF(Spot, Spot), 7, 7);
        path.addPolygon(QPolygonF({ { 15, 14 }, { 22, 21 }, { 21, 22 }, { 14, 15 } }));
        break;
    }
    return path;
}

QPixmap Drawn(TIEToolCursor tool, bool adds, double ratio)
{
    QPainterPath path = LinesOf(tool);
    if (adds)
        AddCross(path, { 24, 5 }, 0, 3);
    QPixmap picture(QSize(Side, Side) * ratio);
    picture.setDevicePixelRatio(ratio);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(0.5, 0.5);
    painter.strokePath(path, QPen(Qt::white, 3));
    painter.strokePath(path, QPen(Qt::black, 1));
    return picture;
}

} // namespace

QCursor IEToolCursor(TIEToolCursor tool, bool adds)
{
    const double ratio = qApp->devicePixelRatio();
    const QString key = QString("ToolCursor %1 %2 %3").arg(tool).arg(adds).arg(ratio);
    QPixmap picture;
    if (!QPixmapCache::find(key, &picture)) {
        picture = Drawn(tool, adds, ratio);
        QPixmapCache::insert(key, picture);
    }
    return QCursor(picture, Spot, Spot);
}
