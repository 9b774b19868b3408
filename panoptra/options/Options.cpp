#include "panoptra/options/Options.h"

#include "controls/commands/InnerLoop.h"
#include "platform/IniStore.h"
#include "platform/SettingsFolders.h"
#include "suite/options/OptionsWindow.h"

void TPanoptraOptions::WriteToAppStorage() const
{
    Write(PanoptraIni(), OptionsSection);
}

TIniStore& PanoptraIni()
{
    return TIniStore::ForFile(SettingsFile("PanoptraViewer.ini"));
}

TPanoptraOptions& Options()
{
    static TPanoptraOptions options;
    [[maybe_unused]] static const bool read = (options.Read(PanoptraIni(), OptionsSection), true);
    return options;
}

void ShowOptions(QWidget& window)
{
    TOptionsWindow form(&window);
    form.AddPage(QObject::tr("Options"), "configure");
    form.AddStyleGroup(Options().Style);
    form.AddGroup(QObject::tr("Pictures")).Add(Options().UseColorManagementSystem, Options().MouseInteractForPreview);
    WaitForAnswer(form);
    Options().WriteToAppStorage();
}
