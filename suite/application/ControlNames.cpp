#include "suite/application/ControlNames.h"

#include "controls/framegrid/FrameGrid.h"
#include "controls/imageview/ImageView.h"

#include <QAbstractItemView>
#include <QAbstractSlider>
#include <QAbstractSpinBox>
#include <QAccessibleWidget>
#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QLayout>
#include <QLineEdit>
#include <QRadioButton>

namespace {

bool IsField(const QObject* object)
{
    return qobject_cast<const QAbstractSlider*>(object) || qobject_cast<const QAbstractSpinBox*>(object)
        || qobject_cast<const QComboBox*>(object) || qobject_cast<const QLineEdit*>(object)
        || qobject_cast<const QAbstractItemView*>(object);
}

void CollectWidgets(QLayout& layout, QWidgetList& widgets)
{
    for (int i = 0; i < layout.count(); ++i)
        if (QLayout* inner = layout.itemAt(i)->layout())
            CollectWidgets(*inner, widgets);
        else if (QWidget* widget = layout.itemAt(i)->widget())
            widgets += widget;
}

// The caption that stands before it in the layout; a slider and its number box share one.
QString CaptionBefore(QWidget& field)
{
    QWidgetList widgets;
    if (const QWidget* parent = field.parentWidget(); parent && parent->layout())
        CollectWidgets(*parent->layout(), widgets);
    for (qsizetype i = widgets.indexOf(&field) - 1; i >= 0; --i) {
        if (const auto* label = qobject_cast<QLabel*>(widgets[i]); label && !label->text().isEmpty())
            return label->text();
        if (qobject_cast<QCheckBox*>(widgets[i]) || qobject_cast<QRadioButton*>(widgets[i]))
            return static_cast<QAbstractButton*>(widgets[i])->text();
        if (!IsField(widgets[i]))
            break;
    }
    return {};
}

QString NameOf(QWidget& field)
{
    if (IsField(field.parentWidget())) // the text within a box
        return field.parentWidget()->accessibleName().isEmpty() ? NameOf(*field.parentWidget())
                                                                : field.parentWidget()->accessibleName();
    for (const QString& name : { CaptionBefore(field), field.toolTip() })
        if (!name.isEmpty())
            return QAction(name).iconText();
    for (const QWidget* around = field.parentWidget(); around; around = around->parentWidget())
        if (const auto* group = qobject_cast<const QGroupBox*>(around))
            return QAction(group->title()).iconText();
    return field.window()->windowTitle();
}

bool HasLabel(const QWidget& field)
{
    return std::ranges::any_of(
        field.window()->findChildren<QLabel*>(), [&field](const QLabel* label) { return label->buddy() == &field; });
}

// Asked once for each widget, before Qt makes its own interface, and only when somebody listens.
QAccessibleInterface* NameControl(const QString& className, QObject* object)
{
    auto* widget = qobject_cast<QWidget*>(object);
    if (!widget || className != QLatin1String(object->metaObject()->className()))
        return nullptr;
    if (IsField(widget) && widget->accessibleName().isEmpty() && !HasLabel(*widget))
        QMetaObject::invokeMethod( // naming it asks for the interface that is being made
            widget, [widget] { widget->setAccessibleName(NameOf(*widget)); }, Qt::QueuedConnection);
    const bool isPicture = qobject_cast<TZidarUdView*>(widget) || qobject_cast<TZidarUdMView*>(widget);
    return isPicture ? new QAccessibleWidget(widget, QAccessible::Graphic) : nullptr;
}

} // namespace

void NameControlsForReaders()
{
    QAccessible::installFactory(NameControl);
}
