#include "suite/application/ClearStyle.h"

#include <QComboBox>
#include <QGuiApplication>
#include <QPainter>
#include <QStyleOption>

namespace {

constexpr int EdgeAlpha = 60, MarkAlpha = 130;
constexpr int MostAsMenu = 24; // a longer list drops down and scrolls, or it would fill the screen's height

QColor EdgeColor(const QPalette& palette, int alpha)
{
    QColor text = palette.color(QPalette::Active, QPalette::WindowText);
    text.setAlpha(alpha);
    return text;
}

template <typename TChange> QPixmap Recolored(const QPixmap& icon, TChange change)
{
    QImage image = icon.toImage().convertToFormat(QImage::Format_ARGB32);
    for (QRgb& pixel : std::span(reinterpret_cast<QRgb*>(image.bits()), size_t(image.sizeInBytes()) / sizeof(QRgb)))
        pixel = change(pixel);
    return QPixmap::fromImage(std::move(image));
}

// An icon of dark lines alone takes the colour of the selected text; any other stays as it is.
QPixmap OnSelection(const QPixmap& icon, QRgb text)
{
    bool darkLines = true;
    const QPixmap light = Recolored(icon, [&](QRgb pixel) {
        darkLines &= qAlpha(pixel) < 64 || QColor(pixel).value() < 96;
        return qRgba(qRed(text), qGreen(text), qBlue(text), qAlpha(pixel));
    });
    return darkLines ? light : icon;
}

// Half way to the colour of texts, or a dark icon would vanish in the dark and a light one in the light.
QRgb Faded(QRgb pixel, int text)
{
    const int gray = (qGray(pixel) + text) / 2;
    return qRgba(gray, gray, gray, qAlpha(pixel) * 4 / 10);
}

// The rectangle of a group's frame takes in its title, which stands above the frame that is drawn.
QStyleOption BelowTitle(QStyleOption frame, const QWidget* group)
{
    constexpr int Padding = 3;
    if (group)
        frame.rect.setTop(std::max(frame.rect.top(), group->contentsRect().top() - Padding));
    return frame;
}

// In the dark it has nearly the colour of the others. The line lies on the edge that points away from the page.
void MarkChosenTab(const QStyleOption& option, QPainter& painter)
{
    const auto* tab = qstyleoption_cast<const QStyleOptionTab*>(&option);
    if (!tab || (tab->shape != QTabBar::RoundedNorth && tab->shape != QTabBar::RoundedSouth))
        return;
    const int top = tab->shape == QTabBar::RoundedNorth ? tab->rect.top() : tab->rect.bottom() - 1;
    painter.fillRect(tab->rect.left() + 1, top, tab->rect.width() - 2, 2, tab->palette.highlight());
}

} // namespace

TClearStyle::TClearStyle(const QString& base)
    : QProxyStyle(base)
    , fLacksEdges(base.compare("Fusion", Qt::CaseInsensitive) == 0)
{ }

bool TClearStyle::NeedsEdges(const QPalette& palette) const
{
    return fLacksEdges && palette.window().color().lightness() < EdgeColor(palette, 255).lightness();
}

void TClearStyle::Outline(const QStyleOption& option, QPainter& painter, qreal rounding, int alpha) const
{
    if (!NeedsEdges(option.palette))
        return;
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(EdgeColor(option.palette, option.state & State_Enabled ? alpha : alpha * 2 / 3));
    painter.setBrush(Qt::NoBrush);
    painter.drawRoundedRect(QRectF(option.rect).adjusted(0.5, 0.5, -0.5, -0.5), rounding, rounding);
    painter.restore();
}

// Fusion marks a button with the focus as it marks the default one, and lists and texts not at all.
void TClearStyle::MarkFocus(const QStyleOption& option, QPainter& painter, int inset) const
{
    constexpr State ByKeyboard = State_HasFocus | State_KeyboardFocusChange;
    if (!fLacksEdges || (option.state & ByKeyboard) != ByKeyboard)
        return;
    painter.save();
    painter.setPen(option.palette.highlight().color());
    painter.setBrush(Qt::NoBrush);
    painter.drawRect(option.rect.adjusted(inset, inset, -inset - 1, -inset - 1));
    painter.restore();
}

void TClearStyle::drawPrimitive(
    PrimitiveElement element, const QStyleOption* option, QPainter* painter, const QWidget* widget) const
{
    if (fLacksEdges && element == PE_IndicatorToolBarSeparator && option->state & State_Horizontal) {
        const QRect& place = option->rect;
        painter->fillRect(
            place.center().x(), place.top() + 5, 1, place.height() - 10, EdgeColor(option->palette, EdgeAlpha));
        return;
    }
    QProxyStyle::drawPrimitive(element, option, painter, widget);
    switch (element) {
    case PE_IndicatorRadioButton:
        return Outline(*option, *painter, option->rect.width() / 2.0, MarkAlpha);
    case PE_IndicatorCheckBox:
        return Outline(*option, *painter, 1, MarkAlpha);
    case PE_Frame:
        Outline(*option, *painter, 0, EdgeAlpha);
        return MarkFocus(*option, *painter, 0);
    case PE_FrameTabWidget:
        return Outline(*option, *painter, 0, EdgeAlpha);
    case PE_PanelButtonCommand:
        Outline(*option, *painter, 2, EdgeAlpha);
        return MarkFocus(*option, *painter, 3);
    case PE_FrameLineEdit:
        return Outline(*option, *painter, 2, EdgeAlpha);
    case PE_FrameMenu:
        return Outline(*option, *painter, 0, MarkAlpha);
    case PE_FrameGroupBox:
        return Outline(BelowTitle(*option, widget), *painter, 2, EdgeAlpha / 2);
    default:
        return;
    }
}

