#include "viewer/commands/FileCommands.h"

#include "controls/commands/Commands.h"
#include "controls/commands/Translate.h"
#include "controls/dialogs/FileProperties.h"
#include "controls/files/list/ListCommands.h"
#include "controls/files/tree/FolderTree.h"
#include "viewer/browsing/BrowsingPanes.h"
#include "viewer/commands/FileListing.h"

#include <QGuiApplication>

namespace {

template <typename TAct> std::function<void()> OnFocusedView(TBrowsingPanes& panes, TAct act)
{
    return [&panes, act] {
        if (panes.TreeHasFocus())
            act(panes.Tree());
        else if (panes.ListIsMeant())
            act(panes.ActiveList());
    };
}

bool ShiftIsHeld()
{
    return QGuiApplication::keyboardModifiers().testFlag(Qt::ShiftModifier);
}

int FocusedCount(const TBrowsingPanes& panes)
{
    if (panes.TreeHasFocus())
        return int(panes.Tree().SelectedPaths().size());
    return panes.ListIsMeant() ? panes.ActiveList().SelectedCount() : 0;
}

void AddFocusCommands(TCommands& commands, TBrowsingPanes& panes)
{
    const auto focused = [&panes](auto act) { return OnFocusedView(panes, act); };
    const TCondition canPaste = [&panes] { return panes.ListIsMeant() || FocusedCount(panes) > 0; };
    const TCondition some = [&panes] { return FocusedCount(panes) > 0; };
    const TCondition movable = [&panes] { // a root of the tree stays where it is
        return panes.TreeHasFocus() ? panes.Tree().IsOnMovable() : FocusedCount(panes) > 0;
    };
    QObject::connect(
        panes.Tree().selectionModel(), &QItemSelectionModel::selectionChanged, &commands, &TCommands::UpdateSoon);
    const TCondition one = [&panes, movable] { return movable() && FocusedCount(panes) == 1; };
    commands.Add({
        { "Cut1", tr("Cut"), "edit-cut", { Qt::CTRL | Qt::Key_X }, focused([](auto& view) { CutSelected(view); }),
            movable },
        { "Copy1", tr("Copy"), "edit-copy", { Qt::CTRL | Qt::Key_C }, focused([](auto& view) { CopySelected(view); }),
            some },
        { "Paste1", tr("Paste"), "edit-paste", { Qt::CTRL | Qt::Key_V }, focused([](auto& view) { PasteInto(view); }),
            canPaste },
        { "Delete1", tr("Delete"), "edit-delete", { Qt::Key_Delete },
            focused([](auto& view) { DeleteSelected(view, ShiftIsHeld()); }), movable },
        { "DeleteForGood1", tr("Delete for Good"), "", { Qt::SHIFT | Qt::Key_Delete },
            focused([](auto& view) { DeleteSelected(view, true); }), movable },
        { "Rename1", tr("Rename"), "edit-rename", { Qt::Key_F2 }, focused([](auto& view) { view.EditSelected(); }),
            one },
        { "Properties1", tr("Properties"), "document-properties", {},
            focused([](auto& view) { ShowProperties(view, view.SelectedPaths()); }), some },
    });
}

} // namespace

void AddFileCommands(TCommands& commands, TBrowsingPanes& panes)
{
    AddFocusCommands(commands, panes);

    // The list takes the focus, or the next key would act on the tree's folder.
    const auto inList = [&panes](auto act) {
        return [&panes, act] {
            panes.FocusFiles();
            std::invoke(act, panes.ActiveList());
        };
    };
    const TCondition listShown = [&panes] { return !panes.IsExpanded() || panes.OnThumbview(); };
    commands.Add({
        { "Folder1", tr("Folder"), "folder-new", {}, inList(&MakeFolderIn), listShown },
        { "SelectAll1", tr("Select All"), "edit-select-all", { Qt::CTRL | Qt::Key_A }, inList(&TFileList::SelectAll) },
        { "DeselectAll1", tr("Deselect All"), "edit-select-none", { Qt::CTRL | Qt::SHIFT | Qt::Key_D },
            inList(&TFileList::DeselectAll) },
        { "InvertSelection1", tr("Invert Selection"), "edit-select-invert", { Qt::CTRL | Qt::Key_I },
            inList(&TFileList::InvertSelection) },
        { "SaveContent1", tr("Generate File Listing"), "document-export", { Qt::CTRL | Qt::Key_G },
            [&panes] { SaveContent(panes.Details()); } },
    });
    commands.AddMenu({ "New1", tr("New"), "", { "Folder1" } });
}
