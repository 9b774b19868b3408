#include "editor/brushes/BrushCommands.h"

#include "controls/dialogs/BrushDialog.h"
#include "controls/imageview/tools/CloneTool.h"
#include "controls/imageview/tools/RetouchTool.h"
#include "editor/layers/LayerCommands.h"
#include "editor/tools/ToolSwitch.h"

#include <QAction>

namespace {

using TApply = std::function<void(TZidarUdView&)>;

struct TVariant
{
    const char* Name;
    TIERetouchMode Mode;
};

struct TRetouchButton
{
    const char* Name;
    const char* Icon;
    std::vector<TVariant> Variants;
    bool StartsAtOnce = false; // when a variant is chosen, whichever button is down
};

const TRetouchButton Buttons[] = {
    { "BlurButton", "blurfx",
        { { "BlurTool", iermBlur }, { "MotionBlurTool", iermMotionBlur }, { "UnSharpenTool", iermUnsharpen },
            { "SmoothTool", iermSmooth } } },
    { "SharpenButton", "sharpenimage",
        { { "SharpenTool", iermSharpen }, { "AutoSharpenTool", iermAutoSharpen },
            { "BrightnessTool", iermBrightness } } },
    { "SmudgeButton", "draw-watercolor",
        { { "SmudgeTool", iermSmudge }, { "PixelizeTool", iermPixelize }, { "SaturationTool", iermSaturation },
            { "WaveTool", iermWave } },
        true },
};

TEditorTool BrushTool(
    TLayerCommands& layers, const char* name, const QString& text, const char* icon, const TApply& setUp)
{
    const auto begin = [&layers](TZidarUdView& view) {
        if (view.CurrentLayer().Kind() != ielkImage)
            layers.ConverttoImageLayer1Click();
        DeselectPixelsAndLayers(view);
    };
    return { .Name = name,
        .Text = text,
        .Icon = icon,
        .Apply = setUp,
        .ShowsPanel = true,
        .AllowsNavigator = false,
        .Begin = begin };
}

void AddRetouchButton(TEditorFrame& frame, TToolSwitch& tools, TLayerCommands& layers, const TRetouchButton& button)
{
    const auto checked = std::make_shared<TIERetouchMode>(button.Variants.front().Mode);
    const auto choose = [&frame, &button, checked](TIERetouchMode mode) {
        *checked = mode;
        frame.Commands()[button.Name].setText(IERetouchModeToStr(mode));
        frame.Commands()[button.Name].setToolTip(IERetouchModeToStr(mode));
        if (!frame.HasDocument())
            return;
        frame.View().Tool<TIERetouchTool>().Retouch.Mode = mode;
        if (button.StartsAtOnce)
            frame.View().SetMouseInteractGeneral(miRetouchTool);
    };
    TCommandNames names;
    for (const TVariant& variant : button.Variants) {
        frame.Commands().Add({ .Name = variant.Name,
            .Text = IERetouchModeToStr(variant.Mode),
            .Run = [choose, variant] { choose(variant.Mode); },
            .Checked = [checked, variant] { return *checked == variant.Mode; },
            .Group = button.Name });
        names << variant.Name;
    }
    TEditorTool tool =
        BrushTool(layers, button.Name, IERetouchModeToStr(*checked), button.Icon, [checked](TZidarUdView& view) {
            view.Tool<TIERetouchTool>().Retouch.Mode = *checked;
            view.SetMouseInteractGeneral(miRetouchTool);
        });
    tool.Menu = tool.Name + "PopupMenu";
    frame.Commands().AddMenu({ tool.Menu, {}, "", names });
    tools.Add(tool);
}

} // namespace

void AddBrushCommands(TEditorFrame& frame, TLayerCommands& layers)
{
    TToolSwitch& tools = TToolSwitch::Of(frame);
    for (const TRetouchButton& button : Buttons)
        AddRetouchButton(frame, tools, layers, button);
    tools.Add(BrushTool(layers, "CloneButton", QObject::tr("Clone"), "edit-clone", [](TZidarUdView& view) {
        view.Tool<TIECloneTool>().ForgetSource();
        view.SetMouseInteractGeneral(miCloneTool);
    }));
    layers.Panel().SetBrushAction(frame.Commands().Add({ "BrushProperties", QObject::tr("Properties"), "draw-brush", {},
        [&frame] { ShowBrushPropertiesDialog(frame.View()); },
        [&frame] { return frame.HasDocument() && dynamic_cast<TIEBrushTool*>(frame.View().MouseTool()); } }));
    frame.Commands().AddMenu({ "Brush1", QObject::tr("Brush"), "", { "BrushProperties" } });
}
