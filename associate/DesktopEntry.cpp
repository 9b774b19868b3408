#include "associate/DesktopEntry.h"

#include "associate/DesktopFiles.h"
#include "platform/SettingsFolders.h"
#include "platform/desktop/DesktopCommand.h"
#include "platform/desktop/Processes.h"

void WriteDesktopEntry(const QString& executable, const QStringList& mimeTypes)
{
    const QStringList lines = { "[Desktop Entry]", "Type=Application", "Name=Torvane Viewer",
        "Comment=Browse folders and look at images", "Icon=" + ProgramIconFile("Viewer"), "NoDisplay=true",
        "Exec=" + DesktopCommand(executable) + " %f", "Categories=Graphics;Viewer;", "StartupWMClass=Viewer",
        "MimeType=" + mimeTypes.join(u';') + u';', {} };
    const QString folder = GetLocalAppDataFolder() + "/applications";
    if (WriteDesktopFile(folder + u'/' + ViewerEntry, mimeTypes.isEmpty() ? QByteArray() : lines.join(u'\n').toUtf8()))
        RunTool("update-desktop-database", { folder }); // for the menus "Open With", where the system has it
}
