#include "controls/files/transfer/FileOperations.h"
#include "controls/widgets/PropertyGrid.h"
#include "suite/metadata/Fields.h"
#include "suite/metadata/ImageRecord.h"
#include "suite/metadata/MetadataEdit.h"
#include "tests/support/Dialogs.h"
#include "tests/viewer/Fixture.h"

#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QTreeView>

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
            done = WaitFor([&] { return form.windowTitle().endsWith(" - Done"); }, 10000);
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
            QTest::keyClick(&number, Qt::Key_Return);
        });
    }
};

TEST_F(Batch, RenamingNeverReplacesAFile)
{
    for (const char* name : { "1.jpg", "2.jpg", "3.jpg" })
        Pictures.Write(name, name);
    EXPECT_TRUE(Rename("<city>", "", 1).startsWith("3 of 3"));
    EXPECT_TRUE(Rename("<City>", "", 1).startsWith("3 of 3")); // ".jpg" would vanish from sight
    EXPECT_TRUE(Rename("#", "2", 1).startsWith("2 of 3"));
    EXPECT_EQ(Pictures.Names(), QStringList({ "1.jpg", "2.jpg", "4.jpg" }));
    EXPECT_EQ(Rename("#: <File Name>", "1", 1), "");
    EXPECT_EQ(Pictures.Names(), QStringList({ "1: 1.jpg", "2: 2.jpg", "3: 4.jpg" }));
    EXPECT_EQ(Rename("#_Pics_<City>", "1", 3), "");
    EXPECT_EQ(Pictures.Read("001_Pics_.jpg") + Pictures.Read("002_Pics_.jpg") + Pictures.Read("003_Pics_.jpg"),
        "1.jpg2.jpg3.jpg");
}

TEST_F(Batch, TheFilesAreListedAsTheyAreCalledNow)
{
    for (const char* name : { "1.jpg", "2.jpg" })
        Pictures.Write(name, name);
    Start();
    List().SelectAll();
    QString renamed;
    WhenShown("RenameSelectedForm", [&](QDialog& form) {
        EXPECT_EQ(RenameFile(Pictures.Path("2.jpg"), "two.jpg", {}), "");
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
    ASSERT_EQ(WriteMetadata(path, { { "Artist", "Ann" }, { "City", "Rome" }, { "XP Rating", "3" } }), "");
    for (const auto& [answer, expected] :
        { std::pair("Only Filled-in Fields", "Ann,Rome,3,a; b"), { "Clear Them", ",,3,a; b" } }) {
        const QString said = RunOnAll("SetImageInfo1", "SetImageInfoForm", "GoandSaveEXIFIPTCInfo", answer,
            [](QDialog& form) { Control<TPropertyGrid>(form, "StringGrid2").EditValue(2, "a;b"); });
        EXPECT_TRUE(said.contains("Artist") && said.contains("1 of 3 files")) << said.toStdString();
        QStringList cells;
        for (const char* label : { "Artist", "City", "XP Rating", "Keywords" })
            cells += FieldOf(label).Cell(TImageRecord(path).Params());
        EXPECT_EQ(cells.join(',').toStdString(), expected);
    }
}
