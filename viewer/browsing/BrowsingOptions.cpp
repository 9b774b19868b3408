// What the options do to the tree and the lists.
#include "viewer/browsing/BrowsingPanes.h"

#include "controls/files/browser/AddressBox.h"
#include "controls/files/thumbnails/ThumbnailCache.h"
#include "controls/files/transfer/TransferWindow.h"
#include "controls/files/tree/FolderTree.h"
#include "viewer/options/Options.h"

void TBrowsingPanes::WatchOptions()
{
    const TOptions& options = Options();
    options.Folders.Watch(this, [this] { ApplyFolderOptions(); });
    options.Folders.AutoFitColumnsForFileList.Watch(this, [this] {
        if (!OnThumbview())
            fDetails->AutoFitColumns();
    });
    options.Thumbview.Watch(this, [this] { ApplyThumbnailOptions(); });
    options.Cache.Watch(this, [this] { ApplyThumbnailOptions(); });
    options.General.UseColorManagementSystem.Watch(this, [this] { ApplyThumbnailOptions(); });
    options.Font.Watch(this, [this] { ApplyFont(); });
    options.Colors.Watch(this, [this] { ApplyColors(); });
}

void TBrowsingPanes::ApplyFolderOptions()
{
    const TFolderOptions& options = Options().Folders;
    const TFolderExpanding expanding { options.AnimateExpand, options.AutoExpand, options.AutoScrollOnExpand };
    fTree->SetExpanding(expanding);
    fTree->SetHotTrack(options.HotTrack);
    fTree->SetCenterScrollIntoView(options.CenterScrollintoView);
    fTree->SetLineMode(TTreeLineMode(options.TreeLineMode.Value()));
    fDetails->SetExpanding(expanding);
    fDetails->SetHotTrack(options.HotTrack);
    fDetails->SetFoldersExpandable(options.ExpandableFolders);
    fBrowser.Files().SetFileObjects(options.FolderObject, options.NonFolderObject, options.HiddenObject);
    fBrowser.SetRootFolder(TRootFolder(options.RootFolder.Value()));
    fBrowser.History().SaveMappedDrivePaths = options.SaveMappedDrivePaths;
    fBrowser.History().SaveNetworkPaths = options.SaveNetworkPaths;
    fBrowser.History().SaveRemovableDrivePaths = options.SaveRemovableDrivePaths;
}

void TBrowsingPanes::AutoFitFileListColumns()
{
    if (Options().Folders.AutoFitColumnsForFileList && !OnThumbview())
        fDetails->AutoFitColumns();
}

void TBrowsingPanes::ApplyThumbnailOptions()
{
    const TThumbviewOptions& view = Options().Thumbview;
    const TCacheOptions& cache = Options().Cache;
    fThumbnails->SetThumbsManager({ .LoadAllAtOnce = view.LoadAllThumbnailsAtOnce,
        .UseSubsampling = view.UseSubsampling,
        .UseExifThumbnail = view.UseExifExtraction,
        .UseExifOrientation = view.UseExifOrientation,
        .ManageColors = Options().General.UseColorManagementSystem,
        .UseShellExtraction = view.UseShellExtraction,
        .Stretch = view.UseStretch,
        .StorageCompressed = cache.Compressed,
        .AutoLoad = cache.LoadTheThumbnailCache,
        .AutoSave = cache.SaveTheThumbnailCache,
        .StorageRepositoryFolder = cache.StoragePath() });
    const auto stored = std::make_shared<const TThumbnailCache>(cache.StoragePath());
    SetDeletionListener([stored](const QString& path) { stored->Forget(path); });
    fThumbnails->SetCellSize(view.CellSize());
    fThumbnails->SetItemBorder(view.ThumbBorderSize);
    fThumbnails->SetHideCaption(view.HideCaptions);
    fThumbnails->SetShowDetailedHint(view.ShowDetailedHint);
    fThumbnails->SetHotTrack(view.HotTrack);
    fThumbnails->SetHeaderInAllViews(view.AlwaysShowHeader);
}

void TBrowsingPanes::ApplyFont()
{
    const TFontOptions& options = Options().Font;
    for (QWidget* view : std::initializer_list<QWidget*> { fTree, fDetails, fThumbnails, fAddress })
        view->setFont(options.Font());
    fTree->SetDefaultNodeHeight(options.FolderNodeHeight);
    fDetails->SetDefaultNodeHeight(options.FileListNodeHeight);
    fAddress->SetDefaultNodeHeight(options.FolderDropdownNodeHeight);
    fThumbnails->SetDefaultNodeHeight(0); // by the new font
}

void TBrowsingPanes::ApplyColors()
{
    const TColorOptions& options = Options().Colors;
    const auto chosen = TColorOptions::Chosen;
    const std::pair<QPalette::ColorRole, const TColorOption&> roles[] = { { QPalette::Text, options.TextColor },
        { QPalette::Base, options.BackgroundColor }, { QPalette::Highlight, options.HighlightFillColor } };
    QPalette palette;
    for (const auto& [role, option] : roles)
        if (chosen(option).isValid())
            palette.setColor(role, chosen(option));
    if (const QColor fill = chosen(options.HighlightFillColor); fill.isValid())
        palette.setColor(QPalette::HighlightedText, qGray(fill.rgb()) > 150 ? Qt::black : Qt::white);

    const TFileViewColors colors { .CompressedText = chosen(options.CompressedTextColor),
        .ExpandMark = chosen(options.ExpandedMarkTextColor),
        .HighlightBorder = chosen(options.HighlightBorderColor),
        .DropTargetFill = chosen(options.DropTargetFillColor),
        .DropTargetBorder = chosen(options.DropTargetBorderColor),
        .BandFill = chosen(options.AlphaBlendSelectFillColor),
        .BandBorder = chosen(options.AlphaBlendSelectBorderColor),
        .TreeLine = chosen(options.TreeLineColor),
        .HotTrack = chosen(options.HotTrackColor),
        .BlendedBand = options.AlphaSelectRectDrag };
    const auto apply = [&](auto* view) {
        view->setPalette(palette);
        view->SetColors(colors);
    };
    apply(fTree);
    apply(fDetails);
    apply(fThumbnails);
}
