// Labels beside values that are edited in place.
#pragma once

#include <QTableWidget>
#include <QTimer>

class TPropertyGrid : public QTableWidget
{
    Q_OBJECT
public:
    TPropertyGrid(const char* name, const QString& title, QWidget* parent = nullptr);

    // Rows count from 0. New ones are empty and can be edited.
    void SetLabels(const QStringList& labels);
    void SetEditable(int row, bool editable);
    void SetTall(int row); // for long free texts
    void SetHint(int row, const QString& hint); // below the label of a tall one

    QString Label(int row) const { return item(row, 0)->text().section('\n', 0, 0); }
    QString Value(int row) const { return item(row, 1)->text(); }
    void SetValue(int row, const QString& text); // as it is stored: the row is then not edited
    void SetStoredValue(int row, const QString& text); // the same, but an edit stays
    void EditValue(int row, const QString& text); // as the user would
    bool IsEdited(int row) const;
    bool IsEdited() const; // any row, or the text in the open editor
    void EndEditing(); // takes what was typed
    bool IsComposing() const { return fIsComposing; } // a syllable, or an accent that waits for its letter

    QString SelectionText() const; // the current cell and a line end
    QStringList CommaText() const; // the title and the rows, quoted where needed

Q_SIGNALS:
    void Edited(); // with each key too

protected:
    // Tab goes through the values that can be edited, and on to the next widget behind the last one.
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    void closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint hint) override;
    void focusInEvent(QFocusEvent* event) override;
    void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void inputMethodEvent(QInputMethodEvent* event) override;
    bool event(QEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void keyboardSearch(const QString&) override { } // what is typed further would replace the value found
    bool viewportEvent(QEvent* event) override;

private:
    QModelIndex EditableFrom(int row, int step) const;

    QTimer fEditSoon;
    bool fIsTyping = false, fIsComposing = false;
};
