#include "kestrane/main/KestraneForm.h"
#include "kestrane/options/Options.h"
#include "platform/IniStore.h"
#include "platform/TemporaryFile.h"
#include "suite/launch/CustomShows.h"
#include "suite/settings/SettingsSwap.h"
#include "tests/suite/Fixture.h"
#include "tests/support/Program.h"

#include <QtTest>

#include <utime.h>

namespace {

class Kestrane : public TSuiteTest
{
protected:
    Kestrane()
    {
        Write("Carrowby.ini", "first");
        Write("CustomShow.txt", "show");
        Open();
    }
    ~Kestrane() override { TIniStore::FlushAll(); }

    void Open() { Form = std::make_unique<TKestraneForm>(); }
    void Write(const QString& file, const QByteArray& content)
    {
        Folder.Write("config/Torvane Viewer/" + file, content);
    }
    template <typename T> T& Control(const QString& name) { return *Form->findChild<T*>("Carrowby" + name); }
    void Click(const QString& name) { Control<QPushButton>(name + "Button").click(); }
    void Save(const QString& name)
    {
        Control<QLineEdit>("Edit").clear();
        Control<QLineEdit>("Edit").insert(name);
        Click("Save");
    }
    void Choose(int index)
    {
        Control<QComboBox>("ComboBox").setCurrentIndex(index);
        Q_EMIT Control<QComboBox>("ComboBox").activated(index);
    }
    QString Caption() { return Control<QGroupBox>("GroupBox").title().trimmed(); }
    QStringList Profiles() { return Folder.Names("config/Torvane Viewer/Profiles/Carrowby"); }

