// Beginning and end of the main window, and the windows it opens.
#include "viewer/main/MainForm.h"

#include "controls/commands/Messages.h"
#include "controls/files/tree/FolderTree.h"
#include "platform/IniStore.h"
#include "platform/SettingsFolders.h"
#include "platform/Volumes.h"
#include "suite/application/SuiteApplication.h"
#include "suite/picture/PictureView.h"
#include "suite/settings/ColumnStates.h"
#include "suite/settings/FormStorage.h"
#include "viewer/browsing/BrowsingPanes.h"
#include "viewer/browsing/BrowsingStatus.h"
#include "viewer/browsing/Preview.h"
#include "viewer/commands/FilterBar.h"
#include "viewer/commands/ShellToolbar.h"
#include "viewer/fullview/BigPicture.h"
#include "viewer/main/StartPicture.h"
#include "viewer/options/Options.h"
#include "viewer/options/ViewerOptions.h"

#include <QFileInfo>
#include <QMouseEvent>
#include <QScreen>
#include <QStandardPaths>
#include <QWindow>

namespace {

constexpr char16_t TabWidthKey[] = u"PreviewThumbviewSize_Width";
const QString RecentFoldersFile = QStringLiteral("ViewerMRU.cfg");
const QString ShellToolbarFile = QStringLiteral("ViewerToolBarSettings.cfg");

// How much the right side takes of a maximised window, by the width of the screen; 0: half of it.
int TabWidthForScreen(int width)
{
    constexpr std::pair<int, int> Rest[] = { { 1024, 500 }, { 1152, 506 }, { 1280, 510 }, { 1400, 510 }, { 1440, 510 },
        { 1600, 512 }, { 1680, 508 }, { 1920, 508 }, { 2048, 508 }, { 2560, 508 } };
    for (const auto& [screen, left] : Rest)
        if (screen == width)
            return width - left;
    return 0;
}

} // namespace

TMainForm1::TMainForm1()
    : fCommands(*this)
    , fPanes(new TBrowsingPanes)
    , fPreview(new TPreview(*fPanes))
    , fStatus(new TBrowsingStatus(*fPanes, fPreview->Picture()))
    , fFilter(new TFilterBar(fCommands, fPanes->Browser().Files()))
    , fShellToolbar(new TShellToolbar(fCommands, fPanes->Browser()))
    , fImageInfo(
          fCommands, *fPanes, [this] { return IsImageShown(); }, [this] { return OffersToolWindows(); })
    , fMultipage(
          fCommands, *fPanes, fPreview->Picture(), Qt::RightDockWidgetArea, [this] { return OffersToolWindows(); })
    , fDetailsForFullView(fPanes->Details())
    , fThumbnailsForFullView(fPanes->Thumbnails())
{
    setObjectName("MainForm1");
    setContextMenuPolicy(Qt::NoContextMenu); // Qt's own would list the docked windows
    MakeCommands();
    MakeToolCommands();
    MakeMenus();
    MakePopupMenus();
    MakeToolBars();

    connect(fPanes, &TBrowsingPanes::SelectionChanged, &fCommands, [this] {
        fCommands.Update();
        fImageInfo.LoadandShowImageInfo();
        fMultipage.CheckMultiplePages();
    });
    connect(fPanes, &TBrowsingPanes::Opened, this, [this] {
        fCommands.Run("Play1");
        OpenInFullView();
    });
    connect(&fPreview->Picture(), &TZidarUdView::DblClick, this, [this] {
        fCommands.Run("Play1");
        fCommands.Run("FullScreen1");
    });
    connect(fFilter, &TFilterBar::Closed, fPanes, &TBrowsingPanes::FocusFiles);
    connect(&fPanes->Browser(), &TFolderBrowser::RootChanged, this,
        [this](const QString& folder) { setWindowTitle(folder == "/" ? folder : OneLine(folder.section('/', -1))); });
    LoadSettings();
}

TMainForm1::~TMainForm1() = default;

bool TMainForm1::IsImageShown() const
{
    return fPanes->OnThumbview() ? fPanes->IsImageSelected() : !fPreview->Picture().IsEmpty();
}

// ---- Beginning

