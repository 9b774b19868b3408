#include "viewer/options/Options.h"

#include "platform/IniStore.h"
#include "suite/application/Styles.h"
#include "suite/settings/SettingsFolders.h"

namespace {

constexpr char16_t Section[] = u"ViewerOptions";

struct TRange
{
    int Lowest, Highest;
};

// Takes an option from the file, or puts it there.
class TReader
{
public:
    explicit TReader(TIniStore& store)
        : fStore(store)
    { }
    void operator()(const QString& key, bool& value) const { value = fStore.ReadBoolean(Section, key, value); }
    void operator()(const QString& key, QString& value) const { value = fStore.ReadString(Section, key, value); }
    void operator()(const QString& key, TColorOption& value) const
    {
        value.Color = fStore.ReadColor(Section, key, value.Color);
    }
    void operator()(const QString& key, int& value, TRange range) const
    {
        const int stored = fStore.ReadInteger(Section, key, value);
        if (stored >= range.Lowest && stored <= range.Highest)
            value = stored;
    }

private:
    TIniStore& fStore;
};

class TWriter
{
public:
    explicit TWriter(TIniStore& store)
        : fStore(store)
    { }
    void operator()(const QString& key, bool value) const { fStore.WriteBoolean(Section, key, value); }
    void operator()(const QString& key, const QString& value) const { fStore.WriteString(Section, key, value); }
    void operator()(const QString& key, TColorOption value) const { fStore.WriteColor(Section, key, value.Color); }
    void operator()(const QString& key, int value, TRange) const { fStore.WriteInteger(Section, key, value); }

private:
    TIniStore& fStore;
};

template <typename TItems, typename TStep> void ForEachPictureOption(TItems& items, const QString& suffix, TStep step)
{
    step("ZoomFilter" + suffix + "_ItemIndex", items.ZoomFilter, TRange { rfNone, rfProjectWB });
    step("DelayedFiltering" + suffix + "_Checked", items.DelayedFiltering);
    step("SmoothScroll" + suffix + "_Checked", items.SmoothScroll);
    step("RotatebyEXIFOrientation" + suffix + "_Checked", items.RotatebyEXIFOrientation);
    step("JpegScale" + suffix + "_ItemIndex", items.JpegScale, TRange { 0, 4 });
    step("AutoFitSmallImages" + suffix + "_Checked", items.AutoFitSmallImages);
    step("QuickZoomLevel" + suffix + "_ItemIndex", items.QuickZoomLevel,
        TRange { 0, int(std::size(QuickZoomLevels)) - 1 });
    step("CenterImagewithQuickZoom" + suffix + "_Checked", items.CenterImagewithQuickZoom);
    step("MouseWheel" + suffix + "_ItemIndex", items.MouseWheel, TRange { 0, 1 });
    step("MouseInteract" + suffix + "_ItemIndex", items.MouseInteract, TRange { 0, 2 });
}

// The keys as the file has them, odd spellings included.
template <typename TValues, typename TStep> void ForEachOption(TValues& options, TStep step)
{
    constexpr TRange NodeHeight { 0, 50 }, ThumbSize { 6, 60 };
    step("StartinPreview_Checked", options.StartinPreview);
    step("StartinThumbview_Checked", options.StartinThumbview);
    step("StartinExpandedView_Checked", options.StartInExpandedView);
    step("RememberPreviewThumbviewSize_Checked", options.RememberPreviewThumbviewSize);
    step("MainWindowWhenStartingWithImage_Checked", options.MainWindowWhenStartingWithImage);
    step("FullScreenandExitViewerWhenStartingWithImage_Checked", options.FullScreenandExitViewerWhenStartingWithImage);
    step("LaunchAsMaxiMized_Checked", options.LaunchAsMaximized);
    step("ResetStartupTo_Checked", options.ResetStartupTo);
    step("LastVisitedFolder_Checked", options.LastVisitedFolder);
    step("UseColorManagementSystem_Checked", options.UseColorManagementSystem);

    step("RootFolder_ItemIndex", options.RootFolder, TRange { 0, 1 });
    step("HotTrackForFileListAndFolder_Checked", options.HotTrackForFileListAndFolder);
    step("AutoFitColumnsForFileList_Checked", options.AutoFitColumnsForFileList);
    step("FolderObject_Checked", options.FolderObject);
    step("NonFolderObject_Checked", options.NonFolderObject);
    step("HiddenObject_Checked", options.HiddenObject);
    step("SaveMappedDrivePaths_Checked", options.SaveMappedDrivePaths);
    step("SaveNetworkPaths_Checked", options.SaveNetworkPaths);
    step("SaveRemovableDrivePaths_Checked", options.SaveRemovableDrivePaths);

    step("FolderNodeHeightEdit_Value", options.FolderNodeHeight, NodeHeight);
    step("FileListNodeHeightEdit_Value", options.FileListNodeHeight, NodeHeight);
    step("FolderDropdownNodeHeightEdit_Value", options.FolderDropdownNodeHeight, NodeHeight);
    step("FontName_Caption", options.FontName);
    step("FontSize_Caption", options.FontSize);

    step("ThumbWidth_Position", options.ThumbWidth, ThumbSize);
    step("ThumbHeight_Position", options.ThumbHeight, ThumbSize);
    step("ThumbBorderSize_Position", options.ThumbBorderSize, TRange { 2, 10 });
    step("LoadAllThumbnailsAtOnce_Checked", options.LoadAllThumbnailsAtOnce);
    step("ShowDetailedHint_Checked", options.ShowDetailedHint);
    step("UseShellExtraction_Checked", options.UseShellExtraction);
    step("UseSubsampling_Checked", options.UseSubsampling);
    step("HideCaptions_Checked", options.HideCaptions);
    step("UseExifExtraction_Checked", options.UseExifExtraction);
    step("UseExifOrientation_Checked", options.UseExifOrientation);
    step("UseStretch_Checked", options.UseStretch);
    step("HotTrackForThumbview_Checked", options.HotTrackForThumbview);
    step("AlwaysShowHeader_Checked", options.AlwaysShowHeader);

    step("LoadTheThumbnailCache_Checked", options.LoadTheThumbnailCache);
    step("SaveTheThumbnailCache_Checked", options.SaveTheThumbnailCache);
    step("CentralFolder_Checked", options.CentralFolder);
    step("CustomFolder_Checked", options.CustomFolder);
    step("CustomFolderCache_Text", options.CustomFolderCache);
    step("Compressed_Checked", options.Compressed);

    step("TextColor_SelectedColor", options.TextColor);
    step("HighlightFillColor_SelectedColor", options.HighlightFillColor);
    step("PreviewBackgroundColor_SelectedColor", options.PreviewBackgroundColor);
    step("FullScreenBackgroundColor_SelectedColor", options.FullScreenBackgroundColor);
    step("BackgroundColor_SelectedColor", options.BackgroundColor);
    step("StyleComboBox_ItemIndex", options.Style, TRange { 0, int(StyleNames().size()) - 1 });

    ForEachPictureOption(options.Preview, "ForPreview", step);
    ForEachPictureOption(options.FullScreen, "ForFullScreen", step);
    step("ShrinkToFit_Checked", options.ShrinkToFit);
    step("OriginalSize_Checked", options.OriginalSize);
    step("FullScreenView_Checked", options.FullScreenView);
}

} // namespace

