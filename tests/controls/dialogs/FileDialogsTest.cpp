#include "controls/dialogs/files/ImageFileDialogs.h"

#include "controls/commands/Messages.h"
#include "controls/dialogs/files/SidePicture.h"
#include "controls/dialogs/formats/FormatOptions.h"
#include "controls/dialogs/formats/ParamsDialog.h"
#include "controls/dialogs/print/PrintDialogs.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/multiframe/MultiFrameIO.h"
#include "imaging/io/registry/FileFormats.h"
#include "platform/Streams.h"
#include "tests/controls/files/Fixture.h"
#include "tests/support/Dialogs.h"
#include "tests/support/MemoryLimit.h"
#include "tests/support/Messages.h"
#include "tests/support/Pictures.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QListView>
#include <QMessageBox>
#include <QSpinBox>
#include <QTest>
#include <QTreeView>

namespace {

struct FileDialogs : testing::Test
{
    FileDialogs()
    {
        Save.InitialDir = Folder.path();
        Save.Filter = "Tiff (*.tif)|*.tif;*.tiff|JPEG (*.jpg)|*.jpeg;*.jpg|PNG (*.png)|*.png";
    }

    static void Type(QDialog& dialog, const QString& name) { Control<QLineEdit>(dialog, "fileNameEdit").setText(name); }
    static QString SettledSize(QDialog& dialog)
    {
        const QLabel& label = Control<QLabel>(dialog, "SizeLabel");
        EXPECT_TRUE(WaitFor([&] { return !label.text().endsWith("..."); }));
        return label.text();
    }

    QTemporaryDir Folder;
    TIEBitmap Picture = NoisyPicture(120, 80);
    TZidarUdIO IO { Picture };
    TSaveZidarUdDialog Save;
};

} // namespace

TEST_F(FileDialogs, OpenMatchesEitherCaseAndShowsTheMarkedFile)
{
    ASSERT_TRUE(IO.SaveToFile(Folder.filePath("a.jpg")) && IO.SaveToFile(Folder.filePath("B.PNG")));
    ASSERT_TRUE(IO.SaveToFile(Folder.filePath("c.bmp")) && QDir(Folder.path()).mkdir("album"));
    TOpenZidarUdDialog open;
    open.InitialDir = Folder.path();
    open.Filter = "Bitmaps|*.bmp|Some (*.JPG..)|*.JPG;*.png";
    open.FilterIndex = 2;
    open.MultiSelect = true;
    WhenShown("OpenZidarUdDialog", [](QDialog& dialog) {
        auto& list = Control<QListView>(dialog, "listView");
        ASSERT_TRUE(WaitFor([&] { return list.model()->rowCount(list.rootIndex()) == 3; }));
        const auto& pane = static_cast<TSidePicture&>(Control<QWidget>(dialog, "SidePicture"));
        const auto click = [&list](int row, Qt::KeyboardModifiers keys = {}) {
            const QModelIndex item = list.model()->index(row, 0, list.rootIndex());
            QTest::mouseClick(list.viewport(), Qt::LeftButton, keys, list.visualRect(item).center());
        };
        for (const int row : { 1, 0, 1 }) { // the folder comes first
            click(row);
            EXPECT_TRUE(WaitFor([&] { return pane.Picture().isNull() == (row == 0); })) << row;
        }
        EXPECT_EQ(pane.Lines().first(), "120 x 80 pixels");
        click(2, Qt::ControlModifier);
        dialog.accept();
    });
    ASSERT_TRUE(open.Execute(nullptr));
    open.Files.sort();
    EXPECT_EQ(open.Files, QStringList({ Folder.filePath("B.PNG"), Folder.filePath("a.jpg") }));
    EXPECT_EQ(open.FilterIndex, 2);
}

