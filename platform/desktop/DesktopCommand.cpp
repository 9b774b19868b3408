#include "platform/desktop/DesktopCommand.h"

#include "platform/SettingsFolders.h"

#include <QRegularExpression>

QString DesktopCommand(const QString& executable)
{
    if (!executable.contains(QRegularExpression(R"([^\w/.+-])")))
        return executable;
    QString argument = executable;
    argument.replace(QRegularExpression(R"((["`$\\]))"), R"(\\1)"); // for the command line
    argument.replace(u'\\', R"(\\)").replace(u'\n', R"(\n)").replace(u'\r', R"(\r)").replace(u'%', "%%"); // the file
    // xdg-mime and xdg-open take the first word for the program, quoted or not; so that is one which only passes on.
    return "nice -n 0 \"" + argument + u'"';
}

QString ProgramIconFile(const QString& program)
{
    return ExecutableFolder() + "/Icons/" + program + ".svg";
}
