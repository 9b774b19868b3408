#include "imaging/processing/effects/kinds/Spots.h"

#include <QPainter>
#include <QPainterPath>

void SettleSpot(const TSpot& spot, E& e, const E& before, QSize image, QSize size)
{
    for (const auto field : { spot.Left, spot.Top, spot.Width, spot.Height })
        if (e.*field != before.*field)
            e.*spot.Auto = false;
    if (e.*spot.Auto)
        std::tie(e.*spot.Left, e.*spot.Top, e.*spot.Width, e.*spot.Height) =
            std::tuple(image.width() / 2, image.height() / 2, size.width(), size.height());
}

void PaintMark(QPainter& painter, const QPainterPath& path)
{
    painter.setRenderHint(QPainter::Antialiasing);
    for (const auto& [color, width] : { std::pair(QColor(0, 0, 0, 140), 3), { QColor(Qt::white), 1 } }) {
        QPen pen(color, width * painter.device()->devicePixelRatioF());
        pen.setCosmetic(true);
        painter.strokePath(path, pen);
    }
}

void PaintSpot(QPainter& painter, QPointF middle, double radiusX, double radiusY)
{
    const double arm = 6 / painter.transform().m11();
    QPainterPath path;
    path.addEllipse(middle, radiusX, radiusY);
    for (const QPointF half : { QPointF(arm, 0), QPointF(0, arm) }) {
        path.moveTo(middle - half);
        path.lineTo(middle + half);
    }
    PaintMark(painter, path);
}