TEST_F(FileDialogs, TheSizeShownIsThatOfTheFile)
{
    QString shown;
    WhenShown("SaveZidarUdDialog", [&](QDialog& dialog) {
        Type(dialog, "trip 1.5");
        QTest::qWait(1);
        Pick(dialog, "fileTypeCombo", "JPEG");
        const QString before = SettledSize(dialog);
        Control<QSpinBox>(dialog, "Quality").setValue(30);
        Pick(dialog, "Depth", "256 grays");
        shown = SettledSize(dialog);
        EXPECT_NE(shown, before);
        dialog.accept();
    });
    ASSERT_TRUE(Save.Execute(nullptr, IO));
    EXPECT_EQ(Save.FileName, Folder.filePath("trip 1.5.jpg"));
    EXPECT_EQ(Save.FilterIndex, 2);
    ASSERT_TRUE(IO.SaveToFile(Save.FileName));
    EXPECT_EQ(shown, "File size: " + QLocale().formattedDataSize(QFileInfo(Save.FileName).size(), 1));
    EXPECT_EQ(TIOParams(Save.FileName).SamplesPerPixel, 1);
    EXPECT_TRUE(SamePicture(Picture, NoisyPicture(120, 80)));

    ASSERT_TRUE(IO.SaveToFile(Folder.filePath("other.png"))); // the depth was chosen for JPEG alone
    EXPECT_EQ(TIOParams(Folder.filePath("other.png")).SamplesPerPixel, 3);
}

TEST_F(FileDialogs, SaveShowsTheRowOfTheOpenPhoto)
{
    const auto nameOf = [](int i) { return QStringLiteral("%1.png").arg(i, 3, 10, QChar('0')); };
    ASSERT_TRUE(IO.SaveToFile(Folder.filePath(nameOf(0))));
    for (int i = 1; i < 200; ++i)
        ASSERT_TRUE(QFile::copy(Folder.filePath(nameOf(0)), Folder.filePath(nameOf(i))));
    Save.FilterIndex = 3;
    Save.FileInSight = Folder.filePath(nameOf(150));
    WhenShown("SaveZidarUdDialog", [&](QDialog& dialog) {
        const auto& list = Control<QTreeView>(dialog, "treeView");
        const QRect place(QPoint(), list.viewport()->size());
        EXPECT_TRUE(WaitFor([&] {
            const QModelIndex row = list.currentIndex();
            return row.data().toString() == nameOf(150) && place.contains(list.visualRect(row).center());
        }));
        EXPECT_EQ(Control<QLineEdit>(dialog, "fileNameEdit").text(), "");
    });
    EXPECT_FALSE(Save.Execute(nullptr, IO));
}

TEST_F(FileDialogs, AFileWhoseNameTellsNoFormatIsListedWithItsOwnAndCanBeReplaced)
{
    const QString name = QStringLiteral("Foto für (Oma) 1.5");
    ASSERT_TRUE(IO.SaveToFile(Folder.filePath("a.png")));
    ASSERT_TRUE(QFile::rename(Folder.filePath("a.png"), Folder.filePath(name)));
    Save.FileInSight = Folder.filePath(name);
    Save.FilterIndex = 3;
    WhenShown("SaveZidarUdDialog", [&](QDialog& dialog) {
        const auto& list = Control<QTreeView>(dialog, "treeView");
        EXPECT_TRUE(WaitFor([&] { return list.currentIndex().data().toString() == name; }));
        Type(dialog, name);
        WhenShown(
            "", [](QDialog& question) { dynamic_cast<QMessageBox&>(question).button(QMessageBox::Yes)->click(); });
        dialog.accept();
    });
    ASSERT_TRUE(Save.Execute(nullptr, IO));
    EXPECT_EQ(Save.FileName, Folder.filePath(name));
    IO.Params().FileType = ioJPEG;
    ASSERT_TRUE(IO.SaveToFile(Folder.filePath(name)));
    EXPECT_EQ(IEFileTypeOfFile(Folder.filePath(name), ieftContent), ioPNG);

    Save.FilterIndex = 2;
    Save.FileName.clear();
    WhenShown("SaveZidarUdDialog", [&](QDialog& dialog) {
        Type(dialog, name);
        dialog.accept();
    });
    ASSERT_TRUE(Save.Execute(nullptr, IO));
    EXPECT_EQ(Save.FileName, Folder.filePath(name + ".jpg"));
}

TEST_F(FileDialogs, CancelChangesNothing)
{
    WhenShown("SaveZidarUdDialog", [](QDialog& dialog) {
        Type(dialog, "a.JPG"); // the name counts, not the filter
        Control<QSpinBox>(dialog, "Quality").setValue(30);
    });
    EXPECT_FALSE(Save.Execute(nullptr, IO));
    WhenShown("ParamsDialog", [](QDialog& dialog) { Control<QSpinBox>(dialog, "Quality").setValue(30); });
    EXPECT_FALSE(DoPreviews(nullptr, IO, { ioJPEG }));
    EXPECT_EQ(IO.Params().JPEG_Quality, 80);
}

