#include "suite/application/ClearStyle.h"

#include <QPainter>
#include <QStyleOption>

namespace {

constexpr int EdgeAlpha = 60, MarkAlpha = 130;

} // namespace

TClearStyle::TClearStyle(const QString& base)
    : QProxyStyle(base)
    , fLacksEdges(base.compare("Fusion", Qt::CaseInsensitive) == 0)
{ }

void TClearStyle::Outline(const QStyleOption& option, QPainter& painter, qreal rounding, int alpha) const
{
    QColor text = option.palette.color(QPalette::Active, QPalette::WindowText);
    if (!fLacksEdges || text.lightness() < option.palette.color(QPalette::Window).lightness())
        return;
    text.setAlpha(option.state & State_Enabled ? alpha : alpha / 2);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(text);
    painter.setBrush(Qt::NoBrush);
    painter.drawRoundedRect(QRectF(option.rect).adjusted(0.5, 0.5, -0.5, -0.5), rounding, rounding);
    painter.restore();
}

void TClearStyle::drawPrimitive(
    PrimitiveElement element, const QStyleOption* option, QPainter* painter, const QWidget* widget) const
{
    QProxyStyle::drawPrimitive(element, option, painter, widget);
    switch (element) {
    case PE_IndicatorRadioButton:
        return Outline(*option, *painter, option->rect.width() / 2.0, MarkAlpha);
    case PE_IndicatorCheckBox:
        return Outline(*option, *painter, 1, MarkAlpha);
    case PE_Frame:
    case PE_FrameMenu:
    case PE_FrameTabWidget:
        return Outline(*option, *painter, 0, EdgeAlpha);
    case PE_FrameLineEdit:
    case PE_PanelButtonCommand:
        return Outline(*option, *painter, 2, EdgeAlpha);
    case PE_PanelMenu:
        return Outline(*option, *painter, 0, MarkAlpha / 2);
    default:
        return;
    }
}

void TClearStyle::drawComplexControl(
    ComplexControl control, const QStyleOptionComplex* option, QPainter* painter, const QWidget* widget) const
{
    QProxyStyle::drawComplexControl(control, option, painter, widget);
    if (control == CC_SpinBox)
        Outline(*option, *painter, 2, EdgeAlpha);
}

QPixmap TClearStyle::generatedIconPixmap(QIcon::Mode mode, const QPixmap& pixmap, const QStyleOption* option) const
{
    if (mode == QIcon::Selected) // not tinted with the colour that it stands on
        return pixmap;
    if (mode != QIcon::Disabled)
        return QProxyStyle::generatedIconPixmap(mode, pixmap, option);
    QImage faded = pixmap.toImage().convertToFormat(QImage::Format_ARGB32);
    for (int y = 0; y < faded.height(); ++y)
        for (QRgb& pixel : std::span(reinterpret_cast<QRgb*>(faded.scanLine(y)), size_t(faded.width())))
            pixel = qRgba(qGray(pixel), qGray(pixel), qGray(pixel), qAlpha(pixel) * 3 / 10);
    return QPixmap::fromImage(std::move(faded));
}

int TClearStyle::styleHint(
    StyleHint hint, const QStyleOption* option, const QWidget* widget, QStyleHintReturn* result) const
{
    return hint == SH_EtchDisabledText ? 0 : QProxyStyle::styleHint(hint, option, widget, result);
}
