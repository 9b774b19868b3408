#include "controls/files/browser/FileViewLook.h"

#include <QPainter>
#include <QWidget>

namespace {

constexpr int HotAlpha = 36, WeakAlpha = 80;

bool TakesKeys(const QWidget& view)
{
    const QWidget* focus = view.window()->focusWidget();
    return focus == &view || view.isAncestorOf(focus);
}

QColor TextColor(const QPalette& palette, const TFileViewColors& colors, TItemState state)
{
    if (state.Hot)
        return ColorOr(colors.HotTrack, palette.text().color());
    return state.Compressed ? ColorOr(colors.CompressedText, palette.link().color()) : palette.text().color();
}

} // namespace

QColor ColorOr(const QColor& chosen, const QColor& otherwise)
{
    return chosen.isValid() ? chosen : otherwise;
}

QColor WithAlpha(QColor color, int alpha)
{
    color.setAlpha(alpha);
    return color;
}

void PaintItemState(QPainter& painter, const QWidget& view, const TFileViewColors& colors, TItemState state,
    const QRect& item, const QRect& texts, int rounding)
{
    const QPalette& palette = view.palette();
    const QColor highlight = palette.color(QPalette::Active, QPalette::Highlight);
    const bool focused = TakesKeys(view);
    const bool strong = state.DropTarget || (state.Selected && focused);
    const QColor fill = state.DropTarget ? ColorOr(colors.DropTargetFill, highlight) : highlight;

    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    const auto draw = [&](const QRectF& area, const QPen& pen, const QBrush& brush) {
        painter.setPen(pen);
        painter.setBrush(brush);
        painter.drawRoundedRect(area, rounding, rounding);
    };
    const QRectF edge = QRectF(item).adjusted(0.5, 0.5, -0.5, -0.5);
    if (strong) {
        draw(item, Qt::NoPen, WithAlpha(fill, WeakAlpha));
        draw(texts, Qt::NoPen, fill);
        if (const QColor border = state.DropTarget ? colors.DropTargetBorder : colors.HighlightBorder;
            border.isValid() || rounding > 0)
            draw(edge, ColorOr(border, fill), Qt::NoBrush);
    } else if (state.Selected) {
        draw(item, Qt::NoPen, WithAlpha(highlight, WeakAlpha * 3 / 4));
    } else if (state.Hot) {
        draw(item, Qt::NoPen, WithAlpha(highlight, HotAlpha));
    }
    if (state.Current && focused && !strong)
        draw(edge, QPen(highlight, 1, Qt::DotLine), Qt::NoBrush);
    painter.restore();

    QFont font = view.font();
    font.setUnderline(state.Hot);
    painter.setFont(font);
    painter.setPen(
        strong ? palette.color(QPalette::Active, QPalette::HighlightedText) : TextColor(palette, colors, state));
}

void PaintExpandMark(QPainter& painter, const QWidget& view, const TFileViewColors& colors, QPoint center, bool open)
{
    const QPointF arrow[] = { { -2, -4 }, { 2, 0 }, { -2, 4 } };
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(center + QPointF(0.5, 0.5));
    painter.rotate(open ? 90 : 0);
    painter.setPen(QPen(ColorOr(colors.ExpandMark, WithAlpha(view.palette().text().color(), 190)), 1.4));
    painter.drawPolyline(arrow, int(std::size(arrow)));
    painter.restore();
}
