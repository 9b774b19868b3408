#include "controls/dialogs/files/ChosenName.h"

#include "controls/commands/InnerLoop.h"

#include <QCompleter>
#include <QFileDialog>
#include <QFileSystemModel>
#include <QKeyEvent>
#include <QLineEdit>
#include <QTreeView>

namespace {

// Enter in a list is for what is marked there. Where that has gone, it is for the name, not for the row beside it.
class TEnterForName : public QObject
{
public:
    TEnterForName(QAbstractItemView& list, const QLineEdit& name)
        : QObject(&list)
        , fList(list)
        , fName(name)
    {
        list.installEventFilter(this);
    }

protected:
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() != QEvent::KeyPress || fList.selectionModel()->hasSelection() || fName.text().isEmpty())
            return false;
        const int key = static_cast<QKeyEvent*>(event)->key();
        const bool isForName = key == Qt::Key_Return || key == Qt::Key_Enter;
        if (isForName)
            event->ignore(); // the dialog gets it
        return isForName;
    }

private:
    const QAbstractItemView& fList;
    const QLineEdit& fName;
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

void KeepChosenName(QFileDialog& dialog)
{
    auto* const files = dialog.findChild<QFileSystemModel*>();
    const auto* const name = dialog.findChild<QLineEdit*>("fileNameEdit");
    if (!files || !name)
        return;
    // When the marked file goes, Qt's lists mark the one beside it, unless the selection hears of it before they do.
    const char* const leaving = SIGNAL(rowsAboutToBeRemoved(QModelIndex, int, int));
    for (const char* listName : { "listView", "treeView" }) {
        auto* const list = dialog.findChild<QAbstractItemView*>(listName);
        QObject::disconnect(files, leaving, list, nullptr);
        QObject::connect(files, leaving, list, SLOT(rowsAboutToBeRemoved(QModelIndex, int, int)));
        new TEnterForName(*list, *name);
    }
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
