#include "controls/commands/MovedFiles.h"
#include "controls/files/transfer/FileOperations.h"
#include "controls/widgets/PropertyGrid.h"
#include "suite/metadata/Fields.h"
#include "suite/metadata/ImageRecord.h"
#include "suite/metadata/MetadataEdit.h"
#include "tests/support/Dialogs.h"
#include "tests/support/Follow.h"
#include "tests/viewer/Fixture.h"
#include "viewer/batch/Renaming.h"

#include <QLabel>
#include <QLineEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QSpinBox>
#include <QTreeView>

#include <fstream>

class Batch : public TViewerTest
{
protected:
    // Answers what the messages said.
    QString RunOnAll(const char* command, const char* window, const char* go, const QString& answer,
        const std::function<void(QDialog&)>& fill)
    {
        if (!Form)
            Start();
        EXPECT_TRUE(WaitFor([&] {
            List().SelectAll();
            QStringList names = List().SelectedPaths().replaceInStrings(Pictures.Path() + '/', "");
            return names == Pictures.Names();
        }));
        Form->Commands().Update();
        TMessageCatcher messages;
        messages.Answer = answer;
        bool done = false;
        WhenShown(window, [&](QDialog& form) {
            fill(form);
            Control<QPushButton>(form, go).click();
            done = WaitFor([&] { return form.windowTitle().endsWith(" - Done"); });
        });
        Trigger(command);
        EXPECT_TRUE(done);
        return messages.Texts.join('\n');
    }

    QString Rename(const QString& mask, const QString& start, int digits)
    {
        return RunOnAll("RenameSelected1", "RenameSelectedForm", "GoAndRename", {}, [&](QDialog& form) {
            auto& number = Control<QLineEdit>(form, "StartNumberEdit");
            Control<QLineEdit>(form, "MaskEdit1").setText(mask);
            Control<QSpinBox>(form, "SpinEdit1").setValue(digits);
            number.setText("99999999999");
            QTest::keyClick(&number, Qt::Key_Return);
            EXPECT_FALSE(Control<QPushButton>(form, "GoAndRename").isEnabled());
            number.setText(start);
            EXPECT_TRUE(Control<QProgressBar>(form, "Progress1").text().startsWith("Press Enter"));
            QTest::keyClick(&number, Qt::Key_Return);
            EXPECT_EQ(Control<QProgressBar>(form, "Progress1").text(), "0%");
        });
    }
};

TEST_F(Batch, RenamingNeverReplacesAFile)
{
    for (const char* name : { "1.jpg", "2.jpg", "3.jpg" })
        Pictures.Write(name, name);
    EXPECT_TRUE(Rename("<city>", "", 1).startsWith("3 of 3"));
    EXPECT_TRUE(Rename("<City>", "", 1).startsWith("3 of 3")); // ".jpg" would vanish from sight
    EXPECT_TRUE(Rename("In <City> - <Credit>", "", 1).startsWith("3 of 3"));
    EXPECT_TRUE(Rename("same", "", 1).startsWith("2 of 3"));
    EXPECT_EQ(Pictures.Names(), QStringList({ "2.jpg", "3.jpg", "same.jpg" }));
    EXPECT_EQ(Rename("#: <File Name>", "1", 1), "");
    EXPECT_EQ(Pictures.Names(), QStringList({ "1: 2.jpg", "2: 3.jpg", "3: same.jpg" }));
    EXPECT_EQ(Rename("#_Pics_<City>", "1", 3), "");
    EXPECT_EQ(Pictures.Read("001_Pics_.jpg") + Pictures.Read("002_Pics_.jpg") + Pictures.Read("003_Pics_.jpg"),
        "2.jpg3.jpg1.jpg");
}

TEST_F(Batch, EqualNamesAreToldBeforeFilesGetThem)
{
    for (const char* name : { "1.jpg", "2.jpg" })
        Pictures.Write(name, name);
    Start();
    List().SelectAll();
    WhenShown("RenameSelectedForm", [&](QDialog& form) {
        auto& example = Control<QLabel>(form, "ExampleFileName");
        for (const auto& [mask, says] : { std::pair("same", "same name"), { "same #", "same 1.jpg" } }) {
            Control<QLineEdit>(form, "MaskEdit1").setText(mask);
            EXPECT_TRUE(WaitFor([&] { return example.text().contains(says); })) << says;
        }
    });
    Trigger("RenameSelected1");
}

