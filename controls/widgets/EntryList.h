// A list of texts that the user selects in, sorts by hand and deletes from.
#pragma once

#include <QListView>
#include <QStringListModel>

class TEntryList : public QListView
{
    Q_OBJECT
public:
    explicit TEntryList(const QString& emptyText, QWidget* parent = nullptr); // which stands in it while it is empty

    QStringList Entries() const { return fModel.stringList(); }
    int Count() const { return fModel.rowCount(); }
    std::vector<int> SelectedRows() const; // from the top
    int SelectionCount() const;
    int ChosenRow() const; // that with the focus if it is selected, else the first selected one; -1: none

    void SetEntries(const QStringList& entries); // none is selected
    void Append(const QStringList& entries);
    void Rewrite(const QStringList& entries); // each in its place; empty ones go, and nothing is selected for them
    void DeleteSelected(); // the entry that takes their place is selected
    void MoveSelected(int direction); // by one place, -1 or 1; those at the end stay
    void Choose(int row); // alone, as a click does

    bool MovesAllOrNone = false; // one selected entry at the end holds the others too

Q_SIGNALS:
    void Changed(); // entries or selection
    void Clicked(); // the user has chosen by mouse or keys, also the same again

protected:
    void paintEvent(QPaintEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Replace(const QStringList& entries, const std::vector<int>& selected, int current);

    QStringListModel fModel;
    QString fEmptyText;
};
