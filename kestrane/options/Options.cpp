#include "kestrane/options/Options.h"

#include "platform/IniStore.h"
#include "platform/SettingsFolders.h"
#include "suite/options/OptionsWindow.h"

namespace {

struct TOptionsForm : TOptionsWindow
{
    explicit TOptionsForm(QWidget* window)
        : TOptionsWindow(window)
    {
        AddPage(tr("Style"), "configure");
        AddStyleGroup(Options().Style);
        resize(320, 0);
    }
};

} // namespace

TIniStore& KestraneIni()
{
    TIniStore& store = TIniStore::ForFile(SettingsFile("Kestrane.ini"));
    store.SetEncoding(teUTF16LE);
    return store;
}

TKestraneOptions& Options()
{
    static TKestraneOptions options;
    [[maybe_unused]] static const bool read = (options.Read(KestraneIni(), OptionsSection), true);
    return options;
}

void ShowOptions(QWidget& window)
{
    TOptionsForm(&window).exec();
    Options().Write(KestraneIni(), OptionsSection);
}
