#include "associate/DesktopEntry.h"

#include "associate/DesktopFiles.h"
#include "platform/SettingsFolders.h"
#include "platform/desktop/DesktopCommand.h"

#include <QFileInfo>
#include <QStandardPaths>

namespace {

const QByteArray Installed = "torvane-viewer.desktop", Own = "torvane-viewer-associated.desktop";
const QByteArray Earlier = "Viewer.desktop"; // another program's entry may have this name
const QByteArray Beginning = "[Desktop Entry]\nType=Application\nName=Torvane Viewer\n";

QString PathOf(const QByteArray& name)
{
    return GetLocalAppDataFolder() + "/applications/" + name;
}

QString ViewerPath()
{
    return ExecutableFolder() + "/Viewer";
}

// Another copy of the suite may be installed.
bool IsInstalled()
{
    const QString path = QStandardPaths::locate(QStandardPaths::GenericDataLocation, "applications/" + Installed);
    const QString entry = path.isEmpty() ? path : QString::fromUtf8(ReadDesktopFile(path));
    return QFileInfo(entry.section("\nExec=", 1).section(" %f", 0, 0).remove('"')) == QFileInfo(ViewerPath());
}

QByteArrayList EntriesOfOurMaking()
{
    QByteArrayList names = { Own, Earlier };
    names.removeIf([](const QByteArray& name) { return !ReadDesktopFile(PathOf(name)).startsWith(Beginning); });
    return names;
}

} // namespace

QByteArray ViewerEntry()
{
    static const QByteArray name = IsInstalled() ? Installed : Own;
    return name;
}

QByteArrayList FormerEntries()
{
    QByteArrayList names = EntriesOfOurMaking();
    names.removeAll(ViewerEntry());
    return names;
}

void WriteDesktopEntry()
{
    if (ViewerEntry() == Own)
        WriteDesktopFile(PathOf(Own),
            Beginning + "Comment=Browse folders and look at images\nNoDisplay=true\nStartupWMClass=Viewer\nIcon="
                + ProgramIconFile("Viewer").toUtf8() + "\nExec=" + DesktopCommand(ViewerPath()).toUtf8() + " %f\n");
}

void RemoveDesktopEntries(const QByteArray& butFor)
{
    for (const QByteArray& name : EntriesOfOurMaking())
        if (name != butFor)
            WriteDesktopFile(PathOf(name), {});
}
