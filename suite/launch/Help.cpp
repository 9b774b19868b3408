#include "suite/launch/Help.h"

#include "controls/commands/Messages.h"
#include "suite/launch/Launchers.h"

#include <QFileInfo>

QString WebAddress()
{
    const QString address = QString::fromUtf8(SUITE_WEB_ADDRESS);
    return address.isEmpty() || address.endsWith('/') ? address : address + '/';
}

QString SupportAddress()
{
    return QString::fromUtf8(SUITE_SUPPORT_ADDRESS);
}

QString MapAddress()
{
    return QString::fromUtf8(SUITE_MAP_ADDRESS);
}

void ViewerHelp1Click(QWidget& window)
{
    if (const QString page = ProgramsFolder() + "/Viewer.html"; QFileInfo::exists(page))
        OpenDocument(window, page);
    else if (!WebAddress().isEmpty())
        OpenDocument(window, WebAddress() + "Onlinehelp/index.html");
    else
        ShowInformation(&window, QObject::tr("Viewer Help"), QObject::tr("The help isn't installed."), page);
}

void AddHelpCommand(TCommands& commands)
{
    commands.Add({ "ViewerHelp1", QObject::tr("Viewer Help"), "help-contents", { Qt::Key_F1 },
        [&commands] { ViewerHelp1Click(commands.Window()); } });
}
