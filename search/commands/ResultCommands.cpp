#include "search/commands/ResultCommands.h"

#include "controls/commands/FollowedFiles.h"
#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/commands/Translate.h"
#include "controls/dialogs/FileProperties.h"
#include "controls/files/list/ListCommands.h"
#include "controls/files/transfer/TransferWindow.h"
#include "platform/Volumes.h"
#include "search/options/Options.h"
#include "search/results/ResultList.h"
#include "suite/launch/LaunchCommands.h"
#include "suite/launch/Launchers.h"
#include "suite/launch/ListFiles.h"
#include "suite/launch/OpenWithCommands.h"
#include "suite/launch/PathList.h"
#include "suite/marks/MarkCommands.h"

#include <QAction>
#include <QFileDialog>

namespace {

// Whoever types another name may still be in the list, which takes the focus when a search ends.
void DeleteResults(TResultList& list)
{
    const int count = list.SelectedCount();
    const bool areAll = count > 1 && count == list.Count();
    if (!areAll
        || Confirm(&list, QObject::tr("Delete"),
            QObject::tr("Move all %1 files that were found to the trash?").arg(count), {},
            QObject::tr("&Move to Trash")))
        DeleteSelected(list);
}

void AddSelectCommands(TCommands& commands, TResultList& list, const TCondition& idle)
{
    const auto inList = [&list](auto act) {
        return [&list, act] {
            list.setFocus();
            (list.*act)();
        };
    };
    const TCondition listed = [&list, idle] { return idle() && list.Count() > 0; };
    const auto all = inList(&TFileList::SelectAll);
    const auto images = inList(&TResultList::SelectAllImages);
    commands.Add({
        { "SelectAll1", tr("All"), "edit-select-all", { Qt::CTRL | Qt::Key_A }, all, listed },
        { "SelectAll2", tr("Select All"), "edit-select-all", {}, all, listed },
        { "SelectAllImages1", tr("All Images"), "", {}, images, listed },
        { "SelectAllImages2", tr("Select All Images"), "", {}, images, listed },
        { "DeselectAll1", tr("Deselect All"), "edit-select-none", { Qt::CTRL | Qt::SHIFT | Qt::Key_D },
            inList(&TFileList::DeselectAll), listed },
        { "InvertSelection1", tr("Invert"), "edit-select-invert", { Qt::CTRL | Qt::Key_I },
            inList(&TFileList::InvertSelection), listed },
    });
    commands["SelectAll2"].setText(commands["SelectAll2"].text() + '\t'
        + commands["SelectAll1"].shortcut().toString(QKeySequence::NativeText)); // one key can't have two commands
    commands.AddMenu({ "SelectPopupMenu1", tr("Select"), "edit-select-all",
        { "SelectAll1", "SelectAllImages1", "DeselectAll1", "InvertSelection1" }, listed });
}

void AddFileCommands(TCommands& commands, TResultList& list, const TCondition& some)
{
    const auto transfer = [&list](TFileTransfer::TKind kind, const QString& title) {
        return [&list, kind, title] {
            const auto chosen = std::make_shared<const TFollowedFiles>(list.SelectedFiles());
            const QString folder = WaitForAnswer(
                [&] { return QFileDialog::getExistingDirectory(&list, title, FolderToBegin(list.ShownFolder())); });
            if (folder.isEmpty())
                return;
            if (kind == TFileTransfer::Move)
                list.GoOnAfter(chosen->Paths());
            StartTransfer(&list, kind, chosen, folder);
        };
    };
    const TCondition one = [&list, some] { return some() && list.SelectedCount() == 1; };
    commands.Add({
        { "OpenFileExplorerHere1", tr("Open File Explorer Here"), "system-file-manager", {},
            [&list] { ShowInFileExplorer(list, list.ShownFolder()); }, some },
        { "CopyTo1", tr("Copy To"), "", {}, transfer(TFileTransfer::Copy, tr("Copy To")), some },
        { "MoveTo1", tr("Move To"), "", {}, transfer(TFileTransfer::Move, tr("Move To")), some },
        { "Cut1", tr("Cut"), "edit-cut", { Qt::CTRL | Qt::Key_X }, [&list] { CutSelected(list); }, some },
        { "Copy1", tr("Copy"), "edit-copy", { Qt::CTRL | Qt::Key_C }, [&list] { CopySelected(list); }, some },
        { "Delete1", tr("Delete"), "edit-delete", { Qt::Key_Delete }, [&list] { DeleteResults(list); }, some },
        { "DeleteForGood1", tr("Delete for Good"), "", { Qt::SHIFT | Qt::Key_Delete },
            [&list] { DeleteSelected(list, true); }, some },
        { "Rename1", tr("Rename"), "edit-rename", { Qt::Key_F2 }, [&list] { list.EditSelected(); }, one },
        { "Properties1", tr("Properties"), "document-properties", {},
            [&list] { ShowProperties(list, list.SelectedPaths()); }, some },
    });
    commands.LimitKeysTo(list, { "Cut1", "Copy1", "Delete1", "DeleteForGood1", "Rename1" });
}

void SaveFavoritesButtonClick(TResultList& list)
{
    const QString title = tr("Save Favorites");
    if (const QStringList paths = ListablePaths(&list, title, list.SelectedPaths()); !paths.isEmpty())
        SaveListFile(list, title, paths);
}

void AddHandOvers(TCommands& commands, TResultList& list, const TCondition& some)
{
    const auto to = [&list](auto start) { return [&list, start] { start(&list, list.SelectedPaths()); }; };
    commands.Add({
        { "SaveFavoritesButton", tr("Save Favorites"), "document-save", {}, [&list] { SaveFavoritesButtonClick(list); },
            some, {}, {}, tr("Save VFL-File") },
        { "Carrowby1", tr("Carrowby"), "view-presentation", { Qt::CTRL | Qt::Key_S }, to(StartCarrowbyWithFiles), some,
            {}, {}, tr("Launch Carrowby") },
        { "Editor1", tr("Editor"), "document-edit", { Qt::CTRL | Qt::Key_E }, to(StartEditor), some, {}, {},
            tr("Launch Editor") },
        { "PanoptraViewer1", tr("Panoptra Viewer"), "view-multiple-objects", { Qt::CTRL | Qt::Key_U },
            to(StartPanoptraViewer), some },
    });
    AddLaunchCommands(commands, list, { "Kestrane1" });
}

} // namespace

void AddResultCommands(TCommands& commands, TResultList& list, const TCondition& idle)
{
    const TCondition some = [&list, idle] { return idle() && list.SelectedCount() > 0; };
    AddSelectCommands(commands, list, idle);
    AddFileCommands(commands, list, some);
    AddHandOvers(commands, list, some);
    AddOpenWithCommands(commands, list, Options().OpenWith, idle);
    AddMarkCommands(commands, list, QStringLiteral("Uncolored"), some);
    commands.AddMenu({ "PopupMenuForSearchResult", {}, "",
        { "OpenFileExplorerHere1", "CopyTo1", "MoveTo1", "", "Cut1", "Copy1", "Delete1", "Rename1", "", "SelectAll2",
            "SelectAllImages2", "DeselectAll1", "InvertSelection1", "", "Properties1" } });
}