TEST_F(Batch, NamesInAnOldEncodingAreWrittenAnewFirst)
{
    for (const QByteArray name : { "K\xE4se.jpg", "K\xF6se.jpg" }) // the same as texts
        std::ofstream((QFile::encodeName(Pictures.Path()) + '/' + name).constData()) << name.constData();
    Start();
    EXPECT_TRUE(WaitFor([&] { return List().Count() == 2; }));
    List().SelectAll();
    TMessageCatcher messages;
    messages.Answer = "Write Anew";
    QStringList shown;
    WhenShown("RenameSelectedForm", [&](QDialog& form) {
        for (int row : { 0, 1 })
            shown += Control<QTreeView>(form, "VST1").model()->index(row, 0).data().toString().section('/', -1);
    });
    Trigger("RenameSelected1");
    shown.sort();
    EXPECT_EQ(shown.join(' '), QString::fromUtf8("K\u00E4se.jpg K\u00F6se.jpg"));
    EXPECT_EQ(Pictures.Names().size(), 2);
    EXPECT_EQ(Pictures.Read(QString::fromUtf8("K\u00E4se.jpg")), "K\xE4se.jpg");
}

// Each row: the files, the new name of each, what is left of them as NAME=FIRST NAME, and what keeps the first that
// stays: the real obstacle, not the one before it in the queue.
TEST_F(Batch, NamesThatAreStillTakenAreFreedFirst)
{
    const struct
    {
        const char *From, *To, *Then;
        int Renamed;
        const char* Obstacle;
    } cases[] = {
        { "1 2 3", "2 3 4", "2=1 3=2 4=3", 3, "" },
        { "3 2 1", "1 2 3", "1=3 2=2 3=1", 3, "" },
        { "a b c d e", "b c a e d", "a=c b=a c=b d=e e=d", 5, "" },
        { "a b c", "x x b", "b=b c=c x=a", 1, "x" }, // one that stays has its name still
        { "a b c", "b <x> a", "a=a b=b c=c", 0, "b" },
        { "a b c x", "b c x x", "a=a b=b c=c x=x", 1, "x" },
        { "a b c", "A C D", "A=a C=b D=c", 3, "" },
        { "a b", "B A", "A=b B=a", 2, "" },
        { "a A b", "b a A", "A=b a=A b=a", 3, "" },
    };
    for (const auto& [from, to, then, renamed, obstacle] : cases) {
        SCOPED_TRACE(to);
        const TTestFolder folder;
        QStringList given;
        std::vector<QString> paths, newPaths;
        for (const QString& name : QString(from).split(' '))
            paths.push_back(given.emplace_back(folder.Write(name, name.toUtf8())));
        for (const QString& name : QString(to).split(' '))
            newPaths.push_back(folder.Path(name));
        const auto held = Follow(given);
        const TFollowedFiles& files = *held;
        std::vector<std::optional<QString>> outcomes(paths.size());
        const qint64 before = MovedFiles().Count();
        TBackgroundWork work;
        work.Start([&](TWorker& worker) { TRenaming(files, paths, newPaths).Run(worker, outcomes); });
        ASSERT_TRUE(work.Finish(10000));
        QSet<QString> taken; // as on a card, where "a" is "A"
        for (const QString& path : given)
            taken += path.toLower();
        const bool mayBeOnCard = taken.size() == given.size();
        for (const TFileMove& move : MovedFiles().Since(before)) {
            EXPECT_FALSE(mayBeOnCard && taken.contains(move.To.toLower())) << qPrintable(move.To);
            taken -= move.From.toLower();
            taken += move.To.toLower();
        }
        QStringList left;
        for (const QString& name : folder.Names())
            left += name + '=' + folder.Read(name);
        EXPECT_EQ(left.join(' ').toStdString(), then);
        EXPECT_EQ(std::ranges::count(outcomes, QString()), renamed);
        const auto stays = std::ranges::find_if(outcomes, [](const auto& outcome) { return !outcome->isEmpty(); });
        EXPECT_EQ(stays == outcomes.end() ? QString() : stays->value().section('"', 1, 1), obstacle);
    }
}

TEST_F(Batch, NamesOfOneFileGoRoundToo)
{
    const QString a = Pictures.Write("a"), b = Pictures.Path("b");
    ASSERT_EQ(link(qPrintable(a), qPrintable(b)), 0);
    const std::vector<QString> paths { a, b }, newPaths { b, a };
    const auto held = Follow({ a, b });
    const TFollowedFiles& files = *held;
    std::vector<std::optional<QString>> outcomes(2);
    TBackgroundWork work;
    work.Start([&](TWorker& worker) { TRenaming(files, paths, newPaths).Run(worker, outcomes); });
    ASSERT_TRUE(work.Finish(10000));
    EXPECT_EQ(Pictures.Names(), QStringList({ "a", "b" }));
    EXPECT_EQ(std::ranges::count(outcomes, QString()), 2);
}

TEST_F(Batch, WhatGoesToAnotherFolderMeanwhileIsRenamedThere)
{
    const QString a = Pictures.Write("a"), later = Pictures.MakeFolder("later");
    const auto held = Follow({ a });
    const std::vector<QString> paths { a }, newPaths { Pictures.Path("x") };
    std::vector<std::optional<QString>> outcomes(1);
    TRenaming renaming(*held, paths, newPaths);
    const TShownFolders shown({ Pictures.Path(), later });
    ASSERT_TRUE(QFile::rename(a, later + "/a"));
    TBackgroundWork work;
    work.Start([&](TWorker& worker) { renaming.Run(worker, outcomes); });
    ASSERT_TRUE(work.Finish(10000));
    EXPECT_EQ(Pictures.Names("later"), QStringList("x"));
}

