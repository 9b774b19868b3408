// Where the commands stand.
#include "editor/main/MainForm.h"

#include "editor/tools/ToolSwitch.h"

#include <QMenuBar>
#include <QToolBar>

namespace {

// Submenus come before the menus that hold them.
std::vector<TCommandMenu> Menus(const TCondition& hasDocument)
{
    const auto tr = [](const char* text) { return TMainForm::tr(text); };
    return {
        { "File1", tr("&File"), "",
            { "FileNewItem", "Multipage1", "FileOpenItem", "FileSaveAsItem", "", "FileCloseItem", "CloseAll1", "",
                "Automate1", "", "Selectscanner1", "Acquire1", "", "Printersetup1", "Print1", "", "FileExitItem" } },
        { "Edit1", tr("&Edit"), "",
            { "Undo1", "Redo1", "", "CutItem", "CopyItem", "Paste2", "Clear1", "", "Crop1", "CropVisibleArea1" } },
        { "Layer1", tr("&Layer"), "",
            { "Cut2", "Copy2", "Paste3", "", "CreateLayer1", "DeleteLayer1", "LayerMergeAll1", "Arrange1", "",
                "LayerSizetoFit1", "LayerRestoreAspectRatio1", "LayerCenterLayer1", "ConverttoImageLayer1", "",
                "SelectAll2", "Deselect2", "", "Properties1" } },
        { "Adjustments1", tr("Adjustments"), "color-management",
            { "ColorAdjust1", "Curves1", "MatchColor1", "", "AutoEnhance1", "Autoluminosity1", "Autosharpness1",
                "Autoequalize1", "AutoWhiteBalance1", "AutoWhiteBalanceGrayWorld1", "", "Grayscale1", "Negative1",
                "ConverttoBW1", "Reducecolors1", "ConverttoTruecolor1" },
            hasDocument },
        { "Effects2", tr("Effects"), "tool_imageeffects",
            { "Effects1", "", "Edgedetection1", "Sepia1", "SoftShadows1", "FrameMask1" }, hasDocument },
        { "Rotate2", tr("Rotate"), "transform-rotate",
            { "Rotate1", "RotateCW1", "RotateCCW1", "", "Verticalflip1", "Horizontalflip1" }, hasDocument },
        { "Image1", tr("&Image"), "",
            { "Adjustments1", "Effects2", "RemoveRedEyes1", "", "Rotate2", "Resample1", "Resize1", "", "Histogram1",
                "Calccolornumber1", "", "GetHSVchannels1", "GetRGBchannels1", "SwapChannels1" } },
        { "Select1", tr("&Select"), "",
            { "All1", "Deselect1", "Invert1", "", "Rectangle1", "Polygon1", "Circle1", "Lasso1", "MagicWand1",
                "MagicWandTolerance1", "", "CustomSelection1", "SelectionRatio1", "", "SaveSelection1",
                "RestoreSelection1" } },
        { "Tools1", tr("&Tools"), "",
            { "OptimizeGIFImage1", "LosslessTransform1", "", "Merge1", "VisualCompare1", "VisualCompare2", "",
                "Metadata1", "RatingColorLabels1", "", "Navigator1", "", "Search1", "Kestrane1", "", "Options1" } },
        { "View1", tr("&View"), "",
            { "ZoomIn1", "ZoomOut1", "Zoom1", "FitonScreen1", "ActualPixels1", "", "HorizontalGuide1", "VerticalGuide1",
                "", "ScreenMode1" } },
        { "Tile1", tr("&Tile"), "view-split-left-right", { "TileVertically1", "TileHorizontally1" }, hasDocument },
        { "Window1", tr("&Window"), "",
            { "WindowCascadeItem", "Tile1", "WindowArrangeItem", "WindowMinimizeItem", "", "Next1", "Previous1" } },
        { "PopupMenu1", {}, "",
            { "CutItem", "CopyItem", "PastetoRect1", "", "SelectAll1", "Deselect1", "InvertSelection1", "Crop1", "",
                "Layer2", "Brush1", "", "Zoom1", "FitonScreen1", "ActualPixels1" } },
    };
}

const TCommandNames MainMenu = { "File1", "Edit1", "Layer1", "Image1", "Select1", "Capture1", "Tools1", "View1",
    "Window1", "Help1" };

const TCommandNames TopToolBar = { "FileNewItem", "FileOpenItem", "FileSaveAsItem", "FileCloseItem", "Print1", "",
    "CutItem", "CopyItem", "PastetoRect1", "", "Undo1", "Redo1", "", "FitonScreen1", "ActualPixels1", "",
    "WindowCascadeItem", "TileVertically1", "TileHorizontally1", "", "CapturePopupMenu", "", "RotateCW1",
    "RotateCCW1" };

const TCommandNames LeftToolBar = { "HandButton", "ZoomButton", "", "MakeaRectangularSelectionButton",
    "MakeaEllipseSelectionButton", "MakeaPolygonSelectionButton", "LassoSelectionButton", "MagicWandButton",
    "DeselectButton", "", "CropSelectedAreaButton", "Resample1", "Resize1", "ColorAdjust1", "Effects1" };

const TCommandNames LayerToolBar = { "SelectLayersButton", "NewTextLayerButton", "NewRectangleLayerButton",
    "NewCircleLayerButton", "NewLineLayerButton", "NewPolylineLayerButton", "NewAngleLayerButton", "DeleteLayer1", "",
    "BlurButton", "SharpenButton", "SmudgeButton", "CloneButton", "PickTransparencyColorButton" };

} // namespace

void TMainForm::MakeMenus()
{
    TCommands& commands = fFrame.Commands();
    for (const TCommandMenu& menu : Menus(fFrame.HasDocument))
        commands.AddMenu(menu);
    commands.Fill(*menuBar(), MainMenu);
    commands.Fill(fFrame.TopToolBar(), TopToolBar);
    commands.Fill(fFrame.LeftToolBar(), LeftToolBar);
    commands.Fill(fFrame.LayerToolBar(), LayerToolBar);
    TToolSwitch::Of(fFrame).AttachMenus();
    connect(&fFrame, &TEditorFrame::DocumentCreated, this,
        [&commands](TMDIChild& document) { commands.SetPopupMenu(document.View(), "PopupMenu1"); });
}
