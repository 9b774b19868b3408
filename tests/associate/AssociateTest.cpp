#include "platform/IniText.h"
#include "platform/desktop/DesktopCommand.h"
#include "tests/support/Program.h"

namespace {

const QString List = "XDG_CONFIG_HOME/mimeapps.list", Entries = "XDG_DATA_HOME/applications/";
const QByteArray Entry = "torvane-viewer-associated.desktop";

class Associate : public TProgramTest
{
protected:
    Associate() { Home.Write("XDG_DATA_HOME/applications/other.desktop", "[Desktop Entry]\nExec=/usr/bin/true %f\n"); }
    QByteArray Call(const QString& operation, const QList<int>& groups, int exitCode = 0)
    {
        QStringList arguments = { operation };
        for (int number = 1; number <= 23; ++number)
            arguments += groups.contains(number) ? "FR" + QString::number(number) : "0";
        return Run("Associate", arguments, exitCode);
    }
    QByteArray DefaultOf(const QString& type)
    {
        return Run("/usr/bin/xdg-mime", { "query", "default", type }).trimmed();
    }
    std::optional<QString> Value(const QString& key, QStringView name = u"(default)")
    {
        const TIniText registry(IESplitLines(IEDecodeText(Home.Read(Setting("Registry.ini")))));
        return registry.Value(QString("HKEY_CLASSES_ROOT\\" + key), name);
    }
};

TEST_F(Associate, TakesTypesAndGivesThemBack)
{
    const QByteArray before = "# mine\n[Added Associations]\nimage/jpeg=a.desktop;\n\n"
                              "[Default Applications]\ntext/plain = b.desktop\nimage/jpeg=other.desktop;\n";
    Home.Write(List, before);
    Home.Write(Setting("Registry.ini"), "[HKEY_CLASSES_ROOT\\.jpe]\n(default)=Earlier\n");
    for (int time = 0; time < 2; ++time)
        EXPECT_EQ(Call("/register", { 2, 11 }), "");
    EXPECT_EQ(DefaultOf("image/jpeg"), Entry);
    EXPECT_EQ(DefaultOf("image/x-torvane-dcx"), Entry);
    EXPECT_TRUE(Home.Read("XDG_DATA_HOME/mime/globs2").contains("image/x-torvane-dcx:*.dcx"));
    EXPECT_EQ(Value(".jpe"), "Torvane.jpegfile");
    EXPECT_EQ(Value(".jpe", u"Torvane.bak"), "Earlier");
    EXPECT_EQ(Value("Torvane.jpegfile"), "JPEG file");
    EXPECT_TRUE(Value("Torvane.dcxfile\\Shell\\Open\\Command")->endsWith("/Viewer\" \"%1\""));

    Call("/unregister", { 2 });
    EXPECT_EQ(DefaultOf("image/jpeg"), "other.desktop");
    EXPECT_EQ(DefaultOf("image/x-torvane-dcx"), Entry);
    EXPECT_EQ(Value(".jpe"), "Earlier");
    EXPECT_FALSE(Value(".jpe", u"Torvane.bak") || Value("Torvane.jpegfile\\DefaultIcon"));
    Call("/unregister", { 11 });
    EXPECT_EQ(Home.Read(List), before);
    EXPECT_FALSE(
        QFile::exists(Home.Path(Entries + Entry)) || Home.Read("XDG_DATA_HOME/mime/globs2").contains("torvane"));
}

TEST_F(Associate, LeavesWhatAnotherHasTakenOrAnotherGroupStillHolds)
{
    Call("/register", { 18 });
    const QByteArray taken = "[Default Applications]\nimage/png=other.desktop\n";
    Home.Write(List, taken);
    Call("/register", { 5 });
    Call("/unregister", { 5, 18 });
    EXPECT_EQ(Home.Read(List), taken);

    Home.Write("XDG_DATA_HOME/mime/globs2", "50:image/gif:*.ico\n");
    Call("/register", { 5, 8 });
    Call("/unregister", { 5 });
    EXPECT_EQ(DefaultOf("image/gif"), Entry);
}

TEST_F(Associate, TakesATypeBackThatTheUserHadRemoved)
{
    Home.Write(List, "[Removed Associations]\nimage/gif=" + Entry + ";\nimage/png=a.desktop;" + Entry + ";\n");
    Call("/register", { 5, 18 });
    EXPECT_TRUE(Home.Read(List).startsWith("[Removed Associations]\nimage/png=a.desktop;\n["));
}

TEST_F(Associate, TypesGoByTheirAliasesToo)
{
    Call("/register", { 10, 22 });
    for (const char* type : { "image/vnd.zbrush.pcx", "image/x-pcx", "image/heif", "image/heic" })
        EXPECT_EQ(DefaultOf(type), Entry) << type;
}

TEST_F(Associate, UsesTheInstalledEntryAndLeavesThoseOfOthers)
{
    const QByteArray foreign = "[Desktop Entry]\nName=Viewer\n";
    Home.Write(Entries + "Viewer.desktop", foreign);
    Call("/register", { 18 });
    EXPECT_EQ(DefaultOf("image/png"), Entry);

    const QByteArray installed = "[Desktop Entry]\nName=Torvane Viewer\nExec=" + qgetenv("PROGRAMS") + "/Viewer %f\n";
    Home.Write(Entries + "torvane-viewer.desktop", installed);
    Home.Write(Entries + "Viewer.desktop", "[Desktop Entry]\nType=Application\nName=Torvane Viewer\nIcon=x\n");
    Home.Write(List, Home.Read(List) + "image/bmp=a.desktop;Viewer.desktop;\n");
    Call("/register", { 5 });
    for (const char* type : { "image/png", "image/gif" })
        EXPECT_EQ(DefaultOf(type), "torvane-viewer.desktop");
    EXPECT_TRUE(Home.Read(List).endsWith("image/bmp=a.desktop;torvane-viewer.desktop;\n"));
    EXPECT_EQ(Home.Names(Entries), QStringList({ "other.desktop", "torvane-viewer.desktop" }));

    Home.Write(Entries + "Viewer.desktop", foreign);
    Call("/unregister", { 5, 18 });
    EXPECT_EQ(Home.Read(Entries + "Viewer.desktop"), foreign);
    EXPECT_EQ(Home.Read(Entries + "torvane-viewer.desktop"), installed);
}

TEST_F(Associate, WritesNothingForOtherWords)
{
    for (const QStringList& arguments :
        QList<QStringList> { {}, { "/Register", "FR1" }, { "/register", "0", "FR5" }, { "/register", "fr1", "FR02" } })
        Run("Associate", arguments);
    EXPECT_EQ(Home.Names("XDG_CONFIG_HOME"), QStringList());
}

TEST_F(Associate, WithoutItsProgramEntryNoDefaultIsSet)
{
    Home.MakeFolder(Entries + Entry);
    EXPECT_EQ(Call("/register", { 2 }, 1), "Oops, Failed to set registry data\n");
    EXPECT_EQ(Home.Names("XDG_CONFIG_HOME"), QStringList());
}

TEST(DesktopCommand, QuotesWhatNeedsIt)
{
    EXPECT_EQ(DesktopCommand("/opt/suite/Viewer"), "/opt/suite/Viewer");
    EXPECT_EQ(DesktopCommand("/a b/$5 \"100%\"/Viewer"), R"(nice -n 0 "/a b/\\$5 \\"100%%\\"/Viewer")");
}

} // namespace
