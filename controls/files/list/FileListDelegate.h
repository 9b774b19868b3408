// Edits a name in place in a file list or the folder tree.
#pragma once

#include <QStyledItemDelegate>

class TNameDelegate : public QStyledItemDelegate
{
    Q_OBJECT
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    std::function<QRect(const QModelIndex&)> OnNameRect; // where the name stands; absent: in the item's rectangle

    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    void setEditorData(QWidget* editor, const QModelIndex& index) const override;
    void updateEditorGeometry(
        QWidget* editor, const QStyleOptionViewItem& option, const QModelIndex& index) const override;

    // Selects the name without its extension, which rarely is to change.
    static void SelectBaseName(QWidget* editor, bool isFolder);

protected:
    bool eventFilter(QObject* editor, QEvent* event) override;
};