TEST_F(FileDialogs, SaveStaysOpenForAFormatThatIsOnlyRead)
{
    WhenShown("SaveZidarUdDialog", [](QDialog& dialog) {
        Type(dialog, "a.cr2");
        WhenShown({}, [](QDialog&) {});
        dialog.accept();
        EXPECT_TRUE(dialog.isVisible());
        Type(dialog, "~/no such picture.v2"); // nor is a version a format
        dialog.accept();
    });
    ASSERT_TRUE(Save.Execute(nullptr, IO));
    EXPECT_EQ(Save.FileName, QDir::home().filePath("no such picture.v2.tif"));
}

TEST_F(FileDialogs, SpacesAtTheEndOfANameHideNoExtension)
{
    for (const auto& [typed, saved] : { std::pair("a.jpg ", "a.jpg"), { "a  ", "a.tif" }, { "a .jpg", "a .jpg" } }) {
        WhenShown("SaveZidarUdDialog", [name = typed](QDialog& dialog) {
            Type(dialog, name);
            dialog.accept();
        });
        ASSERT_TRUE(Save.Execute(nullptr, IO));
        EXPECT_EQ(Save.FileName, Folder.filePath(saved));
        Save.FileName.clear();
    }
    WhenShown("SaveZidarUdDialog", [](QDialog& dialog) {
        Type(dialog, "a.jpg ");
        QTest::qWait(1);
        Pick(dialog, "fileTypeCombo", "PNG");
        dialog.accept();
    });
    ASSERT_TRUE(Save.Execute(nullptr, IO));
    EXPECT_EQ(Save.FileName, Folder.filePath("a.png"));
}

TEST_F(FileDialogs, SaveReplacesOnlyTheFileThatItAskedAbout)
{
    const QString taken = Folder.filePath("taken.png"), other = Folder.filePath("other.png");
    for (const bool agrees : { false, true }) {
        ASSERT_TRUE(IO.SaveToFile(taken) && IO.SaveToFile(other));
        WhenShown("SaveZidarUdDialog", [&](QDialog& dialog) {
            Type(dialog, taken);
            WhenShown({}, [&](QDialog& question) {
                EXPECT_TRUE(QFile::remove(taken) && QFile::rename(other, taken));
                WhenShown({}, [&](QDialog& again) {
                    auto& box = dynamic_cast<QMessageBox&>(again);
                    EXPECT_TRUE(box.text().contains("changed meanwhile"));
                    if (agrees)
                        box.buttons().last()->click();
                });
                dynamic_cast<QMessageBox&>(question).button(QMessageBox::Yes)->click();
            });
            dialog.accept();
            EXPECT_EQ(dialog.isVisible(), !agrees);
        });
        EXPECT_EQ(Save.Execute(nullptr, IO), agrees);
    }
}

TEST_F(FileDialogs, AgreeingToReplaceAFileIsNoWordAboutTheNextOne)
{
    const TTestFolder files;
    const QString taken = files.Write("taken"), other = files.Write("other");
    int asked = 0;
    WhenShown({}, [&](QDialog& question) {
        ++asked;
        EXPECT_TRUE(QFile::remove(taken) && QFile::rename(other, taken));
        for (QAbstractButton* button : dynamic_cast<QMessageBox&>(question).buttons())
            if (button->text() == "&Replace")
                button->click();
        WhenShown({}, [&](QDialog&) { ++asked; });
    });
    EXPECT_FALSE(MayReplaceFiles(nullptr, "Save", { taken, files.Path("free") }));
    EXPECT_EQ(asked, 2);
}

TEST_F(FileDialogs, SaveOpensWithoutMemoryForItsPreview)
{
    ASSERT_TRUE(Picture.Allocate(10000, 10000, ie24RGB));
    WhenShown("SaveZidarUdDialog", [&](QDialog& dialog) {
        Type(dialog, Folder.filePath("large.png"));
        dialog.accept();
    });
    const auto limit = LimitMemory(200 << 20);
    EXPECT_TRUE(Save.Execute(nullptr, IO));
}

