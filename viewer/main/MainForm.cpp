// Beginning and end of the main window, its options, and the full view.
#include "viewer/main/MainForm.h"

#include "controls/files/browser/AddressBox.h"
#include "controls/files/tree/FolderTree.h"
#include "controls/widgets/ProgressWindow.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "platform/IniStore.h"
#include "suite/application/Styles.h"
#include "suite/application/SuiteApplication.h"
#include "suite/settings/ColumnStates.h"
#include "suite/settings/FormStorage.h"
#include "suite/settings/SettingsFolders.h"
#include "suite/settings/SizeTexts.h"
#include "viewer/fullview/BigPicture.h"
#include "viewer/info/ImageInfoForm.h"
#include "viewer/main/FileFilters.h"
#include "viewer/main/Preview.h"
#include "viewer/main/StartPicture.h"
#include "viewer/options/ViewerOptions.h"

#include <QCloseEvent>
#include <QLineEdit>
#include <QMessageBox>
#include <QScreen>
#include <QSplitter>
#include <QStandardPaths>
#include <QTabWidget>

namespace {

constexpr char16_t Section[] = u"ViewerOptions";
const QString RecentFoldersFile = QStringLiteral("ViewerMRU.cfg");

} // namespace

TMainForm1::TMainForm1()
    : fTree(new TFolderTree)
    , fDetails(new TDetailsList)
    , fThumbnails(new TThumbnailList)
    , fAddress(new TAddressBox)
    , fPreview(new TPreview)
    , fDetailsForFullView(*fDetails)
    , fThumbnailsForFullView(*fThumbnails)
{
    setObjectName("MainForm1");
    CreateSettingsFolders();
    fDetails->SetBrowser(&fBrowser);
    fThumbnails->SetBrowser(&fBrowser);
    MakeCommands();
    MakePanels();
    MakeFilterMenu();
    MakeToolBars();
    MakeMenus();
    MakeStatusBar();

    fLoadSoon.setSingleShot(true);
    fLoadSoon.setInterval(0);
    connect(&fLoadSoon, &QTimer::timeout, this, &TMainForm1::LoadPreview);
    connect(&fBrowser, &TFolderBrowser::RootChanged, this, &TMainForm1::FolderChanged);
    connect(&fBrowser, &TFolderBrowser::FolderSizeKnown, this, [this](const QString& folder, qint64 bytes) {
        if (folder != fSizedFolder)
            return;
        fDirectorySize = FormatFileSize(sfAuto, 2, bytes);
        ShowObjects();
    });
    connect(&fBrowser, &TFolderBrowser::BrowseFailed, this,
        [this](const QString&, const QString& message) { QMessageBox::warning(this, tr("Open Folder"), message); });
    connect(&fBrowser.Files(), &TFileListModel::AboutToRemove, this, &TMainForm1::GoOnAfter);
    connect(&fBrowser.History(), &TFolderHistory::Change, this, &TMainForm1::UpdateCommands);
    connect(fPreview, &TPreview::StatusChanged, this, &TMainForm1::ShowPreviewStatus);
    connect(&fPreview->Zoom(), &TZoomCommands::NextImage, this, &TMainForm1::DisplayNextImage);
    connect(&fPreview->Zoom(), &TZoomCommands::PreviousImage, this, &TMainForm1::DisplayPreviousImage);
    connect(&fPreview->Image1(), &TZidarUdView::DblClick, this, &TMainForm1::OpenInFullView);
    for (TFileList* list : { fDetails, fThumbnails }) {
        connect(list, &TFileList::ItemSelectionChanged, this, [this, list] { SelectionChanged(*list); });
        connect(list, &TFileList::ItemDblClick, this, &TMainForm1::OpenInFullView);
        connect(list, &TFileList::ItemEnter, this, &TMainForm1::OpenInFullView);
        connect(list, &TFileList::StructureChange, this, &TMainForm1::AskFolderSize);
        connect(list, &TFileList::EnumFinished, this, [this, list] {
            if (list == &ActiveList()) {
                AskFolderSize();
                AutoFitFileListColumns();
            }
        });
    }
    fTree->SetBrowser(&fBrowser);
    fAddress->SetBrowser(&fBrowser);
    fDetails->installEventFilter(this);
    fPreview->Image1().installEventFilter(this);
    ApplyOptions();
    LoadColumnStates(*fDetails, WindowStates(), "Column State");
    LoadColumnStates(*fThumbnails, WindowStates(), "Column State2");
    fBrowser.History().LoadFromFile(SettingsFile(RecentFoldersFile));
    UpdateCommands();
}

