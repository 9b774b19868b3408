#include "viewer/options/ViewerOptions.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/files/thumbnails/ThumbnailCache.h"
#include "controls/widgets/ColorButton.h"
#include "platform/SettingsFolders.h"
#include "suite/application/Styles.h"
#include "viewer/options/AssociationPage.h"
#include "viewer/options/Options.h"

#include <QDialogButtonBox>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QScreen>

TViewerOptions::TViewerOptions(QWidget* mainWindow)
    : TOptionsWindow(mainWindow)
{
    MakeGeneralPage();
    MakeFolderPage();
    MakeFontPage();
    MakeThumbviewPage();
    MakeCachePage();
    MakeColorPage();
    MakePicturePages();
    AddAssociationPage(*this);

    QPushButton* defaults = MakeButton("DefaultSettings1", tr("Default Settings"), [] { Options().Reset(); });
    defaults->setToolTip(tr("Reset settings to default"));
    connect(defaults, &QPushButton::clicked, defaults, [defaults] { defaults->setEnabled(false); });
    Buttons().addButton(defaults, QDialogButtonBox::ResetRole);
    connect(this, &QDialog::finished, this, [this] {
        fClearCache->setEnabled(true);
        Options().WriteToAppStorage();
    });
    resize(QSize(std::max(800, sizeHint().width()), 440).boundedTo(screen()->availableSize() * 0.95));
}

void TViewerOptions::MakeGeneralPage()
{
    TGeneralOptions& general = Options().General;
    AddPage(tr("Startup && General"), "configure");
    AddGroup(tr("Start in:")).Add(general.StartinPreview, general.StartinThumbview, general.StartInExpandedView);
    AddGroup(tr("Mode when Starting with Image:"))
        .Add(general.MainWindowWhenStartingWithImage, general.FullScreenandExitViewerWhenStartingWithImage);
    QPushButton* save = MakeButton("OkandSave", tr("&Ok and Save"), [this] { Q_EMIT SaveStartFolder(); });
    AddGroup(tr("Start Folder")).Add(general.LastVisitedFolder, general.ResetStartupTo).AddLine({}, { save });

    AddColumn();
    fDockable = MakeControl(general.ImageInfoandMultipageViewDockable);
    AddGroup(tr("Window"))
        .Add(general.LaunchAsMaximized, general.RememberPreviewThumbviewSize)
        .AddLine({}, { fDockable });
    AddGroup(tr("Pictures")).Add(general.ShowRatingandColorLabels, general.UseColorManagementSystem);
    general.Watch(this, [this, save, &general] {
        save->setEnabled(general.ResetStartupTo);
        EnableDockable();
    });
}

bool CheckRoomForDocking(const QWidget& mainWindow)
{
    constexpr int LeastWidth = 1280;
    const bool wide = mainWindow.width() >= LeastWidth;
    if (!wide)
        Options().General.ImageInfoandMultipageViewDockable = false;
    return wide;
}

void TViewerOptions::SetImageInfoandMultipageViewDockable(bool mainWindowAtRest)
{
    fMayDock = CheckRoomForDocking(*parentWidget()) && mainWindowAtRest;
    EnableDockable();
}

void TViewerOptions::EnableDockable()
{
    fDockable->setEnabled(fMayDock && !Options().General.StartInExpandedView);
}

void TViewerOptions::MakeFolderPage()
{
    TFolderOptions& folders = Options().Folders;
    AddPage(tr("File List and Folder"), "folder");
    AddGroup(tr("File List View and Folder View"))
        .Add(folders.AnimateExpand, folders.AutoExpand, folders.AutoScrollOnExpand, folders.HotTrack);
    AddGroup(tr("File List View Only")).Add(folders.ExpandableFolders, folders.AutoFitColumnsForFileList);
    AddGroup(tr("Folder View Only")).Add(folders.CenterScrollintoView, folders.TreeLineMode, folders.RootFolder);
    AddColumn();
    AddGroup(tr("File Objects")).Add(folders.FolderObject, folders.NonFolderObject, folders.HiddenObject);
    AddGroup(tr("MRU and Shell History"))
        .Add(folders.SaveMappedDrivePaths, folders.SaveNetworkPaths, folders.SaveRemovableDrivePaths);
}

void TViewerOptions::MakeFontPage()
{
    TFontOptions& font = Options().Font;
    AddPage(tr("Font"), "draw-text");
    AddGroup(tr("Node Height")).Add(font.FolderNodeHeight, font.FileListNodeHeight, font.FolderDropdownNodeHeight);
    font.AddLinesTo(AddGroup(tr("Font && Size")));
}

