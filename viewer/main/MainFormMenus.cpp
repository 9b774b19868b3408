// Which commands the main window has, and where they stand.
#include "viewer/main/MainForm.h"

#include "controls/files/browser/AddressBox.h"
#include "controls/files/tree/FolderTree.h"
#include "suite/about/AboutBox.h"
#include "suite/launch/LaunchCommands.h"
#include "suite/launch/OpenWithCommands.h"
#include "suite/marks/MarkCommands.h"
#include "suite/marks/MarkPainting.h"
#include "suite/picture/PictureCommands.h"
#include "suite/picture/PictureView.h"
#include "suite/wallpaper/WallpaperForm.h"
#include "viewer/batch/BatchCommands.h"
#include "viewer/browsing/BrowsingPanes.h"
#include "viewer/browsing/BrowsingStatus.h"
#include "viewer/browsing/Preview.h"
#include "viewer/commands/FileCommands.h"
#include "viewer/commands/FilterBar.h"
#include "viewer/commands/ListPresentation.h"
#include "viewer/commands/NavigationCommands.h"
#include "viewer/commands/ShellToolbar.h"
#include "viewer/options/Options.h"

#include <QGridLayout>
#include <QMenuBar>
#include <QToolButton>

namespace {

const TCommandNames Launchers = { "Carrowby1", "Editor1", "FileSearch1" };
const TCommandNames FurtherLaunchers = { "PanoptraViewer1", "Kestrane1" };

} // namespace

void TMainForm1::MakeCommands()
{
    AddFileCommands(fCommands, *fPanes);
    AddNavigationCommands(fCommands, *fPanes, *fPreview);
    AddListPresentationCommands(fCommands, *fPanes);
    AddPictureCommands(fCommands, fPreview->Picture(),
        { [this](int direction) { fPanes->Step(direction); }, [this] { return fPanes->Details().Count() > 0; } });
    fCommands.Add({
        { "FullScreen1", tr("Full Screen"), "view-fullscreen", { Qt::Key_Return, Qt::Key_Enter },
            [this] { OpenInFullView(); }, [this] { return IsImageShown() && fPanes->SelectedCount() == 1; } },
        { "ExpandedView1", tr("Expanded View"), "view-split-left-right", { Qt::CTRL | Qt::SHIFT | Qt::Key_X },
            [this] { fPanes->SetExpanded(!fPanes->IsExpanded()); }, Always, [this] { return fPanes->IsExpanded(); },
            [this] { return !fImageInfo.IsShown() && !fMultipage.IsShown(); } },
        { "Options1", tr("&Options"), "configure", {}, [this] { Options1Click(); } },
        { "Exit1", tr("E&xit"), "application-exit", { Qt::ALT | Qt::Key_F4 }, [this] { close(); } },
    });
    fCommands.LimitKeysTo(fPreview->Picture(), { "FullScreen1", "PreviousImage1", "NextImage1" });

    AddLaunchCommands(fCommands, *fPanes, Launchers + FurtherLaunchers);
    AddOpenWithCommands(fCommands, *fPanes, Options().OpenWith);
    AddMailCommand(fCommands, *fPanes);
    AddWallpaperCommands(fCommands, *fPanes, [this] { return IsImageShown(); });
    const TSelectOnly selectOnly = [this](const QStringList& paths) { fPanes->ActiveList().KeepSelected(paths); };
    AddInfoCommands(fCommands, *fPanes, selectOnly);
    AddRenameSelectedCommand(fCommands, *fPanes, selectOnly);
    AddHelpMenu(fCommands);

    TCheckOption& showMarks = Options().General.ShowRatingandColorLabels;
    AddMarkCommands(fCommands, *fPanes, showMarks);
    ShowMarksOn(
        fPreview->Picture(), showMarks, [this] { return fPanes->IsVideoSelected() && fPreview->Picture().IsEmpty(); });
    ShowMarksOn(fPanes->Thumbnails(), showMarks);
}

void TMainForm1::MakeMenus()
{
    fCommands.AddMenu({ "File1", tr("&File"), "",
        { "New1", "", "SetWallpaper1", "ImageInfo1", "MultipageView1", "OpenWith1", "", "Properties1", "", "Exit1" } });
    fCommands.AddMenu({ "Edit1", tr("&Edit"), "",
        { "Cut1", "Copy1", "Paste1", "", "Delete1", "Rename1", "", "SelectAll1", "DeselectAll1",
            "InvertSelection1" } });
    fCommands.AddMenu({ "Tools1", tr("&Tools"), "",
        TCommandNames { "MapNetworkDrive1", "DisconnectNetworkDrive1", "", "AddToFavorites1", "Favorites1", "",
            "SetImageInfo1", "RatingColorLabels1", "RenameSelected1", "CompareImages1", "", "SaveContent1",
            "GenerateImageInfotoCSV1", "Video1", "EmailSelected1", "" }
            + Launchers + FurtherLaunchers + TCommandNames { "", "Options1" } });
    fCommands.AddMenu({ "View1", tr("Vie&w"), "",
        { "OpenFileExplorerHere1", "ExpandedView1", "", "ModeSwitch1", "ModeSwitch2", "", "Refresh1", "FilterPopupMenu",
            "", "ChangeView1", "SortAscending1", "SortDescending1" } });
    fCommands.Fill(*menuBar(), { "File1", "Edit1", "Tools1", "View1", "Help1" });
}