void TMainForm1::LoadSettings()
{
    resize(1100, 720);
    RestoreForm(*this, WindowStates(), "Window State");
    LoadColumnStates(fPanes->Details(), WindowStates(), "Column State");
    LoadColumnStates(fPanes->Thumbnails(), WindowStates(), "Column State2");
    fPanes->Browser().History().LoadFromFile(SettingsFile(RecentFoldersFile));
    fShellToolbar->LoadFromFile(SettingsFile(ShellToolbarFile));
}

void TMainForm1::Start(const QStringList& arguments)
{
    const TGeneralOptions& options = Options().General;
    if (arguments.isEmpty())
        fFilter->LoadSettings();
    else
        fFilter->SetEntry(ffAllImages);
    fPanes->SetTabWidth(StartTabWidth());

    const bool alone = StartsInFullView(); // else the window comes first, and the folder is read meanwhile
    const bool found = alone && BrowseToArgument(arguments);
    if (found && OpenInFullViewOnly())
        return;
    if (options.LaunchAsMaximized)
        showMaximized();
    else
        show();
    if (!found && (alone || !BrowseToArgument(arguments)))
        BrowseToStartFolder();
    fPanes->SetThumbview(options.StartinThumbview);
    fPanes->SetExpanded(options.StartInExpandedView);
    QTimer::singleShot(0, &fPanes->Tree(), &TFolderTree::ScrollToSelected);
    fCommands.Update();
}

void TMainForm1::OpenAgain(const QStringList& arguments)
{
    const QString path = StartPath(arguments);
    const QFileInfo named(path);
    const bool isThere = VolumeAnswers(path) && (named.exists() || named.isSymLink());
    if (!isThere && !path.isEmpty() && QApplication::activeWindow()) { // whoever works here, in any window, goes on
        BrowseToArgument(arguments); // says that it is gone
        return;
    }
    if (IsFullViewOpen() && !isThere) {
        TSuiteApplication::BringToFront(FullView());
        BrowseToArgument(arguments); // says that it is gone
        return;
    }
    const bool hidden = std::exchange(fEndWithFullView, false);
    if (IsFullViewOpen() && !FullView().close())
        return;
    if (isThere)
        fFilter->SetEntry(ffAllImages);
    const bool found = BrowseToArgument(arguments);
    if (found && !named.isDir()) // the next keys are meant for it, wherever the last ones went
        fPanes->FocusFiles();
    if (found && hidden && OpenInFullViewOnly())
        return;
    TSuiteApplication::BringToFront(*this);
    if (found && Options().General.FullScreenandExitViewerWhenStartingWithImage)
        OpenInFullView();
}

int TMainForm1::StartTabWidth() const
{
    const TGeneralOptions& options = Options().General;
    if (options.RememberPreviewThumbviewSize)
        return ViewerIni().ReadInteger(OptionsSection, TabWidthKey, 0);
    return options.LaunchAsMaximized ? TabWidthForScreen(screen()->size().width()) : 0;
}

// The panes say so when there is no such thing.
bool TMainForm1::BrowseToArgument(const QStringList& arguments)
{
    return fPanes->Browser().BrowseTo(StartPath(arguments));
}

void TMainForm1::BrowseToStartFolder()
{
    TFolderBrowser& browser = fPanes->Browser();
    const QString pictures = QStandardPaths::writableLocation(QStandardPaths::PicturesLocation);
    for (const QString& folder : { browser.History().NewestThatExists(), pictures, QDir::homePath(), QString("/") })
        if (IsFolderThere(folder) && browser.BrowseTo(folder))
            return;
}

// ---- The mouse's back and forward buttons, whatever control they are pressed over

void TMainForm1::showEvent(QShowEvent* event)
{
    TProgramForm::showEvent(event);
    windowHandle()->installEventFilter(this);
}

bool TMainForm1::eventFilter(QObject*, QEvent* event)
{
    if (event->type() != QEvent::MouseButtonPress && event->type() != QEvent::MouseButtonDblClick)
        return false;
    const Qt::MouseButton button = static_cast<QMouseEvent*>(event)->button();
    if (button != Qt::BackButton && button != Qt::ForwardButton)
        return false;
    if (event->type() == QEvent::MouseButtonPress)
        fCommands.Run(button == Qt::BackButton ? "BrowserBackward" : "BrowserForward");
    return true;
}

// ---- The full view

