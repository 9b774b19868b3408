#include "carrowby/options/Controls.h"

#include <QBoxLayout>
#include <QLabel>
#include <QMenu>
#include <QToolButton>

namespace {

QWidget* MakeBox(QBoxLayout::Direction direction, const TWidgets& widgets, int spacing, int margin = 0)
{
    auto* box = new QWidget;
    auto* layout = new QBoxLayout(direction, box);
    layout->setContentsMargins(margin, margin, margin, margin);
    layout->setSpacing(spacing);
    for (QWidget* widget : widgets)
        layout->addWidget(widget);
    layout->addStretch();
    return box;
}

} // namespace

QWidget* MakeRow(const TWidgets& widgets)
{
    return MakeBox(QBoxLayout::LeftToRight, widgets, 8);
}

QWidget* MakeColumn(const TWidgets& widgets)
{
    return MakeBox(QBoxLayout::TopToBottom, widgets, 4);
}

QWidget* Labelled(const QString& caption, QWidget* control)
{
    return MakeRow({ new QLabel(caption), control });
}

QWidget* MakeSettingsPage(const TWidgets& columns)
{
    return MakeBox(QBoxLayout::LeftToRight, columns, 20, 8);
}

QWidget* MakeSwitchedPage(TCheckOption& enable, const QString& purpose, QWidget* panel)
{
    auto* advice = new QLabel(purpose);
    QWidget* page = MakeSettingsPage({ MakeColumn({ MakeRow({ MakeControl(enable), advice }) }), panel });
    enable.Watch(panel, [panel, advice, &enable] {
        panel->setVisible(enable);
        advice->setHidden(enable);
    });
    return page;
}

QToolButton* MakeTimeButton(TTextOption& unit)
{
    auto* button = new QToolButton;
    button->setObjectName(unit.Name);
    button->setPopupMode(QToolButton::MenuButtonPopup);
    button->setMenu(new QMenu(button));
    for (const char* name : { "Seconds", "Minutes", "Hours" })
        button->menu()->addAction(name, button, [&unit, name] { unit = name; });
    QObject::connect(button, &QToolButton::clicked, button, &QToolButton::showMenu);
    unit.Watch(button, [button, &unit] { button->setText(unit); });
    return button;
}

QWidget* EnabledWhile(QWidget* control, const TOptionGroup& options, const std::function<bool()>& condition)
{
    options.Watch(control, [control, condition] { control->setEnabled(condition()); });
    return control;
}
