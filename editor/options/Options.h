// What Editor.ini keeps.
#pragma once

#include "suite/options/CommonOptions.h"

struct TGeneralOptions : TOptionGroup
{
    using TOptionGroup::TOptionGroup;
    TCheckOption LaunchAsMaximized { this, "LaunchAsMaximized", tr("Launch as Maximized"), true,
        { .Key = "LaunchAsMaxiMized_Checked" } };
    TCheckOption OpenImagesAsMaximized { this, "OpenImagesAsMaximized", tr("Open Images as Maximized"), false };
    TColorManagementOption UseColorManagementSystem { this };
    TCheckOption ShowTrayIcon { this, "ShowTrayIcon", tr("Show Tray Icon"), false };
};

struct TSelectionOptions : TOptionGroup
{
    static constexpr int32_t White = 0xFFFFFF, Red = 0x0000FF;

    using TOptionGroup::TOptionGroup;
    TNumberOption GripSize { this, "GripSize1", tr("Size"), 5, { 1, 100 }, {}, "Text" };
    TCheckOption ExtendedDrawing { this, "CheckBoxExtendedSelectionDrawing", tr("Extended Selection Drawing"), true };
    TColorOption GripBorder { this, "ColorBoxColor1", tr("Color 1"), White, {}, "Selected" };
    TColorOption GripFill { this, "ColorBoxColor2", tr("Color 2"), Red, {}, "Selected" };
    TColorOption Color1 { this, "ColorBox1", tr("Color 1"), White, {}, "Selected" };
    TColorOption Color2 { this, "ColorBox2", tr("Color 2"), Red, {}, "Selected" };
    TCheckOption MarkOuter { this, "CheckBoxMarkOuter", tr("Mark Outer"), false };
};

struct TZoomOptions : TOptionGroup
{
    using TOptionGroup::TOptionGroup;
    TListOption ZoomFilter { this, "ZoomFilterBox", tr("Zoom Filter"), 9,
        { "None", "Triangle", "Hermite", "Bell", "BSpline", "Lanczos3", "Mitchell", "Nearest", "Linear", "FastLinear",
            "BiLinear", "BiCubic", "ProjectBW", "ProjectWB" } };
    TCheckOption DelayedFiltering { this, "DelayedFiltering", tr("Delayed Filtering"), true };
    TCheckOption ZoomwithScrollWheel { this, "ZoomwithScrollWheel", tr("Zoom with Scroll Wheel"), true };
    TCheckOption HideScrollBars { this, "HideScrollBars", tr("Hide ScrollBars"), true };
};

struct TLayerOptions : TOptionGroup
{
    using TOptionGroup::TOptionGroup;
    TCheckOption DrawBoxaroundLayers { this, "LayerDrawBoxaroundLayers", tr("Draw Box around Layers"), false };
    TListOption PreviewQuality { this, "LayerPreviewQuality", tr("Layer Preview Quality:"), 1,
        { tr("Fast"), tr("Best (Delayed)"), tr("Best Quality") } };
};

struct TCaptureOptions : TOptionGroup
{
    using TOptionGroup::TOptionGroup;
    TCheckOption Minimize { this, "CaptureMinimize", tr("Minimize"), true };
    TCheckOption Automatic { this, "CaptureAutomatic", tr("Automatic"), true };
    TCheckOption IncludeCursor { this, "CaptureIncludeCursor", tr("Include Cursor"), false };
    TCheckOption Delay { this, "CaptureDelay", tr("Delay.."), false };
    TNumberOption DelayValue { this, "CaptureDelayValue", {}, 50, { 0, 9'999'999 } };
    TCheckOption ShowHint { this, "CaptureShowHint", tr("Show Hint"), true };
};

struct TEditorOptions : TOptionGroup
{
    TGeneralOptions General { this };
    TSelectionOptions Selection { this };
    TZoomOptions Zoom { this };
    TLayerOptions Layer { this };
    TCaptureOptions Capture { this };
    TListOption MouseInteract { this, "MouseInteract", tr("Mouse Interact"), 0,
        { tr("Scroll"), tr("Selection Zoom") } };
    TStyleOption Style { this };

    void WriteToAppStorage() const;
};

constexpr char16_t OptionsSection[] = u"Editor Options";

TIniStore& EditorIni();
TEditorOptions& Options(); // read when first asked for
void ShowOptions(QWidget& window, bool withDocumentPages); // and write them
