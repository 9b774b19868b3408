#include "kestrane/options/Options.h"

#include "controls/commands/InnerLoop.h"
#include "platform/IniStore.h"
#include "suite/options/OptionsWindow.h"
#include "suite/settings/UnicodeSettings.h"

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
    return UnicodeSettings("Kestrane.ini");
}

TKestraneOptions& Options()
{
    static TKestraneOptions options;
    [[maybe_unused]] static const bool read = (options.Read(KestraneIni(), OptionsSection), true);
    return options;
}

void ShowOptions(QWidget& window)
{
    WaitForAnswer(TOptionsForm(&window));
    Options().Write(KestraneIni(), OptionsSection);
}
