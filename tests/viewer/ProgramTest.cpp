// Starts the program as a user does.
#include "tests/controls/files/Fixture.h"

#include <QLocalSocket>
#include <QProcess>
#include <QProcessEnvironment>

namespace {

class Program : public testing::Test
{
protected:
    void Start(QProcess& process, const QStringList& arguments)
    {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("QT_QPA_PLATFORM", "offscreen");
        environment.insert("ASAN_OPTIONS", "detect_leaks=0"); // of the libraries that a desktop loads
        for (const char* folder : { "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR" })
            environment.insert(folder, Home.MakeFolder(folder));
        QFile::setPermissions(Home.Path("XDG_RUNTIME_DIR"), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        process.setProcessEnvironment(environment);
        process.setProcessChannelMode(QProcess::ForwardedChannels);
        process.start(qEnvironmentVariable("PROGRAMS") + "/Viewer", arguments);
        ASSERT_TRUE(process.waitForStarted());
    }
    void StartFirst(QProcess& process, const QStringList& arguments)
    {
        Start(process, arguments);
        const QString socket = Home.Path("XDG_RUNTIME_DIR/{04E5B907-BF7A-4B38-AD79-2AA6F7412FBA}+Viewer");
        ASSERT_TRUE(WaitFor(
            [&] {
                QLocalSocket connection;
                connection.connectToServer(socket);
                return connection.waitForConnected(100);
            },
            60000));
    }
    // A second start returns only when the first one has taken its arguments.
    void StartAgain(const QStringList& arguments)
    {
        QProcess second;
        Start(second, arguments);
        ASSERT_TRUE(second.waitForFinished(60000));
        EXPECT_EQ(second.exitCode(), 0);
    }
    void End(QProcess& process)
    {
        process.terminate();
        ASSERT_TRUE(process.waitForFinished(60000));
        EXPECT_EQ(process.exitStatus(), QProcess::NormalExit);
        EXPECT_EQ(process.exitCode(), 0);
    }
    QByteArray RecentFolders() { return Home.Read("XDG_CONFIG_HOME/Torvane Viewer/ViewerMRU.cfg"); }

    TTestFolder Home, Pictures;
};

} // namespace

TEST_F(Program, OneInstanceTakesWhatFurtherStartsBring)
{
    Pictures.MakeFolder("first");
    Pictures.MakeFolder("second");
    const QString picture = Pictures.WritePicture("second/a.jpg");
    QProcess viewer;
    StartFirst(viewer, { Pictures.Path("first") });
    StartAgain({ picture });
    EXPECT_EQ(viewer.state(), QProcess::Running);
    End(viewer);
    EXPECT_TRUE(RecentFolders().startsWith(QUrl::fromLocalFile(Pictures.Path("second")).toEncoded() + "\nfile://"))
        << RecentFolders().toStdString();
}

TEST_F(Program, StartsWithAPictureAndAfterACrash)
{
    const QString picture = Pictures.WritePicture("a.jpg");
    QProcess viewer;
    StartFirst(viewer, { picture });
    StartAgain({});
    viewer.kill();
    viewer.waitForFinished();

    Pictures.MakeFolder("other");
    const QString other = Pictures.WritePicture("other/b.jpg");
    QProcess next;
    StartFirst(next, { picture });
    StartAgain({ other }); // while the first picture fills the screen
    StartAgain({});
    EXPECT_EQ(next.state(), QProcess::Running);
    End(next);
    EXPECT_TRUE(RecentFolders().startsWith(QUrl::fromLocalFile(Pictures.Path("other")).toEncoded()))
        << RecentFolders().toStdString();
}
