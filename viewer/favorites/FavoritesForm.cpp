#include "viewer/favorites/FavoritesForm.h"

#include "controls/commands/Messages.h"
#include "controls/commands/MovedFiles.h"
#include "suite/application/OwnedWindow.h"
#include "suite/favorites/CopyMoveDelete.h"
#include "suite/favorites/ImageList.h"
#include "suite/favorites/ThumbnailPane.h"
#include "suite/launch/CustomShows.h"
#include "suite/launch/Help.h"
#include "suite/launch/Launchers.h"
#include "suite/launch/ListFiles.h"
#include "viewer/batch/BatchCommands.h"
#include "viewer/compare/CompareForm.h"

#include <QAction>
#include <QFileInfo>
#include <QSplitter>
#include <QToolBar>
#include <QToolButton>
#include <QVBoxLayout>

TFavoritesForm1::TFavoritesForm1(QWidget* mainWindow)
    : QDialog(mainWindow)
    , fCommands(*this)
    , fList(new TImageList(
          fCommands, tr("Add pictures in the main window with Ctrl+D,\ndrop them here, or load a list.")))
    , fPane(new TThumbnailPane(fCommands, *fList))
{
    setObjectName("FavoritesForm1");
    setModal(true);
    setAcceptDrops(true);
    MakeCommands();
    MakeHandOvers();
    MakeLayout();
    fList->MovesAllOrNone = true;
    fPane->SortedByName = true;
    fPane->Room = [mainWindow] { return mainWindow->geometry(); };
    connect(fList, &TEntryList::Changed, this, &TFavoritesForm1::ListChanged);
    connect(fList, &TEntryList::doubleClicked, this, &TFavoritesForm1::OpenInFullView);
    connect(
        &MovedFiles(), &TMovedFiles::Moved, this,
        [this] {
            if (OnChange)
                OnChange();
        },
        Qt::QueuedConnection); // when the list has followed, whoever heard of it first
    connect(fPane, &TZidarUdMView::ImageDblClick, this, &TFavoritesForm1::OpenInFullView);
    ListChanged();
}

TFavoritesForm1& GetFavoritesForm(QWidget& mainWindow)
{
    return OwnedWindow<TFavoritesForm1>(mainWindow);
}

void TFavoritesForm1::MakeCommands()
{
    const TCondition filled = [this] { return Count() > 0; }, selected = [this] { return Selected() >= 0; };
    fCommands.Add({
        { "FullScreen1", tr("Full Screen"), "view-fullscreen", { Qt::Key_Return, Qt::Key_Enter },
            [this] { Q_EMIT OpenInFullView(); }, selected },
        { "CompareButton1", tr("Compare"), "vcs-diff", {}, [this] { CompareButton1Click(); },
            [this] { return fList->SelectionCount() == 2; }, {}, Always, tr("Compare two Selected Images") },
        { "GotoImagefolder1", tr("Go to Image Folder"), "go-jump", { Qt::CTRL | Qt::Key_G },
            [this] { Q_EMIT GoToFolder(fList->ShownFolder()); }, selected },
        { "RemoveDuplicates1", tr("Remove Duplicates and Sort"), "view-sort-ascending", {},
            [this] { RemoveDuplicates1Click(); }, filled },
        { "RemoveNonExistentImages1", tr("Remove NonExistent Images"), "edit-clear", {},
            [this] { RemoveNonExistentImages1Click(); }, filled },
        { "ModeSwitch1", tr("Preview or Thumbview"), "", { Qt::Key_F12 }, [this] { Q_EMIT ModeSwitch(); } },
        { "Close1", tr("Clos&e"), "window-close", { Qt::Key_Escape }, [this] { reject(); }, Always, {}, Always,
            tr("Close Favorites Window") },
    });
    AddCopyMoveDeleteMenu(fCommands,
        { "1", tr("Copy/ Move / Delete Selected"), tr("Are you sure you want to delete these selected items?"),
            [this] {
                QList<TFile> files;
                for (const QString& path : fList->SelectedPaths())
                    files += { path, {} };
                return files;
            },
            selected, [this](const QStringList& paths) { RemoveEntriesOf(paths); } });
    AddInfoCommands(fCommands, *fList, {}, [this] {
        fList->selectAll();
        return fList->Paths();
    });
    AddHelpCommand(fCommands);
    fCommands["LoadFavorites1"].setText(tr("&Load Favorites"));
    fCommands["SaveFavorites1"].setText(tr("&Save Favorites"));
    fCommands["ClearSelection1"].setText(tr("Clear Selectio&n")); // L is taken
}

void TFavoritesForm1::MakeHandOvers()
{
    const TCondition filled = [this] { return Count() > 0; };
    const auto installed = [](const char* name) { return [is = IsProgramInstalled(name)] { return is; }; };
    fCommands.Add({
        { "Carrowby1", tr("&Carrowby"), "view-presentation", { Qt::CTRL | Qt::Key_S },
            [this] {
                HandOverCustomShow(fList->Entries());
                fList->SetSaved(); // it keeps them
                StartProgram("Carrowby");
            },
            filled, {}, installed("Carrowby"), tr("Launch Carrowby") },
        { "Editor1", tr("Editor"), "document-edit", { Qt::CTRL | Qt::Key_E },
            [this] { StartEditor(this, fList->SelectedPaths()); }, [this] { return Selected() >= 0; }, {},
            installed("Editor"), tr("Launch Editor") },
        { "PanoptraViewer1", tr("Panoptra Viewer"), "view-multiple-objects", { Qt::CTRL | Qt::Key_U },
            [this] {
                fList->selectAll();
                StartPanoptraViewer(this, fList->Paths());
            },
            filled },
    });
}