TMainForm1::~TMainForm1() = default;

// ---- Beginning

void TMainForm1::Start(const QStringList& arguments)
{
    const QString path = StartPath(arguments);
    SetFilter(
        path.isEmpty() ? ViewerIni().ReadInteger(Section, u"FilterComboBox_ItemIndex", ffAllImages) : ffAllImages);
    resize(1100, 720);
    RestoreForm(*this, WindowStates(), "Window State");
    fTabWidth = StartTabWidth();

    if (!path.isEmpty() && StartsInFullView() && fBrowser.BrowseTo(path)) {
        fEndWithFullView = true;
        OpenInFullView();
        if (fFullViewOpen)
            return;
        fEndWithFullView = false;
    }
    if (Options().LaunchAsMaximized)
        showMaximized();
    else
        show();
    if (path.isEmpty() || !fBrowser.BrowseTo(path))
        BrowseToStartFolder();
    fDetails->setFocus();
    QTimer::singleShot(0, fTree, &TFolderTree::ScrollToSelected);
    if (Options().StartinThumbview)
        fTabControl1->setCurrentIndex(1);
    if (Options().StartInExpandedView)
        SetExpandedView(true);
}

void TMainForm1::OpenAgain(const QStringList& arguments)
{
    const QString path = StartPath(arguments);
    if (fFullViewOpen && path.isEmpty()) {
        TSuiteApplication::BringToFront(FullView());
        return;
    }
    const bool hidden = fEndWithFullView;
    if (fFullViewOpen) {
        fEndWithFullView = false;
        FullView().close();
    }
    if (!path.isEmpty()) {
        SetFilter(ffAllImages);
        fBrowser.BrowseTo(path);
    }
    if (!path.isEmpty() && (hidden || Options().FullScreenandExitViewerWhenStartingWithImage)) {
        fEndWithFullView = hidden;
        OpenInFullView();
        if (fFullViewOpen)
            return;
        fEndWithFullView = false;
    }
    TSuiteApplication::BringToFront(*this);
}

void TMainForm1::BrowseToStartFolder()
{
    const QString pictures = QStandardPaths::writableLocation(QStandardPaths::PicturesLocation);
    for (const QString& folder : { fBrowser.History().NewestThatExists(), pictures, QDir::homePath() })
        if (QFileInfo(folder).isDir() && fBrowser.BrowseTo(folder))
            return;
    fBrowser.BrowseTo("/");
}

// ---- The full view

TBigPicture& TMainForm1::FullView()
{
    TBigPicture& full = GetBigPicture();
    if (!fFullView) {
        fFullView = &full;
        connect(&full, &TBigPicture::Closed, this, [this] {
            fFullViewOpen = false;
            if (fEndWithFullView)
                close();
            else
                LoadPreviewSoon();
        });
        ApplyFullViewOptions(full);
    }
    return full;
}

void TMainForm1::OpenInFullView()
{
    if (ActiveList().SelectedCount() > 1)
        return;
    fFullViewOpen = FullView().Open(OnThumbview() ? fThumbnailsForFullView : fDetailsForFullView);
}

// ---- Options