void TViewerOptions::MakeThumbviewPage()
{
    TThumbviewOptions& view = Options().Thumbview;
    AddPage(tr("Thumbview"), "view-list-icons");
    AddGroup(tr("Thumbnail Size")).Add(view.ThumbWidth, view.ThumbHeight, view.ThumbBorderSize);
    AddGroup(tr("List")).Add(view.HideCaptions, view.ShowDetailedHint, view.HotTrack, view.AlwaysShowHeader);
    AddColumn();
    AddGroup(tr("Thumbnails"))
        .Add(view.LoadAllThumbnailsAtOnce, view.UseShellExtraction, view.UseSubsampling, view.UseExifExtraction,
            view.UseExifOrientation, view.UseStretch);
}

void TViewerOptions::MakeCachePage()
{
    TCacheOptions& cache = Options().Cache;
    const auto switchCache = [&cache] {
        const bool on = !cache.LoadTheThumbnailCache && !cache.SaveTheThumbnailCache;
        cache.LoadTheThumbnailCache = on;
        cache.SaveTheThumbnailCache = on;
    };
    const auto browse = [this, &cache] {
        const QString chosen = WaitForAnswer(
            [&] { return QFileDialog::getExistingDirectory(this, tr("Custom Folder"), cache.CustomFolderCache); });
        if (!chosen.isEmpty())
            cache.CustomFolderCache = chosen;
    };
    AddPage(tr("Thumbview Cache"), "drive-harddisk");
    fClearCache = MakeButton("ClearCacheButton", tr("Clear Cache"), [this] { ClearCacheButtonClick(); });
    AddGroup(tr("Thumbnail Cache"))
        .Add(cache.LoadTheThumbnailCache, cache.SaveTheThumbnailCache, cache.Compressed)
        .AddLine({}, { MakeButton("CacheOnOff", tr("Cache On/Off"), switchCache), fClearCache });
    QWidget& custom =
        AddGroup(tr("Storage Type:"))
            .Add(cache.CentralFolder, cache.CustomFolder)
            .AddLine({}, { MakeControl(cache.CustomFolderCache), MakeButton("BrowseButton", tr("Browse"), browse) });
    cache.Watch(this, [this, &custom, &cache] {
        custom.setVisible(cache.CustomFolder);
        fClearCache->setEnabled(true);
    });
}

// A custom folder is the user's: only thumbnails are taken out of it.
void TViewerOptions::ClearCacheButtonClick()
{
    const THourglass hourglass;
    const TCacheOptions& cache = Options().Cache;
    if (cache.IsCentral()) {
        DeleteFolderSilently(cache.RepositoryFolder());
    } else {
        TThumbnailCache(cache.StoragePath()).Clear();
        QDir().rmdir(cache.StoragePath());
    }
    fClearCache->setEnabled(false);
}

void TViewerOptions::MakeColorPage()
{
    TColorOptions& colors = Options().Colors;
    const auto addColors = [this](const QString& title) -> TOptionBox& {
        TOptionBox& group = AddGroup(title);
        group.setEnabled(StyleFollowsDesktop()); // the other styles set these colours
        return group;
    };
    AddPage(tr("Color"), "color-management");
    AddStyleGroup(Options().Style);
    addColors(tr("Colors"))
        .Add(colors.TextColor, colors.CompressedTextColor, colors.ExpandedMarkTextColor, colors.TreeLineColor,
            colors.HotTrackColor, colors.BackgroundColor, colors.PreviewBackgroundColor,
            colors.FullScreenBackgroundColor)
        .AddLine({}, { MakeButton("DefaultColors", tr("Default Colors"), [&colors] { colors.Reset(); }) });
    AddColumn();
    addColors(tr("Hilight Rect:")).Add(colors.HighlightFillColor, colors.HighlightBorderColor);
    addColors(tr("Drop Target Rect:")).Add(colors.DropTargetFillColor, colors.DropTargetBorderColor);
    addColors(tr("Select Rect:"))
        .Add(colors.AlphaSelectRectDrag, colors.AlphaBlendSelectFillColor, colors.AlphaBlendSelectBorderColor);
}

void TViewerOptions::MakePicturePages()
{
    AddPage(tr("Preview"), "view-preview");
    Options().Preview.AddGroupsTo(*this);

    TFullViewModeOptions& mode = Options().FullViewMode;
    AddPage(tr("Full Screen"), "view-fullscreen");
    Options().FullScreen.AddGroupsTo(*this);
    AddColumn();
    AddGroup(tr("Change Mode In Startup To:")).Add(mode.ShrinkToFit, mode.OriginalSize, mode.FullScreenView);
}