TPictureOptions TPictureOptionItems::Values() const
{
    TPictureOptions values;
    values.ZoomFilter = TResampleFilter(ZoomFilter);
    values.DelayedFiltering = DelayedFiltering;
    values.SmoothScroll = SmoothScroll;
    values.RotatebyEXIFOrientation = RotatebyEXIFOrientation;
    values.JpegScale = TIOJPEGScale(JpegScale);
    values.AutoFitSmallImages = AutoFitSmallImages;
    values.QuickZoomLevel = QuickZoomLevels[QuickZoomLevel];
    values.CenterImagewithQuickZoom = CenterImagewithQuickZoom;
    values.MouseWheel = TMouseWheelOption(MouseWheel);
    values.MouseInteract = TMouseInteractOption(MouseInteract);
    return values;
}

void TOptions::Read(TIniStore& store)
{
    ForEachOption(*this, TReader(store));
}

void TOptions::Write(TIniStore& store) const
{
    ForEachOption(*this, TWriter(store));
}

void TOptions::Reset()
{
    TOptions defaults;
    defaults.ResetStartupTo = ResetStartupTo;
    defaults.LastVisitedFolder = LastVisitedFolder;
    defaults.HideCaptions = HideCaptions;
    defaults.CustomFolderCache = CustomFolderCache;
    defaults.ThumbWidth = defaults.ThumbHeight = 12;
    defaults.LoadAllThumbnailsAtOnce = true;
    *this = defaults;
}

QString TOptions::ThumbnailFolder() const
{
    return CustomFolder && !CustomFolderCache.isEmpty() ? CustomFolderCache : LocalFolder() + "/Cache";
}

TIniStore& ViewerIni()
{
    return TIniStore::ForFile(SettingsFile(QStringLiteral("Viewer.ini")));
}

TIniStore& WindowStates()
{
    TIniStore& store = TIniStore::ForFile(SettingsFile(QStringLiteral("ViewerWindowColumnStates.ini")));
    store.SetEncoding(teUTF16LE);
    return store;
}

TOptions& Options()
{
    static TOptions options = [] {
        TOptions stored;
        stored.Read(ViewerIni());
        return stored;
    }();
    return options;
}