void TMainForm1::Options1Click()
{
    if (!fOptions) {
        fOptions = new TViewerOptions(this);
        connect(fOptions, &TViewerOptions::Changed, this, &TMainForm1::ApplyOptions);
        connect(fOptions, &QDialog::finished, this, [] { ::Options().Write(ViewerIni()); });
        connect(fOptions, &TViewerOptions::SaveStartFolder, this,
            [this] { fBrowser.History().SaveToFile(SettingsFile(RecentFoldersFile)); });
        connect(fOptions, &TViewerOptions::ClearCache, this, [this] { fThumbnails->Thumbnails().ClearDiskCache(); });
        connect(fOptions, &TViewerOptions::RestartRequired, this, &QWidget::close, Qt::QueuedConnection);
    }
    fOptions->show();
    fOptions->raise();
    fOptions->activateWindow();
}

void TMainForm1::ImageInfo1Click()
{
    if (!fImageInfo) {
        fImageInfo = new TImageInfoForm(this);
        connect(fImageInfo, &QDialog::finished, this, [this] { Command("ImageInfo1")->setChecked(false); });
    }
    fImageInfo->setVisible(!fImageInfo->isVisible());
    Command("ImageInfo1")->setChecked(fImageInfo->isVisible());
    LoadandShowImageInfo();
}

void TMainForm1::ApplyOptions()
{
    const TOptions& options = ::Options();
    IEGlobalSettings().EnableCMS = options.UseColorManagementSystem;

    const TThumbsManager thumbnails { .LoadAllAtOnce = options.LoadAllThumbnailsAtOnce,
        .UseSubsampling = options.UseSubsampling,
        .UseExifThumbnail = options.UseExifExtraction,
        .UseExifOrientation = options.UseExifOrientation,
        .UseShellExtraction = options.UseShellExtraction,
        .Stretch = options.UseStretch,
        .StorageCompressed = options.Compressed,
        .AutoLoad = options.LoadTheThumbnailCache,
        .AutoSave = options.SaveTheThumbnailCache,
        .StorageRepositoryFolder = options.ThumbnailFolder() };
    fThumbnails->SetThumbsManager(thumbnails);
    fThumbnails->SetCellSize(QSize(options.ThumbWidth, options.ThumbHeight) * 10);
    fThumbSizeButton->setText(QStringLiteral("%1 X %2").arg(options.ThumbWidth * 10).arg(options.ThumbHeight * 10));
    fThumbnails->SetItemBorder(options.ThumbBorderSize);
    fThumbnails->SetHideCaption(options.HideCaptions);
    fThumbnails->SetShowDetailedHint(options.ShowDetailedHint);
    fThumbnails->SetHotTrack(options.HotTrackForThumbview);
    fThumbnails->SetHeaderInAllViews(options.AlwaysShowHeader);

    fDetails->SetHotTrack(options.HotTrackForFileListAndFolder);
    fDetails->SetDefaultNodeHeight(options.FileListNodeHeight);
    fTree->SetDefaultNodeHeight(options.FolderNodeHeight);
    fAddress->SetDefaultNodeHeight(options.FolderDropdownNodeHeight);
    fBrowser.Files().SetFileObjects(options.FolderObject, options.NonFolderObject, options.HiddenObject);
    fBrowser.SetRootFolder(TRootFolder(options.RootFolder));
    fBrowser.History().SaveMappedDrivePaths = options.SaveMappedDrivePaths;
    fBrowser.History().SaveNetworkPaths = options.SaveNetworkPaths;
    fBrowser.History().SaveRemovableDrivePaths = options.SaveRemovableDrivePaths;

    ApplyColorsAndFont();
    fPreview->Options = options.Preview.Values();
    fPreview->ApplyOptions();
    if (fFullView)
        ApplyFullViewOptions(*fFullView);
}

