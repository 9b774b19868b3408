// What the user has chosen, as Viewer.ini keeps it: a group for each page of the options window.
#pragma once

#include "suite/options/CommonOptions.h"
#include "suite/options/ListFontOptions.h"
#include "suite/picture/PictureOptions.h"

struct TGeneralOptions : TOptionGroup
{
    using TOptionGroup::TOptionGroup;

    TRadioOption StartinPreview { this, "StartinPreview", tr("Preview Mode"), true, "Start" };
    TRadioOption StartinThumbview { this, "StartinThumbview", tr("Thumbview Mode"), false, "Start" };
    TRadioOption StartInExpandedView { this, "StartInExpandedView", tr("Expanded View"), false, "Start",
        { .Key = "StartinExpandedView_Checked" } };
    TCheckOption RememberPreviewThumbviewSize { this, "RememberPreviewThumbviewSize",
        tr("Remember Preview/Thumbview Size"), true };
    TCheckOption ImageInfoandMultipageViewDockable { this, "ImageInfoandMultipageViewDockable",
        tr("Image Info and Multipage View Dockable"), false };
    TRadioOption MainWindowWhenStartingWithImage { this, "MainWindowWhenStartingWithImage", tr("Main Window"), true,
        "Image" };
    TRadioOption FullScreenandExitViewerWhenStartingWithImage { this, "FullScreenandExitViewerWhenStartingWithImage",
        tr("Full Screen and Exit Viewer"), false, "Image" };
    TCheckOption LaunchAsMaximized { this, "LaunchAsMaximized", tr("Launch as Maximized"), true,
        { .Key = "LaunchAsMaxiMized_Checked" } };
    TRadioOption ResetStartupTo { this, "ResetStartupTo", tr("Starts in to Selected Folder"), false, "Folder",
        { .Kept = true } };
    TRadioOption LastVisitedFolder { this, "LastVisitedFolder", tr("Starts in to Last Visited Folder"), true, "Folder",
        { .Kept = true } };
    TCheckOption ShowRatingandColorLabels { this, "ShowRatingandColorLabels", tr("Show Rating && Color Labels"),
        false };
    TColorManagementOption UseColorManagementSystem { this };
};

struct TFolderOptions : TOptionGroup
{
    using TOptionGroup::TOptionGroup;

    TListOption RootFolder { this, "RootFolder", tr("Root Folder:"), 0, { tr("Desktop"), tr("Drives") } };
    TCheckOption AnimateExpand { this, "AnimateExpandForFileListAndFolder", tr("Animate Expand"), false };
    TCheckOption AutoExpand { this, "AutoExpandForFileListAndFolder", tr("Auto Expand"), false };
    TCheckOption AutoScrollOnExpand { this, "AutoScrollOnExpand", tr("Auto Scroll on Expand"), false };
    TCheckOption HotTrack { this, "HotTrackForFileListAndFolder", tr("Hot Track"), false };
    TCheckOption ExpandableFolders { this, "ExpandableFoldersForFileListAndFolder", tr("Expandable Folders"), true };
    TCheckOption AutoFitColumnsForFileList { this, "AutoFitColumnsForFileList", tr("AutoFit Columns"), false };
    TCheckOption CenterScrollintoView { this, "CenterScrollintoViewForFolder", tr("Center Scroll in to View"), true };
    TCheckOption FolderObject { this, "FolderObject", tr("Folders"), true, { .Hint = tr("Show Folder in tree.") } };
    TCheckOption NonFolderObject { this, "NonFolderObject", tr("Non-Folders"), true,
        { .Hint = tr("Show non-Folders (files) in tree.") } };
    TCheckOption HiddenObject { this, "HiddenObject", tr("Hidden"), true,
        { .Hint = tr("Show hidden objects in tree.") } };
    TListOption TreeLineMode { this, "TreeLineMode", tr("Tree Line Mode"), 1, { tr("Normal"), tr("Bands") } };
    TCheckOption SaveMappedDrivePaths { this, "SaveMappedDrivePaths", tr("Save Mapped Drive Paths"), false };
    TCheckOption SaveNetworkPaths { this, "SaveNetworkPaths", tr("Save Network Paths"), false };
    TCheckOption SaveRemovableDrivePaths { this, "SaveRemovableDrivePaths", tr("Save Removable Drive Paths"), false };
};

struct TFontOptions : TListFontOptions
{
    using TListFontOptions::TListFontOptions;

    TNumberOption FolderNodeHeight { this, "FolderNodeHeightEdit", tr("Folder View"), OwnHeight, Heights };
    TNumberOption FileListNodeHeight { this, "FileListNodeHeightEdit", tr("File List View"), OwnHeight, Heights,
        { .Reset = 21 } };
    TNumberOption FolderDropdownNodeHeight { this, "FolderDropdownNodeHeightEdit", tr("Folder Dropdown View"),
        OwnHeight, Heights, { .Reset = 21 } };
};

struct TThumbviewOptions : TOptionGroup
{
    using TOptionGroup::TOptionGroup;

