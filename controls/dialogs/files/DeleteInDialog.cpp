#include "controls/dialogs/files/DeleteInDialog.h"

#include "controls/commands/FollowedFiles.h"
#include "controls/commands/Messages.h"
#include "controls/commands/Translate.h"
#include "controls/files/transfer/FileOperations.h"

#include <QAbstractItemView>
#include <QAction>
#include <QFileDialog>
#include <QFileSystemModel>
#include <QShortcut>

namespace {

// Who clicks a photo to save under its name, and presses Delete, wants to clear the name.
bool IsMeant(QFileDialog& dialog, const QList<TFile>& files)
{
    if (std::ranges::any_of(files, [](const TFile& file) { return file.Id.IsFolder; }))
        return true; // DeleteFiles asks
    const QString what =
        files.size() == 1 ? '"' + files[0].Path.section('/', -1) + '"' : tr("these %1 items").arg(files.size());
    return Confirm(&dialog, tr("Delete"), tr("Move %1 to the trash?").arg(what), {}, tr("&Move to Trash"));
}

void DeleteMarked(QFileDialog& dialog, const QAbstractItemView& list)
{
    QStringList paths;
    for (const QModelIndex& row : list.selectionModel()->selectedRows())
        if (row.parent() == list.rootIndex()) // dialogs for folders have the one marked that they show
            paths += row.data(QFileSystemModel::FilePathRole).toString();
    if (paths.isEmpty() || dialog.testOption(QFileDialog::ReadOnly))
        return;
    const QList<TFile> files = TFollowedFiles(paths).Chosen();
    if (IsMeant(dialog, files) && DeleteFiles(&dialog, files, false))
        list.selectionModel()->clearSelection(); // else Qt looks for another file to mark for each that goes
}

} // namespace

void DeleteToTrash(QFileDialog& dialog)
{
    const auto* const list = dialog.findChild<QAbstractItemView*>("listView"); // the other one shares what is marked
    auto* const command = dialog.findChild<QAction*>("qt_delete_action");
    if (!list || !command)
        return;
    const auto remove = [&dialog, list] { DeleteMarked(dialog, *list); };
    QObject::disconnect(command, &QAction::triggered, nullptr, nullptr);
    QObject::connect(command, &QAction::triggered, &dialog, remove);
    for (QShortcut* key : dialog.findChildren<QShortcut*>())
        if (key->key() == QKeySequence(Qt::Key_Delete)) {
            key->setContext(Qt::WidgetShortcut); // among the places it is for them
            QObject::disconnect(key, &QShortcut::activated, nullptr, nullptr);
            QObject::connect(key, &QShortcut::activated, &dialog, remove);
        }
}
