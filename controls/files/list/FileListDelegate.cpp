#include "controls/files/list/FileListDelegate.h"

#include <QKeyEvent>
#include <QLineEdit>

QWidget* TNameDelegate::createEditor(QWidget* parent, const QStyleOptionViewItem&, const QModelIndex&) const
{
    auto* editor = new QLineEdit(parent);
    editor->setAutoFillBackground(true);
    return editor;
}

// Once: whatever happens to the file meanwhile, what is being typed stays.
void TNameDelegate::setEditorData(QWidget* editor, const QModelIndex& index) const
{
    if (auto* edit = qobject_cast<QLineEdit*>(editor); edit && edit->text().isEmpty() && !edit->isModified())
        QStyledItemDelegate::setEditorData(editor, index);
}

void TNameDelegate::updateEditorGeometry(
    QWidget* editor, const QStyleOptionViewItem& option, const QModelIndex& index) const
{
    if (!OnNameRect) {
        QStyledItemDelegate::updateEditorGeometry(editor, option, index);
        return;
    }
    QRect name = OnNameRect(index);
    int height = std::max(name.height(), editor->sizeHint().height());
    editor->setGeometry(name.left(), name.center().y() - height / 2, std::max(name.width(), 120), height);
}

void TNameDelegate::SelectBaseName(QWidget* editor, bool isFolder)
{
    auto* edit = qobject_cast<QLineEdit*>(editor);
    if (!edit || isFolder)
        return;
    qsizetype dot = edit->text().lastIndexOf(QLatin1Char('.'));
    if (dot > 0)
        edit->setSelection(0, int(dot));
}

// A line of text has no use for these keys. The list would go to another file, which the next Delete would hit, or open
// this one.
bool TNameDelegate::eventFilter(QObject* editor, QEvent* event)
{
    constexpr int KeysOfList[] = { Qt::Key_Up, Qt::Key_Down, Qt::Key_PageUp, Qt::Key_PageDown, Qt::Key_Return,
        Qt::Key_Enter };
    const bool isDone = QStyledItemDelegate::eventFilter(editor, event); // Enter takes the name
    return isDone
        || (event->type() == QEvent::KeyPress
            && std::ranges::count(KeysOfList, static_cast<QKeyEvent*>(event)->key()) > 0);
}
