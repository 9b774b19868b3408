#include "panoptra/main/PanoptraMain.h"

#include "panoptra/options/Options.h"
#include "platform/SettingsFolders.h"
#include "suite/about/AboutBox.h"
#include "suite/application/WindowTitle.h"
#include "suite/favorites/ImageList.h"
#include "suite/favorites/ThumbnailPane.h"
#include "suite/launch/LaunchCommands.h"
#include "suite/launch/Launchers.h"
#include "suite/launch/OpenWithCommands.h"
#include "suite/launch/PathList.h"
#include "suite/settings/FormStorage.h"

#include <QDropEvent>
#include <QMenuBar>
#include <QMimeData>
#include <QScreen>
#include <QSplitter>
#include <QToolBar>
#include <QToolButton>

TPanoptraMain::TPanoptraMain()
    : fList(new TImageList(
        fCommands, tr("Add pictures to the list, or drop them here.\nA click on one shows it in the image windows.")))
    , fPane(new TThumbnailPane(fCommands, *fList))
{
    setObjectName("PanoptraMain");
    setAcceptDrops(true);
    auto* splitter = new QSplitter;
    splitter->setChildrenCollapsible(false);
    splitter->addWidget(fList);
    splitter->addWidget(fPane);
    setCentralWidget(splitter);
    MakeCommands();
    MakeMenus();

    connect(fList, &TEntryList::Changed, this, &TPanoptraMain::ShowListPosition);
    connect(fList, &TEntryList::Clicked, this, &TPanoptraMain::ShowChosen);
    connect(&fScreens, &TScreenWindows::Step, this,
        [this](int direction) { fList->Choose(fList->ChosenRow() + direction); });
    connect(&fSettingsWatch, &TFolderWatch::Changed, this, &TPanoptraMain::PickUpHandOverFiles);
    connect(this, &TProgramForm::Ended, &fScreens, &TScreenWindows::Hide);
    ShowListPosition();
    fList->setFocus();
}

void TPanoptraMain::MakeCommands()
{
    const auto installed = [](const char* program) { return [is = IsProgramInstalled(program)] { return is; }; };
    fCommands.Add({
        { "Editor1", tr("Editor"), "document-edit", { Qt::CTRL | Qt::Key_E },
            [this] { StartEditor(this, fList->SelectedPaths()); }, [this] { return fList->SelectedCount() > 0; }, {},
            installed("Editor"), tr("Launch Editor") },
        { "Search1", tr("&Search"), "edit-find", {}, [this] { StartSearch(fList->ShownFolder()); },
            [this] { return fList->SelectedCount() == 1; }, {}, installed("Search"), tr("Launch Search") },
        { "Options1", tr("Options"), "configure", {}, [this] { ShowOptions(*this); } },
        { "Exit1", tr("E&xit"), "application-exit", { Qt::ALT | Qt::Key_F4 }, [this] { close(); } },
    });
    AddLaunchCommands(fCommands, *fList, { "Kestrane1" });
    AddOpenWithCommands(fCommands, *fList, Options().OpenWith, [this] { return fList->SelectedCount() == 1; });
    AddHelpMenu(fCommands);
}