TEST_F(Batch, WhereNamesGoRoundAllGoBackWhenOneIsTakenMeanwhile)
{
    QStringList given;
    for (const char* name : { "a", "b", "c", "d" })
        given += Pictures.Write(name, name);
    const auto held = Follow(given);
    const TFollowedFiles& files = *held;
    const std::vector<QString> paths(given.begin(), given.end()), newPaths { given[1], given[2], given[3], given[0] };
    std::vector<std::optional<QString>> outcomes(4);
    TRenaming renaming(files, paths, newPaths);
    const TShownFolders shown({ Pictures.Path() });
    QFile::rename(given[2], Pictures.Path("z")); // by another program
    Pictures.Write("c", "another");
    TBackgroundWork work;
    work.Start([&](TWorker& worker) { renaming.Run(worker, outcomes); });
    ASSERT_TRUE(work.Finish(10000));
    EXPECT_EQ(Pictures.Names(), QStringList({ "a", "b", "c", "d", "z" }));
    EXPECT_EQ(Pictures.Read("a") + Pictures.Read("b") + Pictures.Read("c") + Pictures.Read("d") + Pictures.Read("z"),
        "abanotherdc");
    EXPECT_EQ(std::ranges::count(outcomes, QStringLiteral("\"c\" exists already.")), 4);
}

TEST_F(Batch, TheFilesAreListedAsTheyAreCalledNow)
{
    for (const char* name : { "1.jpg", "2.jpg" })
        Pictures.Write(name, name);
    Start();
    List().SelectAll();
    QString renamed;
    WhenShown("RenameSelectedForm", [&](QDialog& form) {
        EXPECT_EQ(RenameFile({ Pictures.Path("2.jpg"), {} }, "two.jpg"), "");
        renamed = Control<QTreeView>(form, "VST1").model()->index(1, 0).data().toString();
    });
    Trigger("RenameSelected1");
    EXPECT_EQ(renamed, Pictures.Path("two.jpg"));
}

TEST_F(Batch, WritingGoesOnAfterABadFileAndClearsOnlyWhenToldTo)
{
    Pictures.Write("a.jpg", "no picture");
    const QString path = Pictures.WritePicture("b.JPG");
    Pictures.WritePicture("c.png");
    ASSERT_EQ(WriteMetadata(
                  path, { { "Artist", "Ann" }, { "City", "Rome" }, { "XP Rating", "3" }, { "XP Keywords", "old" } }),
        "");
    for (const auto& [answer, expected] :
        { std::pair("Only Filled-in Fields", "Ann,Rome,3,a; b,a;b"), { "Clear Them", ",,3,a; b," } }) {
        const QString said =
            RunOnAll("SetImageInfo1", "SetImageInfoForm", "GoandSaveEXIFIPTCInfo", answer, [](QDialog& form) {
                Control<TPropertyGrid>(form, "StringGrid2").EditValue(2, "a;b");
                EXPECT_TRUE(Control<QProgressBar>(form, "Progress1").text().endsWith("aren't JPEG files: 1"));
            });
        EXPECT_TRUE(said.contains("Replaced: Keywords (also XP Keywords)") && said.contains("1 of 3 files"))
            << said.toStdString();
        EXPECT_EQ(List().SelectedPaths(), QStringList(Pictures.Path("a.jpg"))); // which failed
        QStringList cells;
        for (const char* label : { "Artist", "City", "XP Rating", "Keywords", "XP Keywords" })
            cells += FieldOf(label).Cell(TImageRecord(path).Params());
        EXPECT_EQ(cells.join(',').toStdString(), expected);
    }
}

TEST_F(Batch, WithoutAJpegFileNoTextsAreTyped)
{
    const QString path = Pictures.WritePicture("a.png");
    Start();
    List().SelectPath(path);
    const TMessageCatcher messages;
    Trigger("SetImageInfo1");
    ASSERT_EQ(messages.Texts.size(), 1);
    EXPECT_TRUE(messages.Texts[0].contains("JPEG files only"));
}

TEST_F(Batch, TextsDontGoToAPhotoThatHasReplacedTheChosenOne)
{
    const QString path = Pictures.WritePicture("a.jpg");
    QByteArray other;
    const QString said =
        RunOnAll("SetImageInfo1", "SetImageInfoForm", "GoandSaveEXIFIPTCInfo", "Clear Them", [&](QDialog& form) {
            Control<TPropertyGrid>(form, "StringGrid2").EditValue(2, "Anna");
            ASSERT_EQ(rename(qPrintable(Pictures.WritePicture("b.jpg")), qPrintable(path)), 0);
            other = Pictures.Read("a.jpg");
        });
    EXPECT_TRUE(said.contains("another file has its name now.")) << said.toStdString();
    EXPECT_TRUE(Pictures.Read("a.jpg") == other);
}