void TFavoritesForm1::MakeLayout()
{
    fCommands.AddMenu({ "PopupMenu1", {}, "",
        { "GotoImagefolder1", "", "BrowseAll1", "Reload1", "", "SetImageInfo1", "GenerateImageInfotoCSV1", "",
            "RemoveDuplicates1", "RemoveNonExistentImages1", "", "SelectAll1", "", "LoadFavorites1", "SaveFavorites1",
            "", "Carrowby1", "Editor1", "PanoptraViewer1", "", "Close1" } });
    fCommands.SetPopupMenu(*fList, "PopupMenu1");
    fCommands.SetPopupMenu(*fPane, "PopupMenu1");

    const auto makeBar = [this](const char* name, const QString& title, const TCommandNames& names) {
        QToolBar* bar = MakeToolBar(name, title);
        bar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
        fCommands.Fill(*bar, names);
        for (const char* iconOnly : { "MoveUp1", "MoveDown1", "Reload1" })
            if (names.contains(iconOnly))
                fCommands.Button(*bar, iconOnly).setToolButtonStyle(Qt::ToolButtonIconOnly);
        return bar;
    };
    auto* splitter = new QSplitter;
    splitter->setObjectName("Splitter1");
    splitter->setChildrenCollapsible(false);
    splitter->addWidget(fList);
    splitter->addWidget(fPane);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(makeBar("ToolBar1", tr("List"),
        { "LoadFavorites1", "SaveFavorites1", "", "ClearAll1", "ClearSelection1", "", "MoveUp1", "MoveDown1" }));
    layout->addWidget(splitter, 1);
    layout->addWidget(makeBar("ToolBar2", tr("Selected Images"),
        { "Carrowby1", "Editor1", "", "CompareButton1", "CopyMoveDeleteButton1", "BrowseAll1", "Reload1", "",
            "Close1" }));
}

// ---- Showing

// It stands over the main window's lists, and leaves the preview in sight.
void TFavoritesForm1::Open()
{
    constexpr int LeastWidth = 519, Gap = 8;
    const QRect main = parentWidget()->geometry();
    const int chosenWidth = testAttribute(Qt::WA_Resized) ? width() : std::max(LeastWidth, sizeHint().width());
    setGeometry(main.x(), main.y(), chosenWidth, main.height() - Gap);
    show();
    fList->setFocus();
    ListChanged();
}

void TFavoritesForm1::done(int result)
{
    fPane->Close();
    QDialog::done(result);
}

void TFavoritesForm1::ListChanged()
{
    const QString position = QStringLiteral(" - %1 / %2").arg(Selected() + 1).arg(Count());
    setWindowTitle(tr("Favorites") + (Count() > 0 ? position : QString()));
    if (isVisible())
        Q_EMIT Preview(fList->SelectionCount() == 1 ? fList->SelectedPath() : QString());
}

void TFavoritesForm1::dragEnterEvent(QDragEnterEvent* event)
{
    TImageList::AcceptFiles(*event);
}

void TFavoritesForm1::dropEvent(QDropEvent* event)
{
    fList->AddDropped(*event);
}

// ---- As the full view walks it

int TFavoritesForm1::Count() const
{
    return fList->Count();
}

QString TFavoritesForm1::PathAt(int index) const
{
    return ListEntryPath(fList->Entries().value(index));
}

int TFavoritesForm1::Selected() const
{
    return fList->ChosenRow();
}

void TFavoritesForm1::Select(int index)
{
    fList->Choose(index);
}

void TFavoritesForm1::Returned(int)
{
    fList->scrollTo(fList->currentIndex());
    activateWindow();
    fList->setFocus();
}

// ---- Commands

void TFavoritesForm1::CompareButton1Click()
{
    const QStringList paths = fList->SelectedPaths();
    GetCompareForm(*this).Open(paths[1], paths[0], true);
}

// Of entries that differ in case alone, the one added first stays.
void TFavoritesForm1::RemoveDuplicates1Click()
{
    fList->SetEntries(SortedWithoutDuplicates(fList->Entries()));
}

void TFavoritesForm1::RemoveNonExistentImages1Click()
{
    fList->SelectMissing();
    if (Selected() >= 0
        && AskYesOrNo(
            *this, tr("Favorites"), tr("Are you sure you want to remove these items?"), fList->SelectedPaths()))
        fList->DeleteSelected();
}

// What was selected since stays so.
void TFavoritesForm1::RemoveEntriesOf(const QStringList& paths)
{
    const QSet<QString> gone(paths.begin(), paths.end());
    const QStringList selected = fList->SelectedPaths();
    if (std::ranges::all_of(selected, [&](const QString& path) { return gone.contains(path); })) {
        fList->SelectWhere([&](const QString& path) { return gone.contains(path); });
        return fList->DeleteSelected();
    }
    QStringList entries = fList->Entries();
    for (QString& entry : entries)
        if (gone.contains(ListEntryPath(entry)))
            entry.clear();
    fList->Rewrite(entries);
}
