// The entries of the show, in which the user finds the one to go on from.
#pragma once

#include <QDialog>

class QLineEdit;
class TEntryList;

class TJumpToForm : public QDialog
{
    Q_OBJECT
public:
    explicit TJumpToForm(QWidget* parent);

    enum { ListReplaced = Accepted + 1 }; // a result: the entries are void

    int Execute(const QStringList& entries, int selected); // the entry chosen; -1: none

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void SearchFrom(int row);

    QLineEdit* fSearchEdit;
    TEntryList* fPicturesListBox;
};