void TClearStyle::drawControl(
    ControlElement element, const QStyleOption* option, QPainter* painter, const QWidget* widget) const
{
    const auto* item = element == CE_MenuItem ? qstyleoption_cast<const QStyleOptionMenuItem*>(option) : nullptr;
    if (item && item->menuItemType == QStyleOptionMenuItem::Separator && item->text.isEmpty()
        && NeedsEdges(item->palette))
        painter->fillRect(item->rect.left() + 4, item->rect.center().y(), item->rect.width() - 8, 1,
            EdgeColor(item->palette, EdgeAlpha));
    else
        QProxyStyle::drawControl(element, option, painter, widget);
    if (element == CE_TabBarTabShape && option->state & State_Selected && NeedsEdges(option->palette))
        MarkChosenTab(*option, *painter);
}

void TClearStyle::drawComplexControl(
    ComplexControl control, const QStyleOptionComplex* option, QPainter* painter, const QWidget* widget) const
{
    const auto* title = qstyleoption_cast<const QStyleOptionTitleBar*>(option);
    if (title && NeedsEdges(title->palette)) {
        QStyleOptionTitleBar dark = *title;
        dark.palette.setColor(QPalette::Text, Qt::black); // the shadow of its white letters
        if (!(title->titleBarState & State_Active)) { // its buttons would be black
            dark.titleBarState |= State_Active;
            dark.palette.setColor(QPalette::Highlight, title->palette.window().color().lighter(130));
        }
        return QProxyStyle::drawComplexControl(control, &dark, painter, widget);
    }
    QProxyStyle::drawComplexControl(control, option, painter, widget);
    if (control == CC_SpinBox)
        Outline(*option, *painter, 2, EdgeAlpha);
}

QPixmap TClearStyle::generatedIconPixmap(QIcon::Mode mode, const QPixmap& pixmap, const QStyleOption* option) const
{
    if (mode == QIcon::Selected)
        return OnSelection(pixmap, option->palette.highlightedText().color().rgb());
    if (mode != QIcon::Disabled)
        return QProxyStyle::generatedIconPixmap(mode, pixmap, option);
    const int text = qGray(EdgeColor(option->palette, 255).rgb());
    return Recolored(pixmap, [text](QRgb pixel) { return Faded(pixel, text); });
}

// The arrows to what a tool bar has no room for are black in every palette.
QIcon TClearStyle::standardIcon(StandardPixmap name, const QStyleOption* option, const QWidget* widget) const
{
    const QIcon icon = QProxyStyle::standardIcon(name, option, widget);
    const QPalette palette = QGuiApplication::palette();
    if ((name != SP_ToolBarHorizontalExtensionButton && name != SP_ToolBarVerticalExtensionButton)
        || !NeedsEdges(palette))
        return icon;
    QIcon light;
    for (const QSize size : icon.availableSizes())
        light.addPixmap(OnSelection(icon.pixmap(size, 1), palette.windowText().color().rgb()));
    return light;
}

int TClearStyle::pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const
{
    return fLacksEdges && metric == PM_MenuPanelWidth ? 1 : QProxyStyle::pixelMetric(metric, option, widget);
}

// Qt gives desktops that name no colour for hints a black one, also the dark ones.
void TClearStyle::polish(QPalette& palette)
{
    QProxyStyle::polish(palette);
    QColor hint = palette.color(QPalette::Active, QPalette::Text);
    hint.setAlphaF(0.6F);
    palette.setColor(QPalette::PlaceholderText, hint);
}

void TClearStyle::polish(QWidget* widget)
{
    QProxyStyle::polish(widget);
    if (auto* list = qobject_cast<QComboBox*>(widget))
        list->setMaxVisibleItems(std::max(list->maxVisibleItems(), MostAsMenu));
}

int TClearStyle::styleHint(
    StyleHint hint, const QStyleOption* option, const QWidget* widget, QStyleHintReturn* result) const
{
    if (const auto* list = hint == SH_ComboBox_Popup ? qobject_cast<const QComboBox*>(widget) : nullptr)
        if (list->count() > MostAsMenu)
            return 0;
    if (hint == SH_Table_GridLineColor && option && NeedsEdges(option->palette))
        return int(EdgeColor(option->palette, EdgeAlpha).rgba());
    if (hint == SH_DialogButtonBox_ButtonsHaveIcons) // only some buttons have one, and "No" that of "Cancel"
        return 0;
    if (hint == SH_ItemView_ActivateItemOnSingleClick) // as on KDE: the second click of a double one would say "Yes"
        return 0;
    return hint == SH_EtchDisabledText ? 0 : QProxyStyle::styleHint(hint, option, widget, result);
}
