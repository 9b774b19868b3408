#include "editor/options/Options.h"

#include "controls/commands/InnerLoop.h"
#include "controls/widgets/ColorButton.h"
#include "platform/IniStore.h"
#include "platform/SettingsFolders.h"
#include "suite/launch/Help.h"
#include "suite/options/OptionsWindow.h"
#include "suite/settings/UnicodeSettings.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QSpinBox>

namespace {

void AddDocumentPages(TOptionsWindow& form)
{
    TSelectionOptions& selection = Options().Selection;
    form.AddPage(QObject::tr("Selection"), "select-rectangular");
    form.AddGroup(QObject::tr("Selection Grip"))
        .Add(selection.GripBorder, selection.GripFill, selection.GripSize, selection.ExtendedDrawing);
    form.AddGroup(QObject::tr("Rubberband")).Add(selection.Color1, selection.Color2);
    form.AddGroup(QObject::tr("General")).Add(selection.MarkOuter);

    TZoomOptions& zoom = Options().Zoom;
    form.AddPage(QObject::tr("Zoom && Scroll"), "zoom-in");
    form.AddGroup(QObject::tr("Zoom")).Add(zoom.ZoomFilter, zoom.DelayedFiltering, Options().MouseInteract);
    form.AddGroup(QObject::tr("Scroll")).Add(zoom.ZoomwithScrollWheel, zoom.HideScrollBars);

    form.AddPage(QObject::tr("Layer"), "layer-visible-on");
    form.AddGroup(QObject::tr("Layer")).Add(Options().Layer.DrawBoxaroundLayers, Options().Layer.PreviewQuality);
}

} // namespace

void TEditorOptions::WriteToAppStorage() const
{
    Write(EditorIni(), OptionsSection);
}

TIniStore& EditorIni()
{
    return UnicodeSettings("Editor.ini");
}

TEditorOptions& Options()
{
    static TEditorOptions options;
    [[maybe_unused]] static const bool read = (options.Read(EditorIni(), OptionsSection), true);
    return options;
}

void ShowOptions(QWidget& window, bool withDocumentPages)
{
    TOptionsWindow form(&window);
    form.setObjectName("OptionsForm");
    TCommands commands(form);
    AddHelpCommand(commands);

    TGeneralOptions& general = Options().General;
    form.AddPage(QObject::tr("General"), "configure");
    form.AddGroup(QObject::tr("General"))
        .Add(general.LaunchAsMaximized, general.OpenImagesAsMaximized, general.UseColorManagementSystem,
            general.ShowTrayIcon);
    if (withDocumentPages)
        AddDocumentPages(form);

    TCaptureOptions& capture = Options().Capture;
    form.AddPage(QObject::tr("Capture"), "camera-photo");
    TOptionBox& box = form.AddGroup(QObject::tr("Capture"));
    box.Add(capture.Minimize, capture.Automatic, capture.IncludeCursor);
    box.AddLine({}, { MakeControl(capture.Delay), MakeControl(capture.DelayValue) });
    box.Add(capture.ShowHint);

    form.AddPage(QObject::tr("Style"), "preferences-desktop-theme");
    form.AddStyleGroup(Options().Style);
    form.resize(600, 440);
    WaitForAnswer(form);
    Options().WriteToAppStorage();
}
