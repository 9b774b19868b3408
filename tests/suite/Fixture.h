// A window with a selection, an empty home folder, and programs that only tell how they were started.
#pragma once

#include "controls/commands/Commands.h"
#include "controls/commands/SelectedFiles.h"
#include "platform/SettingsFolders.h"
#include "suite/launch/Launchers.h"
#include "tests/controls/files/Fixture.h"
#include "tests/support/Messages.h"

#include <QStandardPaths>

class TSuiteTest : public testing::Test, public TSelectedFiles
{
protected:
    TSuiteTest()
    {
        QStandardPaths::setTestModeEnabled(false);
        qputenv("XDG_CONFIG_HOME", Folder.Path("config").toUtf8());
        qputenv("XDG_DATA_HOME", Folder.Path("data").toUtf8());
        qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nonexistent");
        qputenv("PATH", Folder.MakeFolder("bin").toUtf8());
        ProgramsFolder() = Folder.Path("bin");
        CreateSettingsFolders();
    }

    QStringList SelectedPaths() const override { return Selected; }

    // Each start adds a line to its file of starts: the arguments, each in brackets.
    QString Install(const QString& name, const QByteArray& more = {})
    {
        const QString path = Folder.Write("bin/" + name,
            "#!/bin/sh\nline=; for a; do line=\"$line[$a]\"; done; printf '%s\\n' \"$line\" >> \"$0.starts\"\n" + more);
        QFile::setPermissions(path, QFile::ReadOwner | QFile::ExeOwner);
        return path;
    }
    std::string Starts(const QString& name, int count = 1)
    {
        const auto starts = [&] { return Folder.Read("bin/" + name + ".starts"); };
        WaitFor([&] { return starts().count('\n') >= count; });
        return starts().replace(Folder.Path().toUtf8(), "~").toStdString();
    }
    QByteArray Setting(const QString& file) const { return Folder.Read("config/Torvane Viewer/" + file); }

    TTestFolder Folder;
    QStringList Selected;
    TMessageCatcher Messages;
    QWidget Window;
    TCommands Commands { Window };
};
