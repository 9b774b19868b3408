#include "suite/application/PortableMode.h"

#include "suite/application/RunningPrograms.h"
#include "tests/controls/files/Fixture.h"

#include <QFileInfo>

namespace {

TPortableSettings SettingsIn(const TTestFolder& folder)
{
    TPortableSettings portable;
    portable.Programs = folder.MakeFolder("stick");
    portable.Settings = folder.Path("config/Torvane Viewer");
    portable.Local = folder.Path("local/Torvane Viewer");
    portable.OtherPrograms = { "no-such-program" };
    return portable;
}

} // namespace

TEST(PortableMode, SettingsTravelWithTheProgramsAndInstalledOnesComeBack)
{
    const TTestFolder folder;
    TPortableSettings portable = SettingsIn(folder);
    folder.Write("config/Torvane Viewer/Viewer.ini", "installed");
    folder.Write("stick/Viewer.ini", "portable");
    folder.Write("stick/Profiles/Viewer/Dark/Viewer.ini", "dark");

    portable.CopyPortableSettingsIn();
    EXPECT_TRUE(portable.IsPortableMode());
    EXPECT_EQ(folder.Read("config/Torvane Viewer/Viewer.ini"), "portable");
    EXPECT_EQ(folder.Read("config/Torvane Viewer/Profiles/Viewer/Dark/Viewer.ini"), "dark");

    folder.Write("config/Torvane Viewer/Viewer.ini", "changed");
    folder.Write("config/Torvane Viewer/Kestrane.ini", "new");
    EXPECT_TRUE(portable.CopyPortableSettingsOut());
    EXPECT_FALSE(portable.IsPortableMode());
    EXPECT_EQ(folder.Read("stick/Viewer.ini"), "changed");
    EXPECT_EQ(folder.Read("stick/Kestrane.ini"), "new");
    EXPECT_EQ(folder.Read("config/Torvane Viewer/Viewer.ini"), "installed");
    EXPECT_EQ(folder.Names("config/Torvane Viewer"), QStringList("Viewer.ini"));
    EXPECT_EQ(folder.Names("local"), QStringList());
}

TEST(PortableMode, NothingIsDeletedThatIsNotSafe)
{
    const TTestFolder folder;
    TPortableSettings portable = SettingsIn(folder);
    portable.CopyPortableSettingsIn();
    folder.Write("config/Torvane Viewer/Viewer.ini", "new");
    folder.MakeFolder("stick/Viewer.ini/in the way");
    EXPECT_FALSE(portable.CopyPortableSettingsOut());
    EXPECT_EQ(folder.Read("config/Torvane Viewer/Viewer.ini"), "new");
    EXPECT_TRUE(portable.IsPortableMode());

    QDir(folder.Path("stick/Viewer.ini")).removeRecursively();
    const QString self = QFileInfo(QCoreApplication::applicationFilePath()).fileName();
    ASSERT_TRUE(IsProgramRunning(self));
    portable.OtherPrograms = { self };
    EXPECT_TRUE(portable.CopyPortableSettingsOut());
    EXPECT_EQ(folder.Read("stick/Viewer.ini"), "new");
    EXPECT_EQ(folder.Read("config/Torvane Viewer/Viewer.ini"), "new"); // the other program still uses it
}

TEST(PortableMode, InstalledSettingsInUseAtTheStartStay)
{
    const TTestFolder folder;
    TPortableSettings portable = SettingsIn(folder);
    folder.Write("config/Torvane Viewer/Viewer.ini", "installed");
    portable.OtherPrograms = { QFileInfo(QCoreApplication::applicationFilePath()).fileName() };
    portable.CopyPortableSettingsIn();
    portable.OtherPrograms = { "no-such-program" }; // it has ended since
    EXPECT_TRUE(portable.CopyPortableSettingsOut());
    EXPECT_EQ(folder.Read("config/Torvane Viewer/Viewer.ini"), "installed");
}