TEST_F(FileDialogs, WithoutItsLockThePreviewWaitsForTheButton)
{
    WhenShown("ParamsDialog", [](QDialog& dialog) {
        const QString before = SettledSize(dialog);
        Control<QSpinBox>(dialog, "Quality").setValue(30);
        EXPECT_EQ(SettledSize(dialog), "");
        Control<QAbstractButton>(dialog, "PreviewButton").click();
        EXPECT_TRUE(SettledSize(dialog).startsWith("File size") && SettledSize(dialog) != before);
    });
    DoPreviews(nullptr, IO, { .FileType = ioJPEG, .LockPreview = false });
}

TEST_F(FileDialogs, SheetsReplaceNoFileUnasked)
{
    TZidarUdMIO pages;
    for (int i = 0; i < 21; ++i)
        pages.IEMBitmap()->Add(Picture);
    ASSERT_TRUE(IO.SaveToFile(Folder.filePath("taken_2.jpg")));
    WhenShown("SaveSheetsForm", [&](QDialog& form) {
        for (const char* name : { "taken", "free" }) {
            WhenShown("SheetNameDialog", [&](QDialog& dialog) {
                Type(dialog, Folder.filePath(name));
                dialog.accept();
            });
            if (name[0] == 't')
                WhenShown({}, [](QDialog&) {});
            form.accept();
        }
    });
    EXPECT_TRUE(DoSavePreviewDialog(nullptr, pages));
    EXPECT_EQ(QDir(Folder.path()).entryList(QDir::Files), QStringList({ "free.jpg", "free_2.jpg", "taken_2.jpg" }));
}

TEST_F(FileDialogs, OptionsGoToAllFramesOrToOne)
{
    TZidarUdMIO pages;
    EXPECT_FALSE(DoPreviews(nullptr, pages, IEM_ALL_IMAGES));
    for (int i = 0; i < 3; ++i)
        pages.IEMBitmap()->Add(Picture);
    WhenShown("SaveZidarUdDialog", [](QDialog& dialog) {
        Type(dialog, "a.png");
        EXPECT_EQ(SettledSize(dialog), "Several images can't be saved together in this format.");
        Type(dialog, "a.jpg");
        Pick(dialog, "fileTypeCombo", "JPEG");
        TMessageCatcher messages;
        dialog.accept();
        EXPECT_TRUE(messages.Texts.join("").contains("press Copy Page"));
        EXPECT_TRUE(dialog.isVisible());
        Pick(dialog, "fileTypeCombo", "Tiff");
        Type(dialog, "a");
        Pick(dialog, "Compression", "LZW");
        dialog.accept();
    });
    ASSERT_TRUE(Save.Execute(nullptr, pages));
    WhenShown("ParamsDialog", [](QDialog& dialog) {
        Pick(dialog, "Compression", "ZIP");
        dialog.accept();
    });
    ASSERT_TRUE(DoPreviews(nullptr, pages, 1, { ioTIFF }));
    ASSERT_TRUE(pages.SaveToFile(Save.FileName));
    TZidarUdMIO saved;
    ASSERT_TRUE(saved.LoadFromFile(Folder.filePath("a.tif")));
    EXPECT_NE(saved.Params(1)->TIFF_Compression, ioTIFF_LZW);
    EXPECT_EQ(saved.Params(2)->TIFF_Compression, ioTIFF_LZW);
}

