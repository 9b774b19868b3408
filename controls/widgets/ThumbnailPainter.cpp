#include "controls/widgets/ThumbnailPainter.h"

#include <QPainter>
#include <QRegularExpression>
#include <QStyle>

QRect PaintThumbnail(
    QPainter& painter, const QImage& image, const QRect& area, Qt::Alignment standing, const QPalette& palette)
{
    const qreal ratio = painter.device()->devicePixelRatioF();
    QSize size = (QSizeF(image.size()) / ratio).toSize();
    if (size.width() > area.width() || size.height() > area.height())
        size.scale(area.size(), Qt::KeepAspectRatio);
    const QRect place =
        QStyle::alignedRect(Qt::LeftToRight, Qt::AlignHCenter | standing, size.expandedTo({ 1, 1 }), area);

    QColor frame = palette.text().color();
    frame.setAlpha(80);
    painter.save();
    painter.setRenderHint(QPainter::SmoothPixmapTransform, size * ratio != image.size());
    painter.drawImage(place, image);
    painter.setPen(frame);
    painter.setBrush(Qt::NoBrush);
    painter.drawRect(QRectF(place).adjusted(-0.5, -0.5, 0.5, 0.5));
    painter.restore();
    return place;
}

QString ShortName(const QFontMetrics& metrics, const QString& name, int width)
{
    static const QRegularExpression number("(19|20)\\d{6}|^\\w{4}\\d{4}\\.\\w+$");
    return metrics.elidedText(name, name.contains(number) ? Qt::ElideLeft : Qt::ElideMiddle, width);
}