TBigPicture& TMainForm1::FullView()
{
    if (!fFullView) {
        fFullView = &GetBigPicture();
        fFullView->OnAddToFavorites = [this](const QStringList& paths) { return AddToFavorites(*fFullView, paths); };
        connect(fFullView, &TBigPicture::Closed, this, [this] {
            const bool alone = std::exchange(fEndWithFullView, false);
            if (alone && close())
                return;
            if (alone) // the user lets work on files go on, which needs a window
                TSuiteApplication::BringToFront(*this);
            fPreview->SetCovered(false);
        });
    }
    return *fFullView;
}

bool TMainForm1::IsFullViewOpen() const
{
    return fFullView && fFullView->IsOpen();
}

void TMainForm1::OpenInFullView()
{
    if (fPanes->SelectedCount() != 1 || !fPanes->IsImageSelected() || !fImageInfo.Close())
        return;
    if (!FullView().Open(fPanes->OnThumbview() ? fThumbnailsForFullView : fDetailsForFullView))
        return;
    if (!fPanes->OnThumbview() && !fPanes->ListHasFocus()) // the list opens the file, the preview what it shows
        fMultipage.ShowFrameIn(FullView().Picture());
    fMultipage.CloseMultipageView();
    fPreview->SetCovered(true);
}

bool TMainForm1::OpenInFullViewOnly()
{
    OpenInFullView();
    fEndWithFullView = IsFullViewOpen();
    if (fEndWithFullView) // so it stays, until the user chooses
        Options().General.FullScreenandExitViewerWhenStartingWithImage = true;
    return fEndWithFullView;
}

// ---- Options

void TMainForm1::Options1Click()
{
    if (!fOptions) {
        fOptions = new TViewerOptions(this);
        connect(fOptions, &TViewerOptions::SaveStartFolder, this, [this] {
            if (!fPanes->Browser().History().SaveToFile(SettingsFile(RecentFoldersFile)))
                ShowWarning(fOptions, tr("Options"), tr("The start folder could not be saved."), SettingsFolder());
        });
        connect(fOptions, &QDialog::finished, this, [this] { fCommands.Run("ReloadThumbnail1"); });
        connect(&fCommands["ImageInfo1"], &QAction::toggled, this, &TMainForm1::CheckDockable);
        connect(&fCommands["MultipageView1"], &QAction::toggled, this, &TMainForm1::CheckDockable);
        connect(&fCommands["ExpandedView1"], &QAction::toggled, this, &TMainForm1::CheckDockable);
    }
    CheckDockable();
    Options().WriteToAppStorage();
    TSuiteApplication::BringToFront(*fOptions);
}

void TMainForm1::CheckDockable()
{
    fOptions->SetImageInfoandMultipageViewDockable(
        !fCommands["ExpandedView1"].isChecked() && !fCommands["ImageInfo1"].isChecked() && !fMultipage.IsShown());
}

// ---- End

bool TMainForm1::FormCloseQuery()
{
    return TProgramForm::FormCloseQuery() && MayForgetFavorites()
        && (!IsFullViewOpen() || FullView().CloseImageInfo()) // at the end of the session
        && CloseToolWindows();
}

bool TMainForm1::HasUnsavedWork() const
{
    return TProgramForm::HasUnsavedWork() || UnsavedFavorites() > 0 || fImageInfo.IsEdited()
        || (fFullView && fFullView->IsImageInfoEdited());
}

// The two lists of folders lie beside Viewer.ini, whose failure is reported for all.
void TMainForm1::SaveSettings()
{
    const TGeneralOptions& options = Options().General;
    if (options.LastVisitedFolder)
        fPanes->Browser().History().SaveToFile(SettingsFile(RecentFoldersFile));
    fShellToolbar->SaveToFile(SettingsFile(ShellToolbarFile));
    Options().WriteToAppStorage();
    fFilter->SaveSettings();
    if (options.RememberPreviewThumbviewSize && fPanes->TabWidth() > 0)
        ViewerIni().WriteInteger(OptionsSection, TabWidthKey, fPanes->TabWidth());
    if (isVisible())
        SaveForm(*this, WindowStates(), "Window State");
    if (fPreview->isVisible() && !fPanes->IsExpanded())
        KeepPreviewSize(fPreview->Picture().ClientSize());
    SaveColumnStates(fPanes->Details(), WindowStates(), "Column State");
    SaveColumnStates(fPanes->Thumbnails(), WindowStates(), "Column State2");
}
