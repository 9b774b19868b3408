#include "tests/support/Program.h"

namespace {

class Program : public TProgramTest
{
protected:
    QByteArray RecentFolders() { return Home.Read(Setting("ViewerMRU.cfg")); }

    TTestFolder Pictures;
};

} // namespace

TEST_F(Program, OneInstanceTakesWhatFurtherStartsBring)
{
    Pictures.MakeFolder("first");
    Pictures.MakeFolder("second");
    const QString picture = Pictures.WritePicture("second/a.jpg");
    QProcess viewer;
    StartFirst(viewer, "Viewer", { Pictures.Path("first") });
    Run("Viewer", { picture });
    EXPECT_EQ(viewer.state(), QProcess::Running);
    End(viewer);
    EXPECT_TRUE(RecentFolders().startsWith(QUrl::fromLocalFile(Pictures.Path("second")).toEncoded() + "\nfile://"))
        << RecentFolders().toStdString();
}

TEST_F(Program, StartsWithAPictureAndAfterACrash)
{
    const QString picture = Pictures.WritePicture("a.jpg");
    QProcess viewer;
    StartFirst(viewer, "Viewer", { picture });
    Run("Viewer", {});
    viewer.kill();
    viewer.waitForFinished();

    Pictures.MakeFolder("other");
    const QString other = Pictures.WritePicture("other/b.jpg");
    QProcess next;
    StartFirst(next, "Viewer", { picture });
    Run("Viewer", { other }); // while the first picture fills the screen
    Run("Viewer", {});
    EXPECT_EQ(next.state(), QProcess::Running);
    End(next);
    EXPECT_TRUE(RecentFolders().startsWith(QUrl::fromLocalFile(Pictures.Path("other")).toEncoded()))
        << RecentFolders().toStdString();
}
