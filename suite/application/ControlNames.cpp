#include "suite/application/ControlNames.h"

#include "controls/imageview/ImageView.h"
#include "controls/widgets/ColorButton.h"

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
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QTabWidget>
#include <QTextBoundaryFinder>
#include <QTextDocumentFragment>

namespace {

bool IsField(const QObject* object)
{
    return qobject_cast<const QAbstractSlider*>(object) || qobject_cast<const QAbstractSpinBox*>(object)
        || qobject_cast<const QComboBox*>(object) || qobject_cast<const QLineEdit*>(object)
        || qobject_cast<const QAbstractItemView*>(object) || qobject_cast<const QPlainTextEdit*>(object)
        || qobject_cast<const TZidarUdView*>(object) || qobject_cast<const TColorButton*>(object);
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

QString LabelOf(const QWidget& field)
{
    const QList<QLabel*> labels = field.window()->findChildren<QLabel*>();
    const auto label = std::ranges::find(labels, &field, &QLabel::buddy);
    return label == labels.end() ? QString() : (*label)->text();
}

QString NameOf(QWidget& field)
{
    if (!IsField(&field)) // a button with an icon, or a tick before a field
        return field.toolTip();
    if (IsField(field.parentWidget())) // the text within a box
        return field.parentWidget()->accessibleName().isEmpty() ? NameOf(*field.parentWidget())
                                                                : field.parentWidget()->accessibleName();
    // a slider with its number box, or a number with its unit, has the label of the two
    const QString ofBoth = field.isWindow() ? QString() : LabelOf(*field.parentWidget());
    for (const QString& name : { CaptionBefore(field), ofBoth, field.toolTip() })
        if (!name.isEmpty())
            return QAction(name).iconText();
    for (const QWidget* around = field.parentWidget(); around; around = around->parentWidget())
        if (const auto* group = qobject_cast<const QGroupBox*>(around))
            return QAction(group->title()).iconText();
    return field.window()->windowTitle();
}

bool LacksName(const QWidget& widget)
{
    if (IsField(&widget))
        return LabelOf(widget).isEmpty();
    const auto* button = qobject_cast<const QAbstractButton*>(&widget);
    return button && button->text().isEmpty() && !button->toolTip().isEmpty();
}

void GiveName(QWidget& widget)
{
    if (widget.accessibleName().isEmpty())
        widget.setAccessibleName(NameOf(widget));
    if (!qobject_cast<QComboBox*>(&widget) || !widget.parentWidget() || !LabelOf(widget).isEmpty())
        return;
    // Qt calls this one by its value, and leaves its name to a label.
    auto* label = new QLabel(widget.accessibleName().replace('&', "&&"), widget.parentWidget());
    label->hide();
    label->setBuddy(&widget);
}

// A tool tip's text without its markup.
class TSpokenTip : public QAccessibleWidget
{
public:
    explicit TSpokenTip(QLabel& label)
        : QAccessibleWidget(&label, QAccessible::ToolTip)
        , fLabel(label)
    { }
    static bool IsFor(const QLabel& label) { return label.windowType() == Qt::ToolTip; }
    QString text(QAccessible::Text kind) const override
    {
        if (kind != QAccessible::Name)
            return QAccessibleWidget::text(kind);
        return Qt::mightBeRichText(fLabel.text()) ? QTextDocumentFragment::fromHtml(fLabel.text()).toPlainText()
                                                  : fLabel.text();
    }

private:
    const QLabel& fLabel;
};

// Asked once for each widget, before Qt makes its own interface, and only when somebody listens.
QAccessibleInterface* NameControl(const QString& className, QObject* object)
{
    auto* widget = qobject_cast<QWidget*>(object);
    const bool isOwn = widget && className == "QWidget" && !qobject_cast<QTabWidget*>(widget); // Qt knows nothing of it
    if (isOwn && widget->focusPolicy() != Qt::NoFocus)
        return new QAccessibleWidget(widget, QAccessible::Graphic);
    if (!widget || className != QLatin1String(object->metaObject()->className()))
        return nullptr;
    if (LacksName(*widget) && (widget->accessibleName().isEmpty() || qobject_cast<QComboBox*>(widget)))
        QMetaObject::invokeMethod( // naming it asks for the interface that is being made
            widget, [widget] { GiveName(*widget); }, Qt::QueuedConnection);
    if (auto* label = qobject_cast<QLabel*>(widget))
        return TSpokenTip::IsFor(*label) ? new TSpokenTip(*label) : nullptr;
    return qobject_cast<TZidarUdView*>(widget) ? new QAccessibleWidget(widget, QAccessible::Graphic) : nullptr;
}

} // namespace

void NameControlsForReaders()
{
    QAccessible::installFactory(NameControl);
}

// In place of Qt's own, which never returns from the end of a text, nor from its beginning where no word starts there.
// Each field of one line asks this function by its name, also one within a box, and finds the program's before Qt's:
// tools/check-install sees to that.
QString QAccessibleTextInterface::textAtOffset(
    int place, QAccessible::TextBoundaryType kind, int* start, int* end) const
{
    const QString whole = text(0, characterCount());
    const int size = int(whole.size());
    if (place == -1)
        place = size;
    *start = *end = -1;
    if (whole.isEmpty() || place < 0 || place > size || (place == size && kind == QAccessible::CharBoundary))
        return {};
    *start = 0;
    *end = size;
    if (kind <= QAccessible::SentenceBoundary) {
        using TFinder = QTextBoundaryFinder;
        constexpr TFinder::BoundaryType Kinds[] = { TFinder::Grapheme, TFinder::Word, TFinder::Sentence };
        TFinder finder(Kinds[kind], whole);
        for (int edge = 0; edge >= 0 && edge < *end; edge = int(finder.toNextBoundary()))
            if (finder.boundaryReasons() & (TFinder::StartOfItem | TFinder::EndOfItem))
                (edge <= place ? *start : *end) = edge;
    }
    return whole.mid(*start, *end - *start);
}
