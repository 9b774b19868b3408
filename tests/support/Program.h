// Starts the suite's programs as a user does, with an empty home folder.
#pragma once

#include "tests/controls/files/Fixture.h"

#include <QLocalSocket>
#include <QProcess>
#include <QThread>

#include <csignal>

class TProgramTest : public testing::Test
{
protected:
    // Also what the programs have started themselves must not outlive the test.
    ~TProgramTest() override
    {
        for (int quietRounds = 0; quietRounds < 2; QThread::msleep(50))
            quietRounds = KillAllOfHome() ? 0 : quietRounds + 1;
    }

    // A name without a folder is that of one of ours.
    void Start(QProcess& process, const QString& program, const QStringList& arguments = {})
    {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("QT_QPA_PLATFORM", "offscreen");
        environment.insert("ASAN_OPTIONS", "detect_leaks=0"); // of the libraries that a desktop loads
        for (const char* folder : { "XDG_CONFIG_HOME", "XDG_DATA_HOME" })
            environment.insert(folder, Home.MakeFolder(folder));
        environment.insert("XDG_RUNTIME_DIR", Runtime.path());
        process.setProcessEnvironment(environment);
        process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        process.start(QDir(qEnvironmentVariable("PROGRAMS")).filePath(program), arguments);
        ASSERT_TRUE(process.waitForStarted());
    }
    // Returns when it listens for further starts.
    void StartFirst(QProcess& process, const QString& program, const QStringList& arguments = {})
    {
        Start(process, program, arguments);
        const QDir sockets(Runtime.path(), "*+" + program, QDir::NoSort, QDir::System | QDir::Files);
        ASSERT_TRUE(WaitFor([&] {
            sockets.refresh();
            QLocalSocket connection;
            connection.connectToServer(sockets.filePath(sockets.entryList().value(0)));
            return connection.waitForConnected(100);
        }));
    }
    // To its end, which a second start has when the first has taken its arguments. What it has written.
    QByteArray Run(const QString& program, const QStringList& arguments = {}, int exitCode = 0)
    {
        QProcess process;
        Start(process, program, arguments);
        EXPECT_TRUE(process.waitForFinished(60000));
        EXPECT_EQ(process.exitCode(), exitCode);
        return process.readAllStandardOutput();
    }
    void End(QProcess& process)
    {
        process.terminate();
        ASSERT_TRUE(process.waitForFinished(60000));
        EXPECT_EQ(process.exitStatus(), QProcess::NormalExit);
        EXPECT_EQ(process.exitCode(), 0);
    }
    static QString Setting(const QString& file) { return "XDG_CONFIG_HOME/Torvane Viewer/" + file; } // in Home

    TTestFolder Home;
    const QTemporaryDir Runtime { "/tmp/XXXXXX" }; // the path of a socket has room for about a hundred characters

private:
    bool KillAllOfHome() const
    {
        bool found = false;
        for (const QString& process : QDir("/proc", "[0-9]*").entryList(QDir::Dirs)) {
            QFile environment("/proc/" + process + "/environ");
            if (environment.open(QIODevice::ReadOnly)
                && environment.readAll().contains(Home.Path("XDG_CONFIG_HOME").toUtf8()))
                found |= kill(process.toInt(), SIGKILL) == 0;
        }
        return found;
    }
};
