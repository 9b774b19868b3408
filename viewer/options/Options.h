// What the user has chosen, as the program works with it and as Viewer.ini keeps it.
#pragma once

#include "platform/ColorText.h"
#include "suite/picture/PictureOptions.h"

class TIniStore;

struct TColorOption
{
    int32_t Color;
    bool operator==(const TColorOption&) const = default;
};

// Numbers of items in their lists
struct TPictureOptionItems
{
    int ZoomFilter = rfFastLinear;
    bool DelayedFiltering = true;
    bool SmoothScroll = false;
    bool RotatebyEXIFOrientation = false;
    int JpegScale = 0;
    bool AutoFitSmallImages = false;
    int QuickZoomLevel = 9;
    bool CenterImagewithQuickZoom = false;
    int MouseWheel = 0;
    int MouseInteract = 0;

    TPictureOptions Values() const;
    bool operator==(const TPictureOptionItems&) const = default;
};

constexpr int QuickZoomLevels[] = { 5, 10, 20, 30, 40, 50, 75, 100, 150, 200, 300, 400, 500, 600, 700, 800, 1600 };

struct TOptions
{
    // Startup & General
    bool StartinPreview = true;
    bool StartinThumbview = false;
    bool StartInExpandedView = false;
    bool RememberPreviewThumbviewSize = true;
    bool MainWindowWhenStartingWithImage = true;
    bool FullScreenandExitViewerWhenStartingWithImage = false;
    bool LaunchAsMaximized = true;
    bool ResetStartupTo = false;
    bool LastVisitedFolder = true;
    bool UseColorManagementSystem = false;

    // File List and Folder
    int RootFolder = 0;
    bool HotTrackForFileListAndFolder = false;
    bool AutoFitColumnsForFileList = false;
    bool FolderObject = true;
    bool NonFolderObject = true;
    bool HiddenObject = true;
    bool SaveMappedDrivePaths = false;
    bool SaveNetworkPaths = false;
    bool SaveRemovableDrivePaths = false;

    // Font; heights of rows in logical pixels, 0: by the font
    int FolderNodeHeight = 0;
    int FileListNodeHeight = 0;
    int FolderDropdownNodeHeight = 0;
    QString FontName; // empty: the desktop's
    QString FontSize;

    // Thumbview; sizes in tens of pixels, the border in pixels
    int ThumbWidth = 15;
    int ThumbHeight = 17;
    int ThumbBorderSize = 4;
    bool LoadAllThumbnailsAtOnce = false;
    bool ShowDetailedHint = false;
    bool UseShellExtraction = false;
    bool UseSubsampling = true;
    bool HideCaptions = false;
    bool UseExifExtraction = true;
    bool UseExifOrientation = true;
    bool UseStretch = false;
    bool HotTrackForThumbview = false;
    bool AlwaysShowHeader = false;

    // Thumbview Cache
    bool LoadTheThumbnailCache = false;
    bool SaveTheThumbnailCache = false;
    bool CentralFolder = true;
    bool CustomFolder = false;
    QString CustomFolderCache;
    bool Compressed = true;

    // Color
    TColorOption TextColor { clDefault };
    TColorOption HighlightFillColor { clHighlight };
    TColorOption PreviewBackgroundColor { clBtnFace };
    TColorOption FullScreenBackgroundColor { clBtnFace };
    TColorOption BackgroundColor { clWindow };
    int Style = 0;

    // Preview, Full Screen
    TPictureOptionItems Preview;
    TPictureOptionItems FullScreen;
    bool ShrinkToFit = true;
    bool OriginalSize = false;
    bool FullScreenView = false;

    void Read(TIniStore& store); // what is missing or damaged keeps its value
    void Write(TIniStore& store) const;
    void Reset(); // to the defaults, but for the start folder and the cache folder

    QString ThumbnailFolder() const;
    bool operator==(const TOptions&) const = default;
};

TIniStore& ViewerIni();
TIniStore& WindowStates(); // places, sizes and columns
TOptions& Options(); // of the program, read when first asked for