// The style's colours hold for everything; only beside the desktop's own do the user's count.
void TMainForm1::ApplyColorsAndFont()
{
    const TOptions& options = ::Options();
    QPalette palette;
    const auto set = [&](QPalette::ColorRole role, TColorOption color, int32_t usual) {
        if (!StyleFollowsDesktop() || color.Color == usual || color.Color == clDefault)
            return;
        const int32_t value = IEResolveColor(color.Color);
        palette.setColor(role, QColor(value & 0xff, value >> 8 & 0xff, value >> 16 & 0xff));
    };
    set(QPalette::Text, options.TextColor, clWindowText);
    set(QPalette::Base, options.BackgroundColor, clWindow);
    set(QPalette::Highlight, options.HighlightFillColor, clHighlight);
    QFont font;
    if (!options.FontName.isEmpty())
        font.setFamily(options.FontName);
    if (const int size = options.FontSize.toInt(); size > 0)
        font.setPointSize(size);
    for (QWidget* view : std::initializer_list<QWidget*> { fTree, fDetails, fThumbnails, fAddress }) {
        view->setPalette(palette);
        view->setFont(font);
    }
    fPreview->Image1().SetBackground(StyleFollowsDesktop() ? options.PreviewBackgroundColor.Color : int32_t(clBtnFace));
}

// ---- Widths

// How much the right side takes of a maximised window, by the width of the screen; 0: half of it.
static int TabWidthForScreen(int width)
{
    constexpr std::pair<int, int> Rest[] = { { 1024, 500 }, { 1152, 506 }, { 1280, 510 }, { 1400, 510 }, { 1440, 510 },
        { 1600, 512 }, { 1680, 508 }, { 1920, 508 }, { 2048, 508 }, { 2560, 508 } };
    for (const auto& [screen, left] : Rest)
        if (screen == width)
            return width - left;
    return 0;
}

int TMainForm1::StartTabWidth() const
{
    if (Options().RememberPreviewThumbviewSize)
        return ViewerIni().ReadInteger(Section, u"PreviewThumbviewSize_Width", 0);
    return Options().LaunchAsMaximized ? TabWidthForScreen(screen()->size().width()) : 0;
}

void TMainForm1::resizeEvent(QResizeEvent* event)
{
    QMainWindow::resizeEvent(event);
    if (!Options().RememberPreviewThumbviewSize && !isMaximized())
        fTabWidth = 0;
    SetTabWidth(fTabWidth > 0 ? fTabWidth : width() / 2);
}

void TMainForm1::SetTabWidth(int width)
{
    const int all = this->width() - fMiddleSplitter->handleWidth();
    fMiddleSplitter->setSizes({ all - width, width });
}

// ---- End

void TMainForm1::SaveSettings()
{
    if (Options().LastVisitedFolder)
        fBrowser.History().SaveToFile(SettingsFile(RecentFoldersFile));
    Options().Write(ViewerIni());
    ViewerIni().WriteInteger(Section, u"FilterComboBox_ItemIndex", fFilter);
    if (fFilter == ffCustom)
        ViewerIni().WriteString(Section, u"CustomFilter", fEditFilter->text());
    if (Options().RememberPreviewThumbviewSize && fTabWidth > 0)
        ViewerIni().WriteInteger(Section, u"PreviewThumbviewSize_Width", fTabWidth);
    if (isVisible())
        SaveForm(*this, WindowStates(), "Window State");
    if (isVisible() && !OnThumbview() && !fExpanded)
        KeepPreviewSize(fPreview->Image1().ClientSize());
    SaveColumnStates(*fDetails, WindowStates(), "Column State");
    SaveColumnStates(*fThumbnails, WindowStates(), "Column State2");
}

void TMainForm1::closeEvent(QCloseEvent* event)
{
    if (LongWorkRunning()
        && QMessageBox::question(this, tr("Close"), tr("Files are still being copied, moved or deleted. Stop that?"))
            != QMessageBox::Yes) {
        event->ignore();
        return;
    }
    event->accept();
    SaveSettings();
    if (!TIniStore::FlushAll() && isVisible())
        QMessageBox::warning(this, tr("Settings"), tr("The settings could not be saved.") + "\n" + ViewerIni().Error());
    hide();
    qApp->quit(); // with whatever other windows are open
}
