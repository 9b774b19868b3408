#include "carrowby/desktop/AutoRun.h"

#include "platform/Failure.h"
#include "platform/IniStore.h"
#include "platform/SafeFile.h"
#include "platform/SettingsFolders.h"
#include "platform/desktop/DesktopCommand.h"
#include "suite/launch/Launchers.h"

#include <QDir>

namespace {

constexpr QStringView RunKey = u"HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Run";
constexpr QStringView RunName = u"Carrowby";

QString AutostartFile()
{
    return GetAppDataFolder() + "/autostart/Carrowby.desktop";
}

void AddRunKey(const QString& program)
{
    const QString entry = "[Desktop Entry]\nType=Application\nName=Torvane Carrowby\nIcon="
        + ProgramIconFile("Carrowby") + "\nExec=" + DesktopCommand(program) + '\n';
    QDir().mkpath(QFileInfo(AutostartFile()).path());
    if (QString error; !IEReplaceFile(AutostartFile(), entry.toUtf8(), &error))
        Fail(error);
    Registry().WriteString(RunKey, RunName, u'"' + program + u'"');
}

void RemoveRunKey()
{
    if (QFile file(AutostartFile()); !file.remove())
        Fail(file.fileName() + ": " + file.errorString());
    Registry().DeleteKey(RunKey, RunName);
}

} // namespace

void SetAutoRun(bool run)
{
    if (!IsPortable() && run != QFile::exists(AutostartFile()))
        run ? AddRunKey(ProgramPath("Carrowby")) : RemoveRunKey();
}