    TSliderOption ThumbWidth { this, "ThumbWidth", tr("Width"), 15, { 6, 60 }, 10, { .Reset = 12 } };
    TSliderOption ThumbHeight { this, "ThumbHeight", tr("Height"), 17, { 6, 60 }, 10, { .Reset = 12 } };
    TSliderOption ThumbBorderSize { this, "ThumbBorderSize", tr("Border Size"), 4, { 2, 10 } };
    TCheckOption LoadAllThumbnailsAtOnce { this, "LoadAllThumbnailsAtOnce", tr("Load All Thumbnails at Once"), false,
        { .Reset = true } };
    TCheckOption ShowDetailedHint { this, "ShowDetailedHint", tr("Show Detailed Hint"), false };
    TCheckOption UseShellExtraction { this, "UseShellExtraction", tr("Use ShellExtraction"), false };
    TCheckOption UseSubsampling { this, "UseSubsampling", tr("Use SubSampling"), true };
    TCheckOption HideCaptions { this, "HideCaptions", tr("Hide Captions"), false, { .Kept = true } };
    TCheckOption UseExifExtraction { this, "UseExifExtraction", tr("Use EXIF Extraction"), true };
    TCheckOption UseExifOrientation { this, "UseExifOrientation", tr("Use EXIF Orientation"), true };
    TCheckOption UseStretch { this, "UseStretch", tr("Use Stretch"), false };
    TCheckOption HotTrack { this, "HotTrackForThumbview", tr("Hot Track"), false };
    TCheckOption AlwaysShowHeader { this, "AlwaysShowHeader", tr("Always Show Header"), false };

    QSize CellSize() const { return { ThumbWidth * ThumbWidth.Unit, ThumbHeight * ThumbHeight.Unit }; }
};

struct TCacheOptions : TOptionGroup
{
    using TOptionGroup::TOptionGroup;

    TCheckOption LoadTheThumbnailCache { this, "LoadTheThumbnailCache", tr("Load the Thumbnail Cache from Disk"),
        false };
    TCheckOption SaveTheThumbnailCache { this, "SaveTheThumbnailCache", tr("Save the Thumbnail Cache to Disk"), false };
    TRadioOption CentralFolder { this, "CentralFolder", tr("Central Folder"), true, "Storage" };
    TRadioOption CustomFolder { this, "CustomFolder", tr("Custom Folder"), false, "Storage" };
    TTextOption CustomFolderCache { this, "CustomFolderCache", {}, {}, { .Kept = true } };
    TCheckOption Compressed { this, "Compressed", tr("Compressed"), true, { .Reset = false } };
    TTextOption CacheFileName { this, "CacheFileName", {}, "ThumbnailsCache.dat", { .Kept = true } };

    bool IsCentral() const; // also while no custom folder is named
    QString RepositoryFolder() const;
    QString StoragePath() const; // the cache's own folder in that
};

// They count beside the desktop's own style only, and at their defaults they are the desktop's.
struct TColorOptions : TOptionGroup
{
    explicit TColorOptions(TOptionGroup* parent);

    TColorOption TextColor, CompressedTextColor, ExpandedMarkTextColor;
    TColorOption HighlightFillColor, HighlightBorderColor;
    TColorOption DropTargetFillColor, DropTargetBorderColor;
    TCheckOption AlphaSelectRectDrag;
    TColorOption AlphaBlendSelectFillColor, AlphaBlendSelectBorderColor;
    TColorOption TreeLineColor, HotTrackColor;
    TColorOption PreviewBackgroundColor, FullScreenBackgroundColor, BackgroundColor;

    static int32_t InUse(const TColorOption& option);
    static QColor Chosen(const TColorOption& option); // invalid where the style's counts
};

struct TFullViewModeOptions : TOptionGroup
{
    using TOptionGroup::TOptionGroup;

    TRadioOption ShrinkToFit { this, "ShrinkToFit", tr("Shrink To Fit"), true, "Size" };
    TRadioOption OriginalSize { this, "OriginalSize", tr("Original Size"), false, "Size" };
    TCheckOption FullScreenView { this, "FullScreenView", tr("Full Screen View"), false };
};

struct TAssociationOptions : TOptionGroup
{
    explicit TAssociationOptions(TOptionGroup* parent);

    std::deque<TCheckOption> FileReg; // one for each group of file types
};

struct TOptions : TOptionGroup
{
    TGeneralOptions General { this };
    TFolderOptions Folders { this };
    TFontOptions Font { this };
    TThumbviewOptions Thumbview { this };
    TCacheOptions Cache { this };
    TColorOptions Colors { this };
    TStyleOption Style { this };
    TPictureOptions Preview { this, "ForPreview" };
    TPictureOptions FullScreen { this, "ForFullScreen" };
    TFullViewModeOptions FullViewMode { this };
    TAssociationOptions Association { this };
    TOpenWithOptions OpenWith { this };

    void ReadFromAppStorage();
    void WriteToAppStorage() const;
};

constexpr char16_t OptionsSection[] = u"ViewerOptions";

TIniStore& ViewerIni();
TIniStore& WindowStates(); // places, sizes and columns
TOptions& Options(); // of the program, read when first asked for