// What a PDF file does with a picture depends on its pixels, until somebody chooses.
TEST_F(FileDialogs, WhatNobodyHasChosenIsShownAndStaysOpen)
{
    Save.Filter = "PDF (*.pdf)|*.pdf";
    WhenShown("SaveZidarUdDialog", [](QDialog& dialog) {
        Type(dialog, "a.pdf");
        const auto& compression = Control<QComboBox>(dialog, "Compression");
        EXPECT_EQ(compression.currentText(), "JPEG");
        Pick(dialog, "Depth", "Black and white");
        EXPECT_TRUE(compression.currentText().startsWith("Fax"));
        Pick(dialog, "Depth", "As the image");
        EXPECT_EQ(compression.currentText(), "JPEG");
        dialog.accept();
    });
    ASSERT_TRUE(Save.Execute(nullptr, IO));
    EXPECT_EQ(IO.Params().PDF_Compression, TIOParams().PDF_Compression);
    WhenShown("SaveZidarUdDialog", [](QDialog& dialog) {
        Type(dialog, "a.pdf");
        Pick(dialog, "Compression", "LZW");
        dialog.accept();
    });
    ASSERT_TRUE(Save.Execute(nullptr, IO));
    EXPECT_EQ(IO.Params().PDF_Compression, ioPDF_LZW);

    IO.Params().PDF_Compression = ioPDF_G4FAX;
    IO.Params().JPEG_Quality = 10; // left from a photo that was mailed
    WhenShown("SaveZidarUdDialog", [](QDialog& dialog) {
        Type(dialog, "a.pdf");
        auto& quality = Control<QSpinBox>(dialog, "Quality");
        EXPECT_EQ(quality.value(), 80);
        quality.setValue(50);
        dialog.accept();
    });
    ASSERT_TRUE(Save.Execute(nullptr, IO));
    EXPECT_EQ(IO.Params().PDF_Compression, ioPDF_JPEG);
    EXPECT_EQ(IO.Params().JPEG_Quality, 50);
}

// A drawing is stored sharp in a PDF file, whatever was tried for JPEG before; a photo with the quality that is shown.
TEST_F(FileDialogs, OnlyWhatAppliesIsTaken)
{
    Save.Filter = "JPEG (*.jpg)|*.jpg|PDF (*.pdf)|*.pdf";
    const auto save = [&] {
        WhenShown("SaveZidarUdDialog", [](QDialog& dialog) {
            Type(dialog, "a.jpg");
            Control<QSpinBox>(dialog, "Quality").setValue(95);
            Type(dialog, "a.pdf");
            dialog.accept();
        });
        EXPECT_TRUE(Save.Execute(nullptr, IO));
    };
    const TIEBitmap photo = Picture;
    Picture = TIEBitmap(100, 100);
    save();
    EXPECT_EQ(IO.Params().PDF_Compression, TIOParams().PDF_Compression);
    EXPECT_EQ(IO.Params().JPEG_Quality, 80);
    Picture = photo;
    save();
    EXPECT_EQ(IO.Params().JPEG_Quality, 95);
}

TEST_F(FileDialogs, PagesThatCannotBeWrittenCanBeCopied)
{
    TZidarUdMIO pages;
    for (int i = 0; i < 2; ++i)
        pages.IEMBitmap()->Add(Picture);
    Save.FileToKeep = Folder.filePath("animated.webp");
    Save.CanKeepAs = [](const QString& path) { return path.endsWith(".webp"); };
    WhenShown("SaveZidarUdDialog", [](QDialog& dialog) {
        Type(dialog, "copy.webp");
        dialog.accept();
    });
    EXPECT_TRUE(Save.Execute(nullptr, pages));
    EXPECT_TRUE(Save.KeepsFile);
}

TEST_F(FileDialogs, EveryChoiceOfEveryFormatCanBeSaved)
{
    Picture = NoisyPicture(64, 64);
    std::atomic<bool> stop = false;
    for (const auto& format : IEFileFormats().All())
        for (const TFormatOption& option :
            format->WriteFunction ? FormatOptionsOf(format->FileType) : std::vector<TFormatOption>())
            for (const auto& [value, text] : option.Choices) {
                const TSaveSample sample = TSaveSample::Of(IO);
                option.Value.Set(*sample.Params, value);
                SCOPED_TRACE(qPrintable(format->FullName + ": " + text));
                EXPECT_EQ(option.Value.Get(*sample.Params), value);
                const TTrialSave trial = SaveOnTrial(sample, format->FileType, stop);
                EXPECT_GT(trial.Bytes, 0) << qPrintable(trial.Error);
                if (trial.Result && option.Name == "Depth" && value != ieNull) {
                    EXPECT_EQ(trial.Result->IsGrayScale(), value == ie1g || value == ie8g || value == ie16g);
                }
                if (value == ie1g && option.Name == "Depth") { // with the same dots
                    IO.Params().Assign(*sample.Params);
                    TIEMemoryStream saved;
                    ASSERT_TRUE(IO.SaveToStream(saved, format->FileType));
                    EXPECT_EQ(trial.Bytes, saved.size());
                }
            }
}
