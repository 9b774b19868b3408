#include "controls/widgets/DrawnItems.h"

#include <QApplication>
#include <QPainter>

namespace {

constexpr TColor Silver = 0xC0C0C0;

TColor Shown(TColor color, bool enabled)
{
    const QColor gray = QApplication::palette().color(QPalette::Disabled, QPalette::Text);
    return enabled ? color : IEMakeColor(gray.red(), gray.green(), gray.blue());
}

void DrawCaption(QPainter& painter, const QRect& rect, int indent, bool enabled, const QString& text)
{
    const QRect room = rect.adjusted(indent, 0, 0, 0);
    painter.save();
    if (!enabled)
        painter.setPen(IEQColor(Shown(clBlack, false)));
    painter.drawText(room, Qt::AlignVCenter | Qt::TextSingleLine,
        painter.fontMetrics().elidedText(text, Qt::ElideRight, room.width()));
    painter.restore();
}

QRect SwatchOf(const QRect& rect)
{
    const int side = std::max(std::min(rect.width(), rect.height()) - 6, 0);
    return { rect.left() + 3, rect.top() + (rect.height() - side) / 2, side, side };
}

} // namespace

void IEDrawShapeItem(QPainter& painter, const QRect& rect, bool enabled, TIEShape shape, TColor color, bool showCaption)
{
    painter.fillRect(rect, painter.brush());
    const QRect swatch = SwatchOf(rect);
    QRect box = swatch;
    IEAdjustRectToShapeAspect(box, shape, iesaWherePreferred);
    TIECanvas canvas(painter);
    canvas.Pen.Color = Shown(color, enabled);
    canvas.Brush.Color = shape >= iesBalloon && shape <= iesZoomOut ? clNone : canvas.Pen.Color;
    canvas.DrawShape(shape, box);
    if (showCaption)
        DrawCaption(painter, rect, swatch.width() + 8, enabled, IEShapeToStr(shape));
}

void IEDrawGradientBar(QPainter& painter, const QRect& rect, bool enabled, TIEGDIPlusGradient direction,
    TColor fromColor, TColor toColor, const QString& text)
{
    painter.fillRect(rect, painter.brush());
    const QRect swatch = SwatchOf(rect);
    const TIEBrush brush = {
        .Color = Shown(fromColor, enabled), .Gradient = direction, .Color2 = enabled ? toColor : Silver
    };
    painter.fillRect(swatch, brush.ToQBrush(swatch.adjusted(-1, -1, 1, 1)));
    DrawCaption(painter, rect, swatch.width() + 8, enabled, text);
}

void IEDrawLineEndItem(QPainter& painter, const QRect& rect, bool enabled, TIELineEndShape endShape, TColor lineColor,
    TColor fillColor, bool showCaption, bool atLeft)
{
    painter.fillRect(rect, painter.brush());
    const int sample = std::min(2 * rect.height(), rect.width() - 10);
    const double y = rect.top() + rect.height() / 2 + 0.5;
    QPointF from(rect.left() + 6, y), end(showCaption ? rect.left() + sample - 4 : rect.left() + rect.width() - 6, y);
    if (atLeft)
        std::swap(from, end);
    // These reach beyond the line's end.
    const double room = endShape == ieesCircle || endShape == ieesDiamond ? sample / 4
        : endShape == ieesDecorative                                      ? qRound(sample / 2.5)
                                                                          : 0;
    end.rx() += atLeft ? room : -room;
    const TIELineEnd shape(endShape, from, end, sample / 2 - 2);
    TIECanvas canvas(painter);
    canvas.Pen.Color = lineColor;
    canvas.Brush.Color = Shown(fillColor, enabled);
    canvas.DrawLine(from, shape.LineStop);
    canvas.DrawLineEnd(shape);
    if (showCaption)
        DrawCaption(painter, rect, sample + 4, enabled, IELineEndShapeToStr(endShape));
}

void IEDrawImageListItem(QPainter& painter, const QRect& rect, bool enabled, const QString& text,
    const QList<QImage>& imageList, int imageIndex)
{
    painter.fillRect(rect, painter.brush());
    const QImage image = imageList.value(imageIndex);
    painter.drawImage(rect.left() + 2, rect.top() + (rect.height() - image.height()) / 2, image);
    DrawCaption(painter, rect, image.isNull() ? 4 : 2 + image.width() + 5, enabled, text);
}

void IEFillNumberCombo(QComboBox& comboBox, int count)
{
    comboBox.clear();
    for (int number = 1; number <= count; ++number)
        comboBox.addItem(QString::number(number));
}

void IEPadComboItems(QComboBox& comboBox, int minCount)
{
    while (comboBox.count() < minCount)
        comboBox.addItem({});
}

void IETileGraphic(QPainter& painter, int width, int height, const QImage& graphic)
{
    if (!graphic.isNull())
        painter.fillRect(0, 0, width, height, graphic);
}