    std::unique_ptr<TKestraneForm> Form;
};

TEST_F(Kestrane, AProfileIsSavedAndLoadedWhole)
{
    Save("Work");
    QFile::remove(SettingsFile("CustomShow.txt"));
    Write("Carrowby.ini", "second");
    Save("work");
    EXPECT_EQ(Profiles(), QStringList("Work"));
    Write("Carrowby.ini", "third");
    Write("CustomShow.txt", "show");

    Open();
    EXPECT_EQ(Control<QComboBox>("ComboBox").count(), 1);
    EXPECT_EQ(Caption(), "Current Profile: Work");
    Choose(0);
    Click("Load");
    EXPECT_EQ(Setting("Carrowby.ini") + Setting("CustomShow.txt"), "second(missing)");
    EXPECT_TRUE(HoldsEntries(KeptCustomShowList, { "show" })); // somebody's work

    Messages.Answer = "Yes";
    Click("CurrentConfigReset");
    EXPECT_EQ(Setting("Carrowby.ini") + Caption(), "(missing)");
    Save("Work"); // of which there is nothing
    EXPECT_EQ(Setting("Profiles/Carrowby/Work/Carrowby.ini"), "second");
    Click("Delete");
    EXPECT_EQ(Profiles(), QStringList());
    EXPECT_EQ(Control<QComboBox>("ComboBox").count(), 0);
    EXPECT_EQ(Messages.Texts.size(), 3);
}

TEST_F(Kestrane, NamesCantLeaveTheFolderOfProfiles)
{
    Save("..");
    EXPECT_EQ(Messages.Texts.size(), 1);
    Save("../../a:b");
    EXPECT_EQ(Profiles(), QStringList("....ab"));

    QFile::link(SettingsFolder(), SettingsFile("Profiles/Carrowby/link"));
    KestraneIni().WriteList(OptionsSection, u"CarrowbyComboBox.Items", { "..", "../Viewer", "link" });
    Open();
    ASSERT_EQ(Control<QComboBox>("ComboBox").count(), 1);
    Choose(0);
    Messages.Answer = "Yes";
    Click("Delete");
    EXPECT_EQ(Setting("Carrowby.ini"), "first");
}

TEST_F(Kestrane, AFailedLoadLeavesTheSettings)
{
    Save("A");
    Write("Carrowby.ini", "second");
    Save("B");
    QFile::remove(SettingsFile("CustomShow.txt"));
    QFile::link("/nowhere/show", SettingsFile("CustomShow.txt")); // written last
    Choose(0);
    Click("Load");
    Click("Load");
    EXPECT_EQ(Messages.Texts.size(), 2);
    EXPECT_EQ(Setting("Carrowby.ini") + Caption(), "secondCurrent Profile: B");
}

TEST_F(Kestrane, AProfileWithoutFilesIsNotLoaded)
{
    Save("A");
    for (const char* file : { "Carrowby.ini", "CustomShow.txt" })
        QFile::remove(SettingsFile(QStringLiteral("Profiles/Carrowby/A/") + file));
    Choose(0);
    Click("Load");
    EXPECT_EQ(Messages.Texts.size(), 1);
    EXPECT_EQ(Setting("Carrowby.ini") + Setting("CustomShow.txt"), "firstshow");
}

// As on a full disk.
TEST_F(Kestrane, ALoadThatIsLeftHalfDoneIsCompletedWhenThatIsPossible)
{
    QFile::link(Folder.Path("later/file"), SettingsFile("Viewer.ini"));
    Write("SettingsSwap.json", R"({ "Carrowby.ini": "bmV3", "Viewer.ini": "bmV3" })");
    CompleteSettingsSwap();
    EXPECT_EQ(Setting("Carrowby.ini"), "new");
    Write("Carrowby.ini", "newer");
    Folder.MakeFolder("later");
    CompleteSettingsSwap();
    EXPECT_EQ(Setting("Viewer.ini") + Setting("Carrowby.ini") + Setting("SettingsSwap.json"), "newnewer(missing)");
}

TEST_F(Kestrane, ARunningProgramKeepsItsSettings)
{
    ASSERT_TRUE(QFile::copy("/bin/sleep", Folder.Path("Carrowby")));
    QProcess running;
    running.start(Folder.Path("Carrowby"), { "60" });
    ASSERT_TRUE(running.waitForStarted());
    Save("A");
    Click("CurrentConfigReset");
    EXPECT_EQ(Messages.Texts, QStringList(2, "Close Carrowby First"));
    EXPECT_EQ(Profiles(), QStringList());
    running.kill();
    running.waitForFinished();

    running.setStandardInputFile(Folder.Write("stick/Portable.txt", "")); // it has settings of its own
    running.start();
    ASSERT_TRUE(running.waitForStarted());
    Save("A");
    EXPECT_EQ(Profiles(), QStringList("A"));
    running.kill();
    running.waitForFinished();
}

using KestraneProgram = TProgramTest;

TEST_F(KestraneProgram, CompletesALoadThatWasKilled)
{
    Home.Write(Setting("Viewer.ini"), "old");
    Home.Write(Setting("ViewerMRU.cfg"), "old");
    Home.Write(Setting("SettingsSwap.json"), R"({ "Viewer.ini": "bmV3", "ViewerMRU.cfg": null, "../out": "" })");
    QProcess process;
    StartFirst(process, "Kestrane");
    Run("Kestrane");
    End(process);
    EXPECT_EQ(Home.Read(Setting("Viewer.ini")), "new");
    EXPECT_EQ(Home.Names(Setting({})), QStringList({ "Kestrane.ini", "Viewer.ini" }));
    EXPECT_FALSE(QFile::exists(Home.Path("XDG_CONFIG_HOME/out")));
}

TEST_F(KestraneProgram, ClearsAwayItsOwnOldTemporaryFilesOnly)
{
    const QString ours = TTemporaryFile::Prefix, staged = "Profiles/Viewer/" + ours + "abcdef";
    const QStringList old = { ours + "0123456789abc", ".new-mine", staged, staged + ".old", "Profiles/Viewer/Mine" };
    const utimbuf longAgo { 1000, 1000 };
    Home.Write(Setting(qPrintable(ours + "0123456789abd")), "x");
    for (const QString& name : old) {
        const bool isFile = name == old[0];
        Home.Write(Setting(qPrintable(isFile ? name : name + "/a")), "x");
        ASSERT_EQ(utime(qPrintable(Home.Path(Setting(qPrintable(name)))), &longAgo), 0);
    }
    QProcess process;
    StartFirst(process, "Kestrane");
    Run("Kestrane");
    End(process);
    EXPECT_EQ(
        Home.Names(Setting({})), QStringList({ ".new-mine", ours + "0123456789abd", "Kestrane.ini", "Profiles" }));
    EXPECT_EQ(Home.Names(Setting("Profiles/Viewer")), QStringList({ ours + "abcdef.old", "Mine" }));
}

} // namespace
