// What Carrowby.ini keeps.
#pragma once

#include "carrowby/list/CustomShowLine.h"
#include "carrowby/list/PictureList.h"
#include "platform/ColorText.h"
#include "suite/options/CommonOptions.h"

inline const QString OptionsSection = QStringLiteral("Carrowby Options");
inline const QString DefaultSection = QStringLiteral("Carrowby"); // of "Folder" and "MediaFile"

TIniStore& CarrowbyIni();
int StoredStyle(); // of the windows

enum TRotateBy : uint8_t { rbLeaveAlone, rbRotateCW, rbRotateCCW };
enum TMonitorShape : uint8_t { msPortrait, msLandscape };

// The check marks of a menu that lists only the files of the last minutes.
struct TListOnlyOptions : TOptionGroup
{
    static constexpr int Choices[] = { 1, 5, 10, 15, 30, 45, 60 };

    TListOnlyOptions(TOptionGroup* parent, const QString& name, const QString& caption);

    int Minutes() const; // 0: no filter
    void SetMinutes(int minutes);

    TCheckOption Menu;
    std::deque<TCheckOption> Items;
};

struct TCarrowbyOptions : TOptionGroup
{
    static inline const QString NoBackground = QStringLiteral("Enable Background");

    TCarrowbyOptions(); // as the file has them
    void WriteToAppStorage() const;
    static void WriteLastPlace(const TListPlace& place);

    TShowSettings ShowSettings() const; // of every picture that brings none along
    TListPlace LastPlace() const; // after which the first show begins
    bool SwitchesMonitors() const { return SetAutoRotate && AutoMonitorSwitch; }
    void ChooseCustomStyle();
    void BringStyleBack(); // that was chosen before

    // ---- Image Change Settings
    TCheckOption Auto { this, "Auto", tr("Auto Change Image"), true };
    TRadioOption TurnChangeSet { this, "TurnChangeSet", tr("Turn"), true, "Order" };
    TRadioOption RandomChangeSet { this, "RandomChangeSet", tr("Random"), false, "Order" };
    TRadioOption ShuffleChangeSet { this, "ShuffleChangeSet", tr("Shuffle"), false, "Order" };
    TRadioOption ReverseChangeSet { this, "ReverseChangeSet", tr("Reverse"), false, "Order" };
    TTextOption TimeButton { this, "TimeButton", {}, "Seconds", {}, "Caption" };
    TNumberOption ShowPause { this, "ShowPause", tr("Show the Next Image After:"), 5, { 1, 600 },
        { .Hint = tr("Time Between Image Transition") } };
    TCheckOption ClearOldImage { this, "ClearOldImage", tr("Clear Previous Image "), false };
    TCheckOption NonStop { this, "NonStop", tr("Non Stop"), true };
    TCheckOption AllowDirectionChange { this, "AllowDirectionChange", tr("Allow Direction Change"), true };
    TCheckOption ResizeImagetoFullScreen { this, "ResizeImagetoFullScreen", tr("Resize Image to Full Screen"), false };
    TCheckOption AutoFitSmallImage { this, "AutoFitSmallImage", tr("Auto Fit Small Image"), false };
    TCheckOption AutoFillSmallImage { this, "AutoFillSmallImage", tr("Auto Fill Small Image"), false };

    // ---- Image Transition Settings
    TCheckOption SetTransitionMode { this, "SetTransitionMode", tr("Enable"), true };
    TNumberOption Style { this, "Style", tr("Style:"), 0, { 0, 176 } };
    TNumberOption Step { this, "Step", tr("Step:"), 8, { 1, 200 },
        { .Hint = tr("Amount of Change in Progress in Automatic Transition") } };
    TNumberOption Delay { this, "Delay", tr("Delay:"), 30, { 1, 200 },
        { .Hint = tr("Amount of Delay in Milliseconds Before Showing the Next Image of the Transition") } };
    TRadioOption ManualStyle { this, "ManualStyle", tr("Manual"), false, "Style" };
    TRadioOption TurnStyle { this, "TurnStyle", tr("Turn"), false, "Style" };
    TRadioOption RandomStyle { this, "RandomStyle", tr("Random"), true, "Style" };
    TRadioOption CustomStyle { this, "CustomStyle", tr("Custom"), false, "Style",
        { .Hint = tr("The Images of a Custom Show Bring Their Own Pause, Transition and Colors") } };
    TTextOption StyleBefore { this, "StyleBefore", {} }; // the name of the one whose place "Custom" has taken
    TCheckOption ReverseStyle { this, "ReverseStyle", tr("Reverse"), false };
    TCheckOption ExactTiming { this, "ExactTiming", tr("Preserve Exact Timing"), true,
        { .Hint = tr("If on then Transition of the Image will Take [(100 / Step) * Delay] ms to Complete") } };

