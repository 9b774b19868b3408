#include "controls/dialogs/files/ChosenName.h"

#include "controls/commands/InnerLoop.h"
#include "controls/files/disk/FileTypes.h"

#include <QCompleter>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QFileSystemModel>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>
#include <QStyledItemDelegate>
#include <QTreeView>

namespace {

bool HoldsFile(const QFileSystemModel& files, const QModelIndexList& rows)
{
    return std::ranges::any_of(rows, [&files](const QModelIndex& row) { return !files.isDir(row); });
}

// Whoever opens all that is marked means the photos: Qt would go into the first folder among them.
void UnmarkFoldersAmongFiles(const QFileSystemModel& files, QItemSelectionModel& marked)
{
    const QModelIndexList rows = marked.selectedRows();
    if (!HoldsFile(files, rows))
        return;
    QItemSelection folders; // in ranges: single rows would take long when they are thousands
    for (const QModelIndex& row : rows)
        if (!files.isDir(row))
            continue;
        else if (!folders.isEmpty() && folders.last().bottom() + 1 == row.row())
            folders.last() = QItemSelectionRange(folders.last().topLeft(), row);
        else
            folders.select(row, row);
    if (!folders.isEmpty())
        marked.select(folders, QItemSelectionModel::Deselect | QItemSelectionModel::Rows);
}

// Enter in a list is for the name, which tells of the marked files or of the one that has gone, not for the row that
// the keys are on. Only a marked folder is entered.
class TEnterForName : public QObject
{
public:
    TEnterForName(QAbstractItemView& list, const QFileSystemModel& files, QLineEdit& name)
        : QObject(&list)
        , fList(list)
        , fFiles(files)
        , fName(name)
    {
        list.installEventFilter(this);
        name.installEventFilter(this);
    }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
        if (key != Qt::Key_Return && key != Qt::Key_Enter)
            return false;
        if (watched == &fName)
            UnmarkFoldersAmongFiles(fFiles, *fList.selectionModel());
        if (!fList.hasFocus() || fName.text().isEmpty()) // or a file is renamed
            return false;
        const QModelIndexList marked = fList.selectionModel()->selectedRows();
        const bool isForName = marked.isEmpty() || HoldsFile(fFiles, marked);
        if (isForName)
            event->ignore(); // the dialog gets it
        return isForName;
    }

private:
    const QAbstractItemView& fList;
    const QFileSystemModel& fFiles;
    const QLineEdit& fName;
};

// For a file that is renamed in the dialog.
class TNameInDialog : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;
    void setModelData(QWidget* editor, QAbstractItemModel* files, const QModelIndex& file) const override
    {
        auto& typed = dynamic_cast<QLineEdit&>(*editor);
        if (!static_cast<QFileSystemModel*>(files)->isDir(file))
            typed.setText(WithExtensionOf(file.data().toString(), typed.text()));
        QStyledItemDelegate::setModelData(editor, files, file);
    }
};

// Each file that comes or goes fills Qt's list of proposals anew, and the arrow keys would begin at its top again.
void KeepProposal(const QLineEdit& name, QCompleter& proposals)
{
    const QAbstractItemModel* const model = proposals.completionModel();
    const auto goOn = [&name, &proposals, model] {
        const QModelIndexList now = model->match(model->index(0, 0), Qt::EditRole, name.text(), 1, Qt::MatchExactly);
        if (!now.isEmpty() && proposals.popup()->isVisible())
            proposals.popup()->selectionModel()->setCurrentIndex(now.first(), QItemSelectionModel::NoUpdate);
    };
    QObject::connect(model, &QAbstractItemModel::modelReset, &proposals, goOn, Qt::QueuedConnection);
}

} // namespace

QString WithoutSpacesAtEnd(QString name)
{
    while (name.endsWith(' '))
        name.chop(1);
    return name;
}

void KeepChosenName(QFileDialog& dialog)
{
    auto* const files = dialog.findChild<QFileSystemModel*>();
    auto* const name = dialog.findChild<QLineEdit*>("fileNameEdit");
    if (!files || !name)
        return;
    // When the marked file goes, Qt's lists mark the one beside it, unless the selection hears of it before they do.
    const char* const leaving = SIGNAL(rowsAboutToBeRemoved(QModelIndex, int, int));
    for (const char* listName : { "listView", "treeView" }) {
        auto* const list = dialog.findChild<QAbstractItemView*>(listName);
        QObject::disconnect(files, leaving, list, nullptr);
        QObject::connect(files, leaving, list, SLOT(rowsAboutToBeRemoved(QModelIndex, int, int)));
        new TEnterForName(*list, *files, *name);
        list->setItemDelegate(new TNameInDialog(list));
    }
    auto* const marked = dialog.findChild<QAbstractItemView*>("listView")->selectionModel(); // of both lists
    if (const auto* const buttons = dialog.findChild<QDialogButtonBox*>("buttonBox"))
        if (const QPushButton* const open = buttons->button(QDialogButtonBox::Open)) // before it is clicked
            QObject::connect(open, &QPushButton::pressed, files, [=] { UnmarkFoldersAmongFiles(*files, *marked); });
    if (QCompleter* const proposals = name->completer())
        KeepProposal(*name, *proposals);
    // Who gives the old photo another name in the dialog itself is about to save under the one it had.
    if (dialog.acceptMode() == QFileDialog::AcceptSave)
        QObject::connect(files, &QFileSystemModel::fileRenamed, &dialog,
            [&dialog](const QString& folder, const QString&, const QString& now) {
                if (!QFileInfo(QDir(folder), now).isDir())
                    dialog.findChild<QTreeView*>("treeView")->clearSelection();
            });
}

// After a question the dialog itself may name other files: it goes on following its folder.
QStringList WaitForFiles(QFileDialog& dialog)
{
    QStringList agreed;
    const QObject noting;
    dialog.setSupportedSchemes({ "file" }); // a desktop's own dialog tells only of those
    QObject::connect(
        &dialog, &QFileDialog::filesSelected, &noting, [&agreed](const QStringList& files) { agreed = files; });
    return WaitForAnswer(dialog) == QDialog::Accepted ? agreed : QStringList();
}
