#include "controls/widgets/PropertyGrid.h"

#include "controls/commands/Messages.h"

#include <QApplication>
#include <QClipboard>
#include <QHeaderView>
#include <QHelpEvent>
#include <QLineEdit>
#include <QMouseEvent>
#include <QStyledItemDelegate>
#include <QToolTip>

namespace {

constexpr int StoredRole = Qt::UserRole;
constexpr QColor FixedCell(128, 128, 128, 28); // suits light and dark styles

// A screen reader says its property, too.
class TValueItem : public QTableWidgetItem
{
public:
    QVariant data(int role) const override
    {
        return role == Qt::AccessibleTextRole ? static_cast<TPropertyGrid*>(tableWidget())->Label(row()) + ": " + text()
                                              : QTableWidgetItem::data(role);
    }
};

bool TurnsPage(const QKeyEvent& event) // of what the grid stands in
{
    return event.matches(QKeySequence::NextChild) || event.matches(QKeySequence::PreviousChild);
}

// For another field of its window, and not only for another window or page.
bool IsLeft(const QWidget& field)
{
    const QWidget* const next = field.window()->focusWidget();
    return next && next != &field;
}

class TValueDelegate : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    std::function<void()> OnTyped;

    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&, const QModelIndex& index) const override
    {
        auto* editor = new QLineEdit(parent);
        editor->setAccessibleName(index.siblingAtColumn(0).data().toString());
        editor->setMaxLength(INT_MAX);
        if (auto* const grid = static_cast<TPropertyGrid*>(parent->parentWidget()); grid->IsComposing())
            editor->setFocusProxy(grid);
        connect(editor, &QLineEdit::textEdited, this, OnTyped);
        return editor;
    }

    // What is being typed stays when the grid is filled again, and so does what is selected to be typed over.
    void setEditorData(QWidget* editor, const QModelIndex& index) const override
    {
        const auto* field = static_cast<const QLineEdit*>(editor);
        if (!field->isModified() && field->text() != index.data(Qt::EditRole).toString())
            QStyledItemDelegate::setEditorData(editor, index);
    }

    void setModelData(QWidget* editor, QAbstractItemModel* model, const QModelIndex& index) const override
    {
        const bool isTakenBack = editor->focusProxy() && static_cast<QLineEdit*>(editor)->text().isEmpty();
        if (!isTakenBack)
            QStyledItemDelegate::setModelData(editor, model, index);
    }

protected:
    // Who turns to another window or page goes on typing afterwards. In a closed cell that would replace the text.
    bool eventFilter(QObject* editor, QEvent* event) override
    {
        const bool isInput = event->type() == QEvent::InputMethod;
        if (isInput && !static_cast<QInputMethodEvent*>(event)->preeditString().isEmpty())
            OnTyped(); // Qt tells only of what is whole
        const bool isKept = event->type() == QEvent::FocusOut && !IsLeft(*static_cast<QWidget*>(editor));
        const bool turnsPage = event->type() == QEvent::KeyPress && TurnsPage(*static_cast<QKeyEvent*>(event));
        return !isKept && !turnsPage && QStyledItemDelegate::eventFilter(editor, event);
    }
};

QString Quoted(QString cell)
{
    if (std::ranges::none_of(cell, [](QChar c) { return c <= u' ' || c == u'"' || c == u','; }))
        return cell;
    return '"' + cell.replace('"', "\"\"") + '"';
}

} // namespace

TPropertyGrid::TPropertyGrid(const char* name, const QString& title, QWidget* parent)
    : QTableWidget(0, 2, parent)
{
    setObjectName(name);
    setHorizontalHeaderLabels({ title, "" });
    horizontalHeader()->setStretchLastSection(true);
    horizontalHeader()->setDefaultAlignment(Qt::AlignLeft);
    horizontalHeader()->setHighlightSections(false);
    verticalHeader()->hide();
    verticalHeader()->setMinimumSectionSize(18);
    verticalHeader()->setDefaultSectionSize(std::max(18, fontMetrics().height() + 4));
    setSelectionMode(SingleSelection);
    setEditTriggers(DoubleClicked | EditKeyPressed | AnyKeyPressed);
    fEditSoon.setSingleShot(true);
    fEditSoon.callOnTimeout(this, [this] {
        if (state() == NoState && currentItem() && (currentItem()->flags() & Qt::ItemIsEditable))
            edit(currentIndex());
    });
    setTabKeyNavigation(true);
    setVerticalScrollMode(ScrollPerPixel);

    auto* delegate = new TValueDelegate(this);
    delegate->OnTyped = [this] {
        fIsTyping = true;
        Q_EMIT Edited();
    };
    setItemDelegate(delegate);
}