void TPanoptraMain::MakeMenus()
{
    fCommands.AddMenu(
        { "File1", tr("&File"), "", { "LoadFavorites1", "SaveFavorites1", "", "OpenWith1", "", "Exit1" } });
    fCommands.AddMenu({ "Tools1", tr("&Tools"), "", { "Editor1", "Search1", "Kestrane1", "", "Options1" } });
    fCommands.Fill(*menuBar(), { "File1", "Tools1", "Help1" });
    fCommands.AddMenu({ "PopupMenu1", {}, "", { "GoTo1", "", "BrowseAll1", "Reload1", "", "SelectAll1" } });
    fCommands.SetPopupMenu(*fList, "PopupMenu1");
    fCommands.SetPopupMenu(*fPane, "PopupMenu1");

    AddToolBar("ToolBar1", tr("Image"), Qt::TopToolBarArea,
        { "RotateCW1", "RotateCCW1", "", "ZoomComboBox", "ZoomIn1", "ZoomOut1", "", "GoTo1" }, { "GoTo1" });
    addToolBarBreak();
    AddToolBar("ToolBar2", tr("List"), Qt::TopToolBarArea,
        { "LoadFavorites1", "SaveFavorites1", "", "AddToList1", "ClearAll1", "ClearSelection1", "", "MoveUp1",
            "MoveDown1" },
        { "AddToList1", "ClearAll1", "ClearSelection1" });
    AddToolBar("ToolBar3", tr("Programs and Browsing"), Qt::BottomToolBarArea,
        { "Editor1", "Search1", "", "BrowseAll1", "Reload1" }, { "Editor1", "Search1", "BrowseAll1" });
    fCommands.Update();
}

void TPanoptraMain::AddToolBar(const char* name, const QString& title, Qt::ToolBarArea area, const TCommandNames& names,
    const TCommandNames& captioned)
{
    QToolBar* bar = MakeToolBar(name, title);
    addToolBar(area, bar);
    fCommands.Fill(*bar, names);
    for (const QByteArray& command : captioned)
        fCommands.Button(*bar, command).setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
}

// ---- Life

void TPanoptraMain::Start(const QStringList& arguments)
{
    constexpr int Frame = 32; // about; the desktop tells only once the window is shown
    const QRect desktop = screen()->availableGeometry();
    if (!RestoreForm(*this, PanoptraIni(), QString::fromUtf16(OptionsSection))) {
        const int besideFirstImage = std::clamp(desktop.width() - 785, 480, 647);
        setGeometry(desktop.right() - besideFirstImage, 0, besideFirstImage, 0);
    }
    const QRect room =
        QGuiApplication::screenAt(pos()) ? QGuiApplication::screenAt(pos())->availableGeometry() : desktop;
    setGeometry(geometry().x(), room.top() + Frame - 4, width(), room.height() - Frame);
    show();
    fSettingsWatch.Watch(SettingsFolder());
    PickUpHandOverFiles();
    fList->AddImages(arguments);
}

void TPanoptraMain::OpenAgain(const QStringList& arguments)
{
    TProgramForm::OpenAgain(arguments);
    PickUpHandOverFiles();
    fList->AddImages(arguments);
}

void TPanoptraMain::PickUpHandOverFiles()
{
    if (IsClosing()) // they are for the next start
        return;
    QStringList lines = ClaimUnicodePathList(SettingsFile(PanoptraViewerFilesList));
    lines.removeIf([](const QString& line) { return line.contains(u'|'); }); // of a custom show
    fList->AddImages(lines);
}

void TPanoptraMain::SaveSettings()
{
    fPane->Close();
    fScreens.ImageWindowsWriteToAppStorage();
    Options().WriteToAppStorage();
    SaveForm(*this, PanoptraIni(), QString::fromUtf16(OptionsSection));
}

void TPanoptraMain::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::ActivationChange && isActiveWindow())
        fScreens.EnableCommands();
    TProgramForm::changeEvent(event);
}

// ---- The list

void TPanoptraMain::dragEnterEvent(QDragEnterEvent* event)
{
    TImageList::AcceptFiles(*event);
}

void TPanoptraMain::dropEvent(QDropEvent* event)
{
    fList->AddDropped(*event);
}

void TPanoptraMain::ShowChosen()
{
    if (fList->SelectedCount() == 1)
        fScreens.ShowOnScreenWindows(fList->SelectedPath());
}

void TPanoptraMain::ShowListPosition()
{
    const QString position = QStringLiteral(" - %1 / %2").arg(fList->ChosenRow() + 1).arg(fList->Count());
    SetWholeWindowTitle(*this, "Torvane Panoptra Viewer" + (fList->Count() > 0 ? position : QString()));
}