    // ---- Image Layout Settings
    TCheckOption UseBackground { this, "UseBackground", tr("Use Background as:"), false };
    TListOption BackgroundMode { this, "BackgroundMode", {}, 0, { tr("Centered"), tr("Stretched"), tr("Tiled") } };
    TTextOption BackgroundPicture { this, "UseBackground", {}, NoBackground, {}, "Hint" };
    TColorOption BackgroundColor { this, "BackgroundColor", tr("Background Color:"), clDefault,
        { .Hint = tr("Choose Background Color") } };
    TRadioOption UseManualColor { this, "UseManualColor", tr("Manual Color"), true, "Color" };
    TRadioOption UseAverageColor { this, "UseAverageColor", tr("Average Color"), false, "Color" };
    TRadioOption UseDominantColor { this, "UseDominantColor", tr("Dominant Color"), false, "Color" };
    TNumberOption FrameWidth { this, "FrameWidth", tr("Frame Width:"), 0, { 0, 10 },
        { .Hint = tr("Choose Frame Width") } };
    TColorOption FrameColor { this, "FrameColor", tr("Frame Color:"), clDefault, { .Hint = tr("Choose Frame Color") } };

    // ---- Rotate Settings
    TCheckOption SetAutoRotate { this, "SetAutoRotate", tr("Enable"), true,
        { .Hint = tr("Enable/Disable Auto Rotate") } };
    TRadioOption RotatebyEXIFOrientation { this, "RotatebyEXIFOrientation", tr("Rotate by EXIF Orientation"), true,
        "Rotation" };
    TRadioOption AutoMonitorSwitch { this, "AutoMonitorSwitch", tr("Auto Monitor Switch"), false, "Rotation",
        { .Hint = tr("Auto Monitor Switch with Rotate by EXIF Orientation") } };
    TListOption AutoMonitorSwitchMonitor1 { this, "AutoMonitorSwitchMonitor1", tr("1st Monitor"), msPortrait,
        { tr("Portrait"), tr("Landscape") } };
    TListOption AutoMonitorSwitchMonitor2 { this, "AutoMonitorSwitchMonitor2", tr("2nd Monitor"), msLandscape,
        AutoMonitorSwitchMonitor1.Items };
    TRadioOption RotatePortraitLandscape { this, "RotatePortraitLandscape", tr("Rotate"), false, "Rotation" };
    TListOption RotatePortraitBy { this, "RotatePortraitBy", tr("Portrait"), rbLeaveAlone,
        { tr("Leave alone"), tr("Rotate CW"), tr("Rotate CCW") } };
    TListOption RotateLandscapeBy { this, "RotateLandscapeBy", tr("Landscape"), rbLeaveAlone, RotatePortraitBy.Items };

    // ---- Image Info
    TCheckOption SetImageInfo { this, "SetImageInfo", tr("Enable"), false,
        { .Hint = tr("Enable/Disable Image Info") } };
    TNumberOption FontSize { this, "FontSize", tr("Font Size / Position:"), 12, { 9, 72 },
        { .Hint = tr("Font Size") } };
    TColorOption FontColor { this, "FontColor", tr("Font Color:"), 0x0000FF, { .Hint = tr("Font Color") }, "Value" };
    TCheckOption FontTransparent { this, "FontTransparent", tr("Transparent"), false,
        { .Hint = tr("Transparent Font") } };
    TListOption ImageInfoPosition { this, "ImageInfoPosition", {}, 0, { tr("Top Left"), tr("Bottom Left") },
        { .Hint = tr("Image Info Position") } };
    TTextOption ImageInfoMask { this, "ImageInfoMask", tr("Mask :"), {},
        { .Hint = tr("Example. <File Name> - <Size> = Pic001 - 800 KB") } };

    // ---- Multimedia
    TCheckOption SetMultimedia { this, "SetMultimedia", tr("Enable"), false,
        { .Hint = tr("Enable/Disable Multimedia Support") } };

