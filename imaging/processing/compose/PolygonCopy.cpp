#include "imaging/processing/compose/PolygonCopy.h"

#include "imaging/drawing/Points.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <QPainter>

namespace {

struct TPolygons
{
    QRegion Inside;
    QRect Box; // of the corners, which lie between the pixels

    explicit TPolygons(std::span<const QPoint> points)
    {
        QList<QPolygon> polygons(1);
        QPolygon all;
        for (const QPoint point : points) {
            if (IEIsBreakPoint(TDPoint::Of(point))) {
                polygons.emplace_back();
            } else {
                polygons.back() << point;
                all << point;
            }
        }
        for (const QPolygon& polygon : polygons)
            Inside |= QRegion(polygon, Qt::OddEvenFill);
        Box = all.boundingRect().adjusted(0, 0, -1, -1);
    }

    // `from` and `to` are where the box's corner lies in the two images.
    void Copy(const QImage& source, QPoint from, QImage& dest, QPoint to) const
    {
        if (Inside.isEmpty())
            return;
        const QSize size = dest.size().expandedTo({ to.x() + Box.width(), to.y() + Box.height() });
        if (size.isEmpty())
            return;
        QImage result = dest.isNull() ? QImage(size, QImage::Format_RGB32) : dest.copy({ QPoint(), size });
        if (result.format() == QImage::Format_Indexed8) // can't be painted on
            result.convertTo(QImage::Format_RGB32);
        IECheckMemory(!result.isNull());
        if (dest.isNull())
            result.fill(Qt::black);
        QPainter painter(&result);
        painter.setCompositionMode(QPainter::CompositionMode_Source);
        painter.setClipRegion(Inside.translated(to - Box.topLeft()));
        painter.drawImage(to - from, source);
        painter.end();
        dest = std::move(result);
    }
};

} // namespace

void IECopyPolygonFrom(const QImage& source, std::span<const QPoint> points, QPoint origin, QImage& dest)
{
    const TPolygons polygons(points);
    polygons.Copy(source, polygons.Box.topLeft(), dest, origin);
}

void IECopyPolygonTo(const QImage& source, std::span<const QPoint> points, QPoint origin, QImage& dest)
{
    const TPolygons polygons(points);
    polygons.Copy(source, origin, dest, polygons.Box.topLeft());
}