void TPropertyGrid::SetLabels(const QStringList& labels)
{
    setRowCount(0);
    setRowCount(int(labels.size()));
    for (int row = 0; row < rowCount(); row++) {
        auto* label = new QTableWidgetItem(labels[row]);
        label->setFlags(Qt::ItemIsEnabled);
        label->setBackground(FixedCell);
        setItem(row, 0, label);
        setItem(row, 1, new TValueItem);
    }
    int widest = 140;
    for (const QString& label : labels)
        widest = std::max(widest, fontMetrics().horizontalAdvance(label) + 16);
    setColumnWidth(0, std::min(widest, 250));
}

void TPropertyGrid::SetEditable(int row, bool editable)
{
    item(row, 1)->setFlags(item(row, 1)->flags().setFlag(Qt::ItemIsEditable, editable));
    item(row, 1)->setBackground(editable ? QBrush() : FixedCell);
}

void TPropertyGrid::SetTall(int row)
{
    setRowHeight(row, 55);
}

void TPropertyGrid::SetHint(int row, const QString& hint)
{
    item(row, 0)->setText(Label(row) + '\n' + hint);
}

void TPropertyGrid::SetValue(int row, const QString& text)
{
    item(row, 1)->setText(text);
    item(row, 1)->setData(StoredRole, text);
}

void TPropertyGrid::SetStoredValue(int row, const QString& text)
{
    if (!IsEdited(row))
        item(row, 1)->setText(text);
    item(row, 1)->setData(StoredRole, text);
}

void TPropertyGrid::EditValue(int row, const QString& text)
{
    item(row, 1)->setText(text);
    Q_EMIT Edited();
}

bool TPropertyGrid::IsEdited(int row) const
{
    return Value(row) != item(row, 1)->data(StoredRole).toString();
}

bool TPropertyGrid::IsEdited() const
{
    for (int row = 0; row < rowCount(); row++)
        if (IsEdited(row))
            return true;
    return fIsTyping;
}

void TPropertyGrid::EndEditing()
{
    if (QWidget* editor = indexWidget(currentIndex()); editor && state() == EditingState) {
        commitData(editor);
        Q_EMIT itemDelegate()->closeEditor(editor);
    }
}

void TPropertyGrid::closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint hint)
{
    editor->setFocusProxy(nullptr); // Qt would take the keys from the grid, too
    QTableWidget::closeEditor(editor, hint);
    if (std::exchange(fIsTyping, false))
        Q_EMIT Edited();
}

QString TPropertyGrid::SelectionText() const
{
    return (currentItem() ? currentItem()->text() : QString()) + "\r\n";
}

QStringList TPropertyGrid::CommaText() const
{
    QStringList lines = { Quoted(horizontalHeaderItem(0)->text()) + ',' };
    for (int row = 0; row < rowCount(); row++)
        lines += Quoted(Label(row)) + ',' + Quoted(Value(row));
    return lines;
}

// A second click edits, unless it becomes a double click. What is typed meanwhile opens the editor by itself.
void TPropertyGrid::mousePressEvent(QMouseEvent* event)
{
    const QModelIndex cell = indexAt(event->position().toPoint());
    const bool isChosen = cell.isValid() && cell == currentIndex() && selectionModel()->isSelected(cell);
    QTableWidget::mousePressEvent(event);
    if (isChosen && event->button() == Qt::LeftButton && event->modifiers() == Qt::NoModifier)
        fEditSoon.start(QApplication::doubleClickInterval());
}

void TPropertyGrid::mouseDoubleClickEvent(QMouseEvent* event)
{
    fEditSoon.stop();
    QTableWidget::mouseDoubleClickEvent(event);
}

// An editor that took the keys now would break off what is composed, as a syllable.
void TPropertyGrid::inputMethodEvent(QInputMethodEvent* event)
{
    fIsComposing = !event->preeditString().isEmpty();
    const bool opens = state() == NoState && (fIsComposing || !event->commitString().isEmpty());
    if (opens) {
        setCurrentCell(currentRow(), 1);
        edit(currentIndex(), AllEditTriggers, nullptr);
    }
    auto* const editor = static_cast<QLineEdit*>(indexWidget(currentIndex()));
    if (editor && opens)
        editor->selectAll();
    if (editor)
        QCoreApplication::sendEvent(editor, event);
}