    // ---- Browse
    TCheckOption SubFolders { this, "SubFolders", tr("Include Subfolders"), true };
    TCheckOption AppendToCurrentFolders { this, "AppendToCurrentFolders", tr("Enable Append"), false,
        { .Key = "AppendToCurrentFolders_Down", .Hint = tr("Enable/Disable Append") } };
    TCheckOption WatchFolderChanges { this, "WatchFolderChanges", tr("Watch Folder Changes"), false };
    TCheckOption AutoStartShowafterFolderChanges { this, "AutoStartShowafterFolderChanges",
        tr("Auto Start Show after Folder Changes"), false };
    TListOnlyOptions ListOnlyNewest { this, "ListOnlyNewest", tr("List Only (Created Today)") };
    TListOnlyOptions ListOnlyLast { this, "ListOnlyLast", tr("List Only (Modified Today)") };
    TCheckOption SetBrowsingFilter { this, "SetBrowsingFilter", tr("Enable Filters"), false };

    // ---- Desktop Mode
    TCheckOption SetDesktopMode { this, "SetDesktopMode", tr("Enable"), false,
        { .Hint = tr("Enable/Disable Desktop Mode") } };
    TRadioOption TiledButton { this, "TiledButton", tr("Tiled"), false, "Wallpaper",
        { .Hint = tr("Set Wallpaper to Tiled position") } };
    TRadioOption CenteredButton { this, "CenteredButton", tr("Centered"), false, "Wallpaper",
        { .Hint = tr("Set Wallpaper to Centered position") } };
    TRadioOption StretchedButton { this, "StretchedButton", tr("Stretched"), false, "Wallpaper",
        { .Hint = tr("Set Wallpaper to Stretched position") } };
    TRadioOption SmartButton { this, "SmartButton", tr("Smart"), false, "Wallpaper",
        { .Hint = tr("Determines what is best for the current image") } };
    TRadioOption FittedButton { this, "FittedButton", tr("Fitted"), false, "Wallpaper",
        { .Hint = tr("Set Wallpaper to Fitted position") } };
    TRadioOption FilledButton { this, "FilledButton", tr("Filled"), false, "Wallpaper",
        { .Hint = tr("Set Wallpaper to Filled position") } };

    // ---- Options
    TCheckOption LaunchAsMaximized { this, "LaunchAsMaximized", tr("Launch as Maximized"), true,
        { .Key = "LaunchAsMaxiMized_Checked" } };
    TCheckOption LaunchInFullScreenView { this, "LaunchInFullScreenView", tr("Launch to Full Screen View"), false };
    TCheckOption LaunchInBorderOnlyView { this, "LaunchInBorderOnlyView", tr("Launch to Border Only View"), false };
    TCheckOption StopCarrowbyIfInActive { this, "StopCarrowbyIfInActive", tr("Stop Carrowby if Inactive"), false };
    TCheckOption ShowTrayIcon { this, "ShowTrayIcon", tr("Show Tray Icon"), false };
    TCheckOption AutoStartShow { this, "AutoStartShow", tr("Auto Start Show"), false };
    TCheckOption StartfromLastImage { this, "StartfromLastImage", tr("Start from Last Image"), false };
    TCheckOption AutoRunwhenWindowsStarts { this, "AutoRunwhenWindowsStarts", tr("Auto Run when Windows Starts"), false,
        { .Hint = tr("Auto Run Carrowby when Windows Starts") } };
    TCheckOption HideCursorInFullScreenView { this, "HideCursorInFullScreenView", tr("Hide Cursor in Full Screen View"),
        false };
    TCheckOption HideDesktopInFullScreenView { this, "HideDesktopInFullScreenView",
        tr("Hide Desktop in Full Screen View"), false };
    TCheckOption SuppressNoImagesFound { this, "SuppressNoImagesFound", tr("Suppress No Images Found"), false };
    TCheckOption SuppressImageLoadingWarnings { this, "SuppressImageLoadingWarnings",
        tr("Suppress Image Loading Warnings"), false };
    TColorManagementOption UseColorManagementSystem { this };
    TListOption MouseInteractForZoomView { this, "MouseInteractForZoomView", tr("Mouse Interact for Zoom View"), 0,
        { tr("Scroll"), tr("Selection Zoom") } };
    TStyleOption StyleComboBox { this };
    TOpenWithOptions OpenWith { this };

    // ---- In the default section
    TOptionGroup General;
    TTextOption MediaFile { &General, "MediaFile", tr("Media File:"), {}, { .Key = "MediaFile" } };

private:
    void Couple();
};

// As Watch, but not at once.
template <typename T> void OnChangeOf(const TOption<T>& option, const QObject* context, std::function<void()> run)
{
    option.Watch(context, [run, watching = std::make_shared<bool>()] {
        if (std::exchange(*watching, true))
            run();
    });
}