void TMainForm1::MakePopupMenus()
{
    fCommands.AddMenu({ "PopupMenuNew", {}, "",
        { "ChangeView1", "SortAscending1", "SortDescending1", "Refresh1", "ReloadThumbnail1", "", "Back1", "Forward1",
            "", "New1", "Cut1", "Copy1", "Paste1", "Delete1", "Rename1", "", "SelectAll1", "DeselectAll1", "",
            "OpenWith1", "RatingColorLabels1", "", "OpenFileExplorerHere1", "Properties1" } });
    fCommands.AddMenu({ "PopupMenu1", {}, "",
        TCommandNames { "FullScreen1", "" } + PictureMenus
            + TCommandNames { "", "SetWallpaper1", "ImageInfo1", "MultipageView1", "Video1", "Editor1" } });
    fCommands.SetPopupMenu(fPanes->Details(), "PopupMenuNew");
    fCommands.SetPopupMenu(fPanes->Thumbnails(), "PopupMenuNew");
    fCommands.SetPopupMenu(fPanes->Tree(), "PopupMenuMRU");
    fCommands.SetPopupMenu(fPreview->Picture(), "PopupMenu1");
}

void TMainForm1::MakeToolBars()
{
    const TCommandNames imageCommands = { "", "FullScreen1", "SetWallpaper1", "ImageInfo1", "MultipageView1" };
    fCommands.Fill(fPanes->TreeBar(),
        { "Cut1", "Copy1", "Paste1", "", "Refresh1", "ShowFilterButton", "", "AddToFavorites1", "Favorites1",
            "CompareImages1", "", "AddShellToolBarButton", "RemoveShellToolBarButtons" });
    fCommands.Fill(fPanes->ThumbnailBar(),
        TCommandNames { "ChangeView1", "SortAscending", "SortDescending", "", "ThumbSizeButton", "ReloadThumbnail1" }
            + imageCommands);
    fCommands.Fill(fPanes->DetailsBar(), TCommandNames { "RenameSelected1" } + Launchers);
    fPanes->DetailsBar().setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    fPanes->DetailsBar().setHidden(std::ranges::none_of(fPanes->DetailsBar().actions(), &QAction::isVisible));
    fCommands.Fill(fPreview->Bar(), PictureBar + imageCommands);
    for (const auto& [name, menu] :
        { std::pair("ShowFilterButton", "FilterPopupMenu"), std::pair("RemoveShellToolBarButtons", "PopupMenu2") }) {
        QToolButton& button = fCommands.Button(fPanes->TreeBar(), name);
        button.setMenu(&fCommands.Menu(menu));
        button.setPopupMode(QToolButton::MenuButtonPopup);
    }

    QToolBar* addressBar = MakeToolBar("Panel5", tr("Address"));
    fPanes->Address().setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    fCommands.AddWidget("VirtualExplorerCombobox1", fPanes->Address());
    fCommands.Fill(*addressBar, { "Back1", "Forward1", "UpFolder1", "VirtualExplorerCombobox1", "ExpandedView1" });
    AddHistoryMenus(fCommands, *addressBar, *fPanes);
    MakeLayout(*addressBar);
}

// A few folder buttons stand beside the address; more of them get a line of their own.
void TMainForm1::MakeLayout(QToolBar& addressBar)
{
    constexpr int ButtonsBesideAddress = 4;
    setCentralWidget(new QWidget);
    auto* layout = new QGridLayout(centralWidget());
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(&addressBar, 0, 0);
    layout->addWidget(fShellToolbar, 0, 1);
    layout->addWidget(fFilter, 2, 0, 1, 2);
    layout->addWidget(fPanes, 3, 0, 1, 2);
    layout->setColumnStretch(0, 1);
    layout->setRowStretch(3, 1);
    connect(fShellToolbar, &TShellToolbar::ButtonsChanged, layout, [this, layout] {
        layout->removeWidget(fShellToolbar);
        if (fShellToolbar->Folders().size() > ButtonsBesideAddress)
            layout->addWidget(fShellToolbar, 1, 0, 1, 2);
        else
            layout->addWidget(fShellToolbar, 0, 1);
    });
    setStatusBar(fStatus);
}