// It gets them with the next key that composes nothing.
bool TPropertyGrid::event(QEvent* event)
{
    const bool isPressed = event->type() == QEvent::KeyPress;
    QWidget* const editor =
        isPressed || event->type() == QEvent::ShortcutOverride ? indexWidget(currentIndex()) : nullptr;
    if (!editor || !editor->focusProxy() || fIsComposing)
        return QTableWidget::event(event);
    if (static_cast<QLineEdit*>(editor)->text().isEmpty()) { // all was taken back, as an accent
        closeEditor(editor, QAbstractItemDelegate::RevertModelCache);
        return QTableWidget::event(event);
    }
    if (!isPressed)
        return static_cast<QObject*>(editor)->event(event);
    editor->setFocusProxy(nullptr);
    editor->setFocus();
    return QCoreApplication::sendEvent(editor, event);
}

void TPropertyGrid::focusOutEvent(QFocusEvent* event)
{
    QTableWidget::focusOutEvent(event);
    const QWidget* const editor = indexWidget(currentIndex());
    if (editor && editor->focusProxy() && IsLeft(*this))
        EndEditing();
}

// As a page that another follows, it takes what is typed and leaves the cell open.
void TPropertyGrid::hideEvent(QHideEvent* event)
{
    QTableWidget::hideEvent(event);
    QWidget* const editor = indexWidget(currentIndex());
    if (!editor || !isHidden())
        return;
    commitData(editor);
    static_cast<QLineEdit*>(editor)->setModified(false); // so that it shows what others write meanwhile
    editor->clearFocus(); // else Qt would go on to the next value
    if (std::exchange(fIsTyping, false))
        Q_EMIT Edited();
}

void TPropertyGrid::keyPressEvent(QKeyEvent* event)
{
    fEditSoon.stop();
    if (TurnsPage(*event))
        return event->ignore();
    const bool isTyped = !event->text().isEmpty() && event->text()[0].isPrint();
    const bool isPasted = event->matches(QKeySequence::Paste) && !QGuiApplication::clipboard()->text().isEmpty();
    // On its name: it is the value that is meant.
    if (currentColumn() == 0 && (isTyped || isPasted || event->key() == Qt::Key_F2))
        setCurrentCell(currentRow(), 1);
    if (event->key() == Qt::Key_Delete && currentRow() >= 0) {
        if (item(currentRow(), 1)->flags() & Qt::ItemIsEditable)
            EditValue(currentRow(), {});
        return;
    }
    if (!isPasted || !currentItem() || !(currentItem()->flags() & Qt::ItemIsEditable))
        return QTableWidget::keyPressEvent(event);
    edit(currentIndex()); // with all selected, to be replaced as by typing
    static_cast<QLineEdit*>(indexWidget(currentIndex()))->paste();
}

QModelIndex TPropertyGrid::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers)
{
    if (action != MoveNext && action != MovePrevious)
        return QTableWidget::moveCursor(action, modifiers);
    const int step = action == MoveNext ? 1 : -1;
    return EditableFrom(currentRow() + step, step);
}

QModelIndex TPropertyGrid::EditableFrom(int row, int step) const
{
    for (; row >= 0 && row < rowCount(); row += step)
        if (item(row, 1)->flags() & Qt::ItemIsEditable)
            return indexFromItem(item(row, 1));
    return {};
}

void TPropertyGrid::focusInEvent(QFocusEvent* event)
{
    const bool isForward = event->reason() == Qt::TabFocusReason;
    if (isForward || event->reason() == Qt::BacktabFocusReason)
        if (const QModelIndex value = isForward ? EditableFrom(0, 1) : EditableFrom(rowCount() - 1, -1);
            value.isValid())
            setCurrentIndex(value);
    QTableWidget::focusInEvent(event);
    setAttribute(Qt::WA_InputMethodEnabled);
    if (QWidget* editor = indexWidget(currentIndex()); editor && state() == EditingState)
        editor->setFocus();
}

void TPropertyGrid::currentChanged(const QModelIndex& current, const QModelIndex& previous)
{
    fEditSoon.stop();
    QTableWidget::currentChanged(current, previous);
    setAttribute(Qt::WA_InputMethodEnabled); // also on its name, and for a value that can be edited later
}

bool TPropertyGrid::viewportEvent(QEvent* event)
{
    if (event->type() != QEvent::ToolTip)
        return QTableWidget::viewportEvent(event);
    const auto* help = static_cast<QHelpEvent*>(event);
    const QTableWidgetItem* cell = itemAt(help->pos());
    if (cell && cell->column() == 1 && !cell->text().isEmpty())
        QToolTip::showText(help->globalPos(), PlainToolTip(cell->text().left(2000)), viewport(), visualItemRect(cell));
    else
        QToolTip::hideText();
    return true;
}
