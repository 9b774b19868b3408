#include "editor/batch/BatchForm.h"
#include "editor/batch/BatchRun.h"
#include "editor/batch/Conversion.h"
#include "editor/document/Pages.h"
#include "imaging/io/multiframe/MultiFrameIO.h"
#include "platform/Stopped.h"
#include "tests/editor/MainFormFixture.h"

#include <QAbstractButton>
#include <QRadioButton>
#include <QSpinBox>
#include <QTest>

#include <sys/mount.h>

namespace {

class Batch : public TMainFormTest
{
protected:
    using TFill = std::function<void(QDialog&)>;

    void RunBatch(const QStringList& actions, const TFill& fill = {})
    {
        WhenShown("Batch", [&](QDialog& dialog) {
            for (const QString& action : actions) {
                Pick(dialog, "ActionComboBox1", action);
                Control<QAbstractButton>(dialog, "AddButton").click();
            }
            if (fill)
                fill(dialog);
            EXPECT_TRUE(Control<QAbstractButton>(dialog, "OkButton").isEnabled());
            Control<QAbstractButton>(dialog, "OkButton").click();
        });
        Run("Batch1");
        EXPECT_TRUE(QTest::qWaitFor(IsBarRead, 60000));
    }
    static void Choose(QDialog& dialog, const QString& text)
    {
        for (auto* button : dialog.findChildren<QRadioButton*>())
            if (button->text() == text)
                return button->click();
        ADD_FAILURE() << qPrintable(text);
    }
    void FromFolder(QDialog& dialog) const
    {
        Pick(dialog, "SourceComboBox1", "Folder");
        static_cast<TBatchForm&>(dialog).SetSourcePath(Folder.Path());
    }
    static void ConvertTo(QDialog& dialog, const QString& folder, const QString& type)
    {
        Choose(dialog, "Actions+Converting");
        Control<QLineEdit>(dialog, "edtOutputFolder").setText(folder);
        Pick(dialog, "cmbOutputTypeFilter", type);
    }
    static QString Convert(const TBatchJob& job, const QString& source, TConversionTarget& target)
    {
        TConversionSource file = { source };
        return TConversion(job, false).Convert(file, target);
    }
    QString WriteFrames(const QString& name) const
    {
        TZidarUdMIO hub;
        for (int level : { 0, 100, 200 })
            hub.IEMBitmap()->Add(PictureOfLevels(40, 20, [=](int x, int, int) { return x < 10 ? 255 : level; }));
        EXPECT_TRUE(hub.SaveToFile(Folder.Path(name)));
        return Folder.Path(name);
    }
    std::unique_ptr<TZidarUdIO> Load(const QString& name) const
    {
        auto io = std::make_unique<TZidarUdIO>();
        EXPECT_TRUE(io->LoadFromFile(Folder.Path(name))) << qPrintable(name);
        return io;
    }
};

TEST_F(Batch, TurnsEachOpenDocumentOnce)
{
    for (int width : { 30, 40, 50 })
        Frame.NewDocument(NoisyPicture(width, 20));
    RunBatch({ "Rotate CW", "Brightness" }, [](QDialog& dialog) { Choose(dialog, "Increase"); });
    ASSERT_EQ(Frame.MDIChildren().size(), 3);
    for (const TMDIChild* document : Frame.MDIChildren()) {
        EXPECT_EQ(document->View().CurrentBitmap().Width(), 20);
        EXPECT_TRUE(document->HasUnsavedWork());
        ASSERT_EQ(document->Proc().UndoCount(), 2);
        EXPECT_EQ(document->Proc().GetUndoInfo(0).Caption, "Brightness");
    }
}

TEST_F(Batch, ATurnIsAddedToWhatIsSeen)
{
    constexpr int Lies = 8; // and is stored as the result will be
    const TIEBitmap picture = NoisyPicture(48, 32);
    const auto lying = [](TIOParams& params) {
        params.EXIF_HasEXIFData = true;
        params.SetOrientation(Lies);
    };
    TZidarUdMIO pages;
    for (int page = 0; page < 2; ++page) {
        pages.IEMBitmap()->Add(picture);
        pages.Params(page)->SetOrientation(Lies);
    }
    ASSERT_TRUE(pages.SaveToFile(Folder.Path("pages.tif")));
    Write("photo.png", picture, lying);
    for (const bool isOpen : { false, true }) {
        if (isOpen)
            for (const char* name : { "pages.tif", "photo.png" })
                Frame.OpenImageFile(Folder.Path(name));
        Messages.Answer = "Replace";
        RunBatch(QStringList(isOpen ? 0 : 1, "Rotate CW"), [&](QDialog& dialog) {
            if (!isOpen)
                FromFolder(dialog);
            ConvertTo(dialog, Folder.Path("out"), "TIF");
        });
        for (const char* name : { "out/pages.tif", "out/photo.tif" }) {
            const auto saved = Load(name);
            saved->IEBitmap()->SetPixelFormat(ie24RGB);
            EXPECT_TRUE(SamePicture(*saved->IEBitmap(), picture)) << name;
            EXPECT_LE(saved->Params().EXIF_Orientation, 1);
        }
    }
}

TEST_F(Batch, StopInALongActionEndsTheRun)
{
    for (int count = 0; count < 3; ++count)
        Frame.NewDocument(NoisyPicture(30, 20));
    int begun = 0;
    const auto stopTheSecond = [&](TZidarUdProc&, TIOParams&) {
        if (++begun == 2)
            throw TStopped();
    };
    TBatchJob job;
    job.Source = bsOpenedFiles;
    job.Steps = { { "Sharpen", stopTheSecond } };
    EXPECT_EQ(::RunBatch(Frame, job).Remarks, QStringList("Stopped after 1 of 3 files."));
    EXPECT_EQ(begun, 2);
}

TEST_F(Batch, ResizesByTheSideThatDecides)
{
    const struct
    {
        int Width;
        const char *WidthUnit, *HeightUnit, *Click;
        QSize Expected;
    } cases[] = { { 50, "percent", "pixels", nullptr, { 400, 300 } },
        { 50, "percent", "percent", nullptr, { 400, 300 } }, { 200, "pixels", "percent", nullptr, { 200, 150 } },
        { 200, "pixels", "pixels", "CheckBoxHeight", { 80, 60 } },
        { 200, "pixels", "percent", "cbAspectRatio", { 200, 361 } } };
    QStringList actions = { "Resize Image" }; // which the dialog keeps
    for (const auto& c : cases) {
        Frame.NewDocument(NoisyPicture(801, 601));
        RunBatch(std::exchange(actions, {}), [&](QDialog& dialog) {
            Control<QSpinBox>(dialog, "edtWidth").setValue(c.Width);
            Control<QSpinBox>(dialog, "edtHeight").setValue(60);
            Pick(dialog, "ComboBox2", c.WidthUnit);
            Pick(dialog, "ComboBox3", c.HeightUnit);
            if (c.Click)
                Control<QAbstractButton>(dialog, c.Click).click();
        });
        EXPECT_EQ(QSize(Image().Width(), Image().Height()), c.Expected);
    }
}

TEST_F(Batch, ConvertsTheRestOfAFolderAndListsWhatWentWrong)
{
    for (const char* name : { "a.jpg", "a.png", "blocked.png", "cut.jpg", "z.png" })
        Write(name, NoisyPicture(200, 100));
    Folder.Write("cut.jpg", Folder.Read("cut.jpg").chopped(3000));
    Folder.Write("empty.png", "no picture");
    Folder.MakeFolder("out/blocked.bmp");
    TMDIChild& own = Frame.NewDocument(NoisyPicture(30, 20));
    Messages.Answer = "Replace";
    RunBatch({ "Sepia" }, [&](QDialog& dialog) {
        FromFolder(dialog);
        ConvertTo(dialog, Folder.Path("out"), "Bitmap");
    });
    EXPECT_EQ(Folder.Names("out").join(' '), "1_a.bmp a.bmp blocked.bmp cut.bmp z.bmp");
    for (const char* name : { "1_a.bmp", "blocked.png", "cut.jpg", "empty.png" })
        EXPECT_TRUE(Messages.Texts.last().contains(name)) << qPrintable(Messages.Texts.last());
    EXPECT_FALSE(own.HasUnsavedWork());
    EXPECT_EQ(Frame.MDIChildren().size(), 1);
}

TEST_F(Batch, TheNextRunReplacesTheResultsOfTheOneBefore)
{
    for (const char* name : { "a.jpg", "a.png" })
        Write(name, NoisyPicture(30, 20));
    Folder.MakeFolder("out");
    Messages.Answer = "Replace";
    RunBatch({ "Sepia" }, [&](QDialog& dialog) {
        FromFolder(dialog);
        ConvertTo(dialog, Folder.Path("out"), "Bitmap");
    });
    RunBatch({ "Rotate CW" });
    EXPECT_EQ(Folder.Names("out").join(' '), "1_a.bmp a.bmp");
    EXPECT_EQ(Load("out/1_a.bmp")->IEBitmap()->Width(), 20);
    RunBatch({}, [](QDialog& dialog) { Control<QAbstractButton>(dialog, "KeepOriginalFile").click(); });
    EXPECT_EQ(Folder.Names("out").join(' '), "1_a.bmp 3_a.bmp 4_a.bmp a.bmp");
}

// As small copies that are to be gray now.
TEST_F(Batch, AFolderIsTakenWithWhatAnEarlierRunHasMadeInIt)
{
    Write("a.png", NoisyPicture(30, 20));
    Messages.Answer = "Replace";
    RunBatch({ "Rotate CW" }, [&](QDialog& dialog) {
        FromFolder(dialog);
        ConvertTo(dialog, "Same as Source", "JPEG");
    });
    RunBatch({});
    EXPECT_EQ(Folder.Names().join(' '), "1_a.jpg a.jpg a.png");
    EXPECT_EQ(Load("a.jpg")->IEBitmap()->Width(), 30);
    EXPECT_EQ(Load("1_a.jpg")->IEBitmap()->Width(), 20);
}

TEST_F(Batch, OpenPicturesShowTheirNewFilesUnlessTheyWereEdited)
{
    WriteFrames("c.tif");
    for (const QString& path : { Write("a.tif", NoisyPicture(30, 20)), Write("b.tif", NoisyPicture(30, 20)),
             Folder.Path("c.tif"), Write("d.bmp", NoisyPicture(30, 20)), Folder.Path("a.tif") })
        Frame.OpenImageFile(path);
    Run("Sepia1"); // of the second window of a.tif
    const auto documents = Frame.MDIChildren();
    Messages.Answer = "Replace";
    RunBatch({ "Negative" }, [&](QDialog& dialog) {
        FromFolder(dialog);
        ConvertTo(dialog, "Same as Source", "TIF");
    });
    EXPECT_EQ(Folder.Names().join(' '), "a.tif b.tif c.tif d.bmp d.tif");
    for (TMDIChild* document : documents) {
        SCOPED_TRACE(qPrintable(document->Name()));
        const bool isEdited = document == documents.last();
        EXPECT_EQ(document->HasUnsavedWork(), isEdited);
        EXPECT_EQ(document->CanUndo(), isEdited);
        EXPECT_EQ(document->FindFile(), !isEdited);
    }
    EXPECT_EQ(documents[2]->PageStrip()->ImageCount(), 3);
    EXPECT_TRUE(SamePixel(documents[0]->Flattened(), *Load("a.tif")->IEBitmap(), 5, 5));

    Folder.MakeFolder("card");
    TBatchJob job;
    job.Pictures += Write("card/a.tif", NoisyPicture(8, 6)); // another one of this name
    job.Output = TBatchOutput { Folder.Path(), ".tif", false, 3, [](TIOParams&) {} };
    ::RunBatch(Frame, job);
    EXPECT_EQ(Load("a.tif")->IEBitmap()->Width(), 8);
    EXPECT_EQ(documents[0]->Flattened().Width(), 30) << "nothing else holds it now";
    EXPECT_TRUE(documents[0]->HasUnsavedWork());

    Folder.Write("b.tif", "II*");
    Frame.ShowNewFiles({ Folder.Path("b.tif") });
    EXPECT_EQ(documents[1]->Flattened().Width(), 30);
    EXPECT_TRUE(documents[1]->HasUnsavedWork());
}

TEST_F(Batch, NoSaveIsHiddenInTheFolderWhereADriveWasMounted)
{
    const QByteArray drive = QFile::encodeName(Folder.MakeFolder("drive"));
    if (mount("none", drive.constData(), "tmpfs", 0, nullptr) != 0)
        GTEST_SKIP() << "needs the right to mount";
    Frame.OpenImageFile(Write("drive/a.png", NoisyPicture(30, 20)));
    Run("Negative1");
    ASSERT_EQ(umount2(drive.constData(), MNT_DETACH), 0);
    Messages.Answer = "Cancel";
    Run("FileSaveAsItem");
    EXPECT_TRUE(Messages.Texts.value(0).contains("elsewhere")) << qPrintable(Messages.Texts.join('|'));
    RunBatch({ "Sepia" }, [](QDialog& dialog) { ConvertTo(dialog, "Same as Source", "PNG"); });
    EXPECT_EQ(Folder.Names("drive"), QStringList());
    EXPECT_TRUE(Document().HasUnsavedWork());
}

TEST_F(Batch, WhatIsConvertedToADriveThatGoesStaysOpen)
{
    const QByteArray drive = QFile::encodeName(Folder.MakeFolder("drive"));
    if (mount("none", drive.constData(), "tmpfs", 0, nullptr) != 0)
        GTEST_SKIP() << "needs the right to mount";
    struct TGoesWhenAsked : QObject
    {
        QByteArray Drive;
        bool eventFilter(QObject* shown, QEvent* event) override
        {
            if (event->type() == QEvent::Show && qobject_cast<QMessageBox*>(shown))
                EXPECT_EQ(umount2(Drive.constData(), MNT_DETACH), 0);
            return false;
        }
    } goes;
    goes.Drive = drive;
    Write("drive/a.png", NoisyPicture(30, 20));
    Frame.OpenImageFile(Write("a.png", NoisyPicture(30, 20)));
    Messages.Answer = "Replace";
    qApp->installEventFilter(&goes);
    RunBatch({ "Sepia" }, [&](QDialog& dialog) { ConvertTo(dialog, Folder.Path("drive"), "PNG"); });
    EXPECT_EQ(Folder.Names("drive"), QStringList());
    EXPECT_EQ(Frame.MDIChildren().size(), 1);
}

// Whoever looks at the file sees the sides that were typed, and so does who ignores its orientation.
TEST_F(Batch, TheWidthIsThatOfThePhotoAsItIsSeen)
{
    Write("a.jpg", NoisyPicture(120, 60), [](TIOParams& params) {
        params.EXIF_HasEXIFData = true;
        params.SetOrientation(6);
    });
    Messages.Answer = "Replace";
    for (const QStringList& actions : { QStringList("Resize"), QStringList("Metadata") }) {
        RunBatch(actions, [&](QDialog& dialog) {
            FromFolder(dialog);
            ConvertTo(dialog, Folder.Path("out"), "JPEG");
            Control<QSpinBox>(dialog, "edtWidth").setValue(30);
            Choose(dialog, "Clear All");
        });
        const auto saved = Load("out/a.jpg");
        EXPECT_EQ(QSize(saved->IEBitmap()->Width(), saved->IEBitmap()->Height()), QSize(30, 60));
        EXPECT_LE(saved->Params().EXIF_Orientation, 1);
    }
}

TEST_F(Batch, AnEditedPhotoStaysOpenWhereItsFileHasFewerColors)
{
    Frame.OpenImageFile(Write("plain.png", NoisyPicture(90, 30)));
    TMDIChild& edited = Frame.OpenImageFile(Write("edited.png", NoisyPicture(90, 30)));
    Run("Negative1");
    RunBatch({}, [&](QDialog& dialog) {
        ConvertTo(dialog, Folder.Path("out"), "GIF");
        Choose(dialog, "Converting");
    });
    EXPECT_EQ(Folder.Names("out").join(' '), "edited.gif plain.gif");
    EXPECT_EQ(Frame.MDIChildren(), QList({ &edited }));
    EXPECT_TRUE(Messages.Texts.last().contains("few colors")) << qPrintable(Messages.Texts.last());
}

TEST_F(Batch, DicomFilesWithoutASuffixAreConvertedUnderTheirWholeNames)
{
    for (const char* name : { "1.2.840.7", "1.2.840.8", "IM0001" }) {
        Write("a.dcm", NoisyPicture(30, 20));
        ASSERT_TRUE(QFile::rename(Folder.Path("a.dcm"), Folder.Path(name)));
    }
    Folder.Write("README", "no picture");
    Folder.MakeFolder("out");
    RunBatch({ "Sepia" }, [&](QDialog& dialog) {
        FromFolder(dialog);
        ConvertTo(dialog, Folder.Path("out"), "Bitmap");
    });
    EXPECT_EQ(Folder.Names("out").join(' '), "1.2.840.7.bmp 1.2.840.8.bmp IM0001.bmp");
}

TEST_F(Batch, SmallCopiesLeaveUnsavedEditsInTheirDocuments)
{
    TMDIChild& plain = Frame.OpenImageFile(Write("plain.png", NoisyPicture(900, 30)));
    TMDIChild& edited = Frame.OpenImageFile(Write("edited.png", NoisyPicture(900, 30)));
    Run("Negative1");
    const TIEBitmap negative = Image();
    const QPointer<TMDIChild> closes = &plain;
    RunBatch({ "Resize" }, [&](QDialog& dialog) { ConvertTo(dialog, Folder.Path("out"), "PNG"); });
    EXPECT_EQ(Load("out/edited.png")->IEBitmap()->Width(), 800);
    EXPECT_EQ(Load("out/plain.png")->IEBitmap()->Width(), 800);
    ASSERT_EQ(Frame.MDIChildren(), QList({ &edited }));
    EXPECT_TRUE(edited.HasUnsavedWork() && SamePicture(Image(), negative));
    EXPECT_EQ(edited.FileName(), Folder.Path("edited.png"));
    EXPECT_TRUE(Messages.Texts.last().contains("stays open")) << qPrintable(Messages.Texts.last());
    Messages.Answer = "Replace";
    RunBatch({}, [&](QDialog& dialog) { Choose(dialog, "Converting"); }); // now a file has all of it
    EXPECT_FALSE(Frame.HasDocument());
    EXPECT_TRUE(SamePicture(*Load("out/edited.png")->IEBitmap(), negative));
}

TEST_F(Batch, WhatIsWrittenTellsOfThePictureAsItIsThen)
{
    TMDIChild& document = Frame.OpenImageFile(Write("a.jpg", NoisyPicture(900, 300), [](TIOParams& params) {
        params.EXIF_HasEXIFData = true;
        params.UpdateEXIFThumbnail(160, 160, rfTriangle, true);
    }));
    document.Proc().Crop(QRect(0, 0, 300, 300));
    RunBatch({ "Rotate CW" }, [&](QDialog& dialog) { ConvertTo(dialog, Folder.Path("out"), "JPEG"); });
    const auto saved = Load("out/a.jpg");
    EXPECT_EQ(saved->IEBitmap()->Width(), 300);
    ASSERT_TRUE(saved->Params().EXIF_Bitmap);
    EXPECT_EQ(saved->Params().EXIF_Bitmap->Width(), saved->Params().EXIF_Bitmap->Height()); // cut as the picture is
}

TEST_F(Batch, APictureWithAnotherFileKeepsItsDepthAndWhatThatOneTells)
{
    TIEBitmap deep = NoisyPicture(30, 20);
    ASSERT_TRUE(deep.SetPixelFormat(ie48RGB));
    Frame.OpenImageFile(Write("a.tif", deep, [](TIOParams& params) {
        params.EXIF_HasEXIFData = true;
        params.EXIF_Artist = "Anna";
    }));
    SaveAs("b.jpg");
    Messages.Answer = "Clear";
    Run("ClearAll1");
    TZidarUdIO other;
    ASSERT_TRUE(other.ParamsFromFile(Folder.Path("b.jpg")));
    other.Params().EXIF_HasEXIFData = true;
    other.Params().EXIF_XPRating = 4;
    ASSERT_TRUE(other.InjectJpegEXIF(Folder.Path("b.jpg")));
    RunBatch({}, [&](QDialog& dialog) {
        ConvertTo(dialog, Folder.Path("out"), "TIF");
        Choose(dialog, "Converting");
    });
    const TIOParams saved(Folder.Path("out/b.tif"));
    EXPECT_EQ(saved.BitsPerSample, 16);
    EXPECT_EQ(saved.EXIF_Artist, QString());
    EXPECT_EQ(saved.EXIF_XPRating, 4);
    EXPECT_FALSE(Frame.HasDocument());
}

TEST_F(Batch, NoFileLosesDepthOfColorInItsPlace)
{
    TIEBitmap deep = NoisyPicture(30, 20);
    ASSERT_TRUE(deep.SetPixelFormat(ie48RGB));
    Write("deep.png", deep);
    Write("plain.png", NoisyPicture(30, 20));
    TZidarUdMIO pages;
    for (const TIEBitmap& page : { NoisyPicture(30, 20), deep })
        pages.IEMBitmap()->Add(page);
    ASSERT_TRUE(pages.SaveToFile(Folder.Path("pages.tif")));
    const QByteArray before = Folder.Read("deep.png"), plain = Folder.Read("plain.png");
    const QByteArray document = Folder.Read("pages.tif");
    Messages.Answer = "Replace";
    for (const QString type : { "TIF", "PNG" }) {
        RunBatch(QStringList(type == "TIF", "Sepia"), [&](QDialog& dialog) {
            FromFolder(dialog);
            ConvertTo(dialog, Folder.Path(""), type);
        });
        EXPECT_TRUE(Messages.Texts.last().contains("16 bits")) << qPrintable(Messages.Texts.last());
    }
    EXPECT_TRUE(Folder.Read("deep.png") == before);
    EXPECT_TRUE(Folder.Read("pages.tif") == document);
    EXPECT_FALSE(Folder.Read("plain.png") == plain);
}

TEST_F(Batch, ActionsAloneOpenWhatCanBeReadOfAFolder)
{
    for (const char* name : { "a.png", "b.png" })
        Write(name, NoisyPicture(30, 20));
    Folder.Write("empty.png", "no picture");
    RunBatch({ "Rotate CW" }, [&](QDialog& dialog) { FromFolder(dialog); });
    ASSERT_EQ(Frame.MDIChildren().size(), 2);
    for (const TMDIChild* document : Frame.MDIChildren())
        EXPECT_EQ(document->View().CurrentBitmap().Width(), 20);
    EXPECT_TRUE(Messages.Texts.last().contains("empty.png"));
}

TEST_F(Batch, FilesGetTheChosenColors)
{
    const std::pair<const char*, int> depths[] = { { "Black", 1 }, { "16 Shades", 4 }, { "16 Colors", 4 },
        { "256 Colors", 8 }, { "True", 24 } };
    const TIEBitmap picture = PictureOfLevels(21, 9, [](int x, int, int) { return x < 10 ? 0 : 255; });
    Write("a.png", picture);
    QStringList actions = { "Change Image Colors" };
    for (const auto& depth : depths)
        for (const QString type : { "Bitmap", "PNG", "TIF", "GIF", "PCX", "TGA", "JPEG" }) {
            SCOPED_TRACE(qPrintable(type + ' ' + depth.first));
            const QString out = type + QString::number(depth.second) + depth.first;
            RunBatch(std::exchange(actions, {}), [&](QDialog& dialog) {
                FromFolder(dialog);
                Pick(dialog, "cmbOutputColor", depth.first);
                ConvertTo(dialog, Folder.Path(out), type);
            });
            const auto result = Load(out + '/' + Folder.Names(out).value(0));
            ASSERT_TRUE(result->IEBitmap()->SetPixelFormat(ie24RGB));
            EXPECT_LE(LargestDifference(*result->IEBitmap(), picture), type == "JPEG" ? 30 : 0);
            if (type == "Bitmap") {
                EXPECT_EQ(result->Params().BitsPerSample * result->Params().SamplesPerPixel, depth.second);
            }
        }
}

TEST_F(Batch, NoTargetIsAnotherSourceOrAKeptFile)
{
    const QStringList sources = { Folder.Write("a.png"), Folder.Write("a.jpg"), Folder.Write("b.x.gif") };
    Folder.Write("3_a.jpg");
    const auto names = [&](bool keep) {
        QStringList list;
        for (const TConversionTarget& target : ConversionTargets(sources, { {}, ".jpg", keep, 3 }))
            list += QFileInfo(target.Path).fileName();
        return list.join(' ');
    };
    EXPECT_EQ(names(false), "1_a.jpg a.jpg b.x.jpg");
    EXPECT_EQ(names(true), "5_a.jpg 4_a.jpg b.x.jpg");
}

TEST_F(Batch, APhotoKeepsItsNameWhereOthersBesideItWantThat)
{
    const auto names = [&](QStringList sources, const QString& folder) {
        for (QString& source : sources)
            source = Folder.Write(source);
        QStringList list;
        for (const TConversionTarget& target : ConversionTargets(sources, { folder, ".jpg" }))
            list += QFileInfo(target.Path).fileName();
        return list.join(' ');
    };
    const QString out = Folder.MakeFolder("out");
    EXPECT_EQ(names({ "a.cr2", "a.jpg", "a.png", "1_a.jpg" }, out), "2_a.jpg a.jpg 3_a.jpg 1_a.jpg");
    EXPECT_EQ(names({ "b.NEF", "b.jpeg", "c.NEF", "c.JPG" }, out), "1_b.jpg b.jpg 1_c.jpg c.jpg");
    EXPECT_EQ(names({ "d.NEF", "d.jpeg", "d.jpg" }, out), "2_d.jpg 1_d.jpg d.jpg");
    EXPECT_EQ(names({ "c.NEF", "c.JPG", "e.jpg", "e.JPG" }, {}), "1_c.jpg c.JPG e.jpg e.JPG"); // as on a card
}

TEST_F(Batch, AFileIsReplacedHoweverItsExtensionIsWritten)
{
    const QStringList sources = { Folder.Write("a.JPG"), Folder.Write("b.jpeg"), Folder.Write("c.PNG") };
    const auto names = [&](const QString& folder) {
        QStringList list;
        for (const TConversionTarget& target : ConversionTargets(sources, { folder, ".jpg" }))
            list += QFileInfo(target.Path).fileName();
        return list.join(' ');
    };
    EXPECT_EQ(names({}), "a.JPG b.jpeg c.jpg");
    EXPECT_EQ(names(Folder.MakeFolder("out")), "a.jpg b.jpg c.jpg");
}

TEST_F(Batch, OfAnIconTheLargestSizeIsTaken)
{
    TZidarUdMIO icon;
    for (const int edge : { 16, 48, 32 })
        icon.IEMBitmap()->Add(NoisyPicture(edge, edge));
    ASSERT_TRUE(icon.SaveToFile(Folder.Path("a.ico")));
    RunBatch({}, [&](QDialog& dialog) {
        FromFolder(dialog);
        ConvertTo(dialog, Folder.Path("out"), "PNG");
        Choose(dialog, "Converting");
    });
    EXPECT_EQ(Load("out/a.png")->IEBitmap()->Width(), 48);
}

TEST_F(Batch, AFaxOfColorsIsToldToBeNone)
{
    Write("a.png", NoisyPicture(40, 20));
    RunBatch({}, [&](QDialog& dialog) {
        FromFolder(dialog);
        ConvertTo(dialog, Folder.Path("out"), "TIF");
        Pick(dialog, "TIFFCompression", "TIFF_G4FAX");
        Choose(dialog, "Converting");
    });
    EXPECT_TRUE(Messages.Texts.last().contains("colors, which faxes")) << qPrintable(Messages.Texts.last());
}

TEST_F(Batch, AFileThatAppearsDuringTheRunStays)
{
    Write("a.png", PictureOfLevels(20, 10, [](int x, int, int) { return x; }));
    TBatchJob job;
    job.Output = TBatchOutput { {}, ".bmp", false, 3, [](TIOParams&) {} };
    const QStringList sources = { Folder.Path("a.png") };
    TConversionTarget target = ConversionTargets(sources, *job.Output)[0];
    Folder.Write("a.bmp", "another");
    Folder.Write("3_a.bmp", "another");
    EXPECT_EQ(Convert(job, sources[0], target), QString());
    EXPECT_EQ(target.Path, Folder.Path("4_a.bmp"));
    EXPECT_TRUE(target.IsRenamed);
    EXPECT_EQ(Load("4_a.bmp")->IEBitmap()->Width(), 20);
    EXPECT_EQ(Folder.Read("a.bmp") + Folder.Read("3_a.bmp"), "anotheranother");
}

TEST_F(Batch, WhatAnEarlierRunHasMadeBesideItsSourceIsNotMadeTwice)
{
    Write("a.png", NoisyPicture(40, 30));
    TBatchJob job;
    job.Output = TBatchOutput { {}, ".jpg", false, 1, [](TIOParams& params) { params.JPEG_Quality = 80; } };
    QStringList sources = { Folder.Path("a.png") };
    for (const char* names : { "a.jpg a.png", "a.jpg a.png", "1_a.jpg a.jpg a.png" }) {
        TConversionTarget target = ConversionTargets(sources, *job.Output)[0];
        EXPECT_EQ(Convert(job, sources[0], target), QString());
        EXPECT_EQ(Folder.Names().join(' ').toStdString(), names);
        if (sources.contains(Folder.Path("a.jpg")))
            Write("a.png", NoisyPicture(30, 40));
        sources = { Folder.Path("a.png"), Folder.Path("a.jpg") };
    }
}

TEST_F(Batch, WhatStaysAsItIsIsCopiedWithAllThatIsInIt)
{
    Write("a.jpg", NoisyPicture(40, 30));
    const QByteArray photo = Folder.Read("a.jpg") + "film";
    const QString source = Folder.Write("a.jpg", photo);
    for (const bool makesSmaller : { false, true }) {
        TBatchJob job;
        job.Output = TBatchOutput { Folder.MakeFolder("out"), ".jpg", false, 0,
            [=](TIOParams& params) { params.JPEG_Quality -= makesSmaller ? 20 : 0; } };
        TConversionTarget target = ConversionTargets({ source }, *job.Output)[0];
        EXPECT_EQ(Convert(job, source, target), QString());
        EXPECT_EQ(Folder.Read("out/a.jpg") == photo, !makesSmaller);
    }
}

TEST_F(Batch, ConvertingKeepsDepthAndInksWhereTheFormatHasThem)
{
    TBatchJob job;
    const auto converted = [&](const QString& source, const QString& extension) {
        job.Output = TBatchOutput { Folder.MakeFolder("out"), extension, false, 0, [](TIOParams&) {} };
        TConversionTarget target = ConversionTargets({ source }, *job.Output)[0];
        EXPECT_EQ(Convert(job, source, target), QString());
        TZidarUdMIO result;
        result.NativePixelFormat = true;
        EXPECT_TRUE(result.LoadFromFile(target.Path));
        QFile::remove(target.Path);
        return result.IEMBitmap()->Frame(0).Bitmap->PixelFormat();
    };
    for (const TIEPixelFormat format : { ie48RGB, ie16g, ieCMYK }) {
        TIEBitmap picture = NoisyPicture(30, 20);
        ASSERT_TRUE(picture.SetPixelFormat(format));
        TZidarUdMIO pages;
        for (int i = 0; i < 2; ++i)
            pages.IEMBitmap()->Add(picture);
        ASSERT_TRUE(pages.SaveToFile(Folder.Path("pages.tif")));
        Write("a.tif", picture);
        for (const bool clearsMetadata : { false, true }) {
            job.Steps.clear();
            if (clearsMetadata)
                job.Steps.push_back(
                    { {}, [](TZidarUdProc&, TIOParams& params) { params.ResetEXIF(); }, [](const QString&) {} });
            EXPECT_EQ(converted(Folder.Path("a.tif"), ".tif"), format);
            EXPECT_EQ(converted(Folder.Path("pages.tif"), ".tif"), format);
            EXPECT_NE(converted(Folder.Path("a.tif"), ".bmp"), format);
        }
    }
}

TEST_F(Batch, AllFramesAreEditedAndKept)
{
    for (const bool isOpen : { false, true })
        for (const QString type : { "gif", "tif" }) {
            const QString path = WriteFrames("a." + type);
            if (isOpen)
                Frame.OpenImageFile(path);
            Messages.Answer = "Replace";
            RunBatch(QStringList(!isOpen && type == "gif", "Rotate CW"), [&](QDialog& dialog) {
                if (!isOpen)
                    FromFolder(dialog);
                ConvertTo(dialog, "Same as Source", type.toUpper());
            });
            TZidarUdMIO result;
            ASSERT_TRUE(result.LoadFromFile(path));
            ASSERT_EQ(result.IEMBitmap()->Count(), 3);
            const TIEBitmap& last = *result.IEMBitmap()->Frame(2).Bitmap;
            EXPECT_EQ(QSize(last.Width(), last.Height()), QSize(20, 40));
            EXPECT_EQ(last.GetPixels(15, 35).r, 200);
            EXPECT_FALSE(Frame.HasDocument());
            QFile::remove(path);
        }
}

TEST_F(Batch, SaysWhatItWroteAndWhatIsMissingThere)
{
    WriteFrames("a.tif");
    Write("b.png", NoisyPicture(40, 20));
    const auto convert = [&] {
        RunBatch({}, [&](QDialog& dialog) {
            FromFolder(dialog);
            ConvertTo(dialog, Folder.Path("out"), "PNG");
            Choose(dialog, "Converting");
        });
        return Messages.Texts.last();
    };
    const QString both = convert();
    EXPECT_TRUE(both.contains("2 file(s)") && both.contains("one of its 3")) << qPrintable(both);
    QFile::remove(Folder.Path("a.tif"));
    Messages.Answer = "Replace";
    EXPECT_TRUE(convert().startsWith("1 file(s) written to " + Folder.Path("out")));
}

TEST_F(Batch, AsksWhereAnActionWasChosenButNotAddedToThoseOfTheLastTime)
{
    Frame.NewDocument(NoisyPicture(30, 20));
    RunBatch({ "Rotate CW" });
    WhenShown("Batch", [&](QDialog& dialog) {
        const auto go = [&] { Control<QAbstractButton>(dialog, "OkButton").click(); };
        Pick(dialog, "ActionComboBox1", "Negative");
        Messages.Answer = "Cancel";
        go();
        EXPECT_TRUE(dialog.isVisible());
        EXPECT_TRUE(Messages.Texts.last().startsWith("\"Negative\" isn't in the action list"));
        Control<QAbstractButton>(dialog, "AddButton").click();
        Control<QAbstractButton>(dialog, "RemoveButton").click(); // on purpose
        go();
        EXPECT_FALSE(dialog.isVisible());
    });
    Run("Batch1");
    EXPECT_EQ(Messages.Texts.size(), 1);
    EXPECT_EQ(Frame.MDIChildren().first()->Proc().UndoCount(), 2); // turned twice
}

TEST_F(Batch, AFolderCanBeTypedAgainInPlaceOfTheSource)
{
    WhenShown("Batch", [](QDialog& dialog) {
        const auto& folder = Control<QLineEdit>(dialog, "edtOutputFolder");
        Control<QToolButton>(dialog, "DestinationBrowseButton").menu()->actions().constFirst()->trigger();
        EXPECT_TRUE(folder.isReadOnly() && folder.text() == "Same as Source");
        folder.actions().constFirst()->trigger();
        EXPECT_TRUE(!folder.isReadOnly() && folder.text().isEmpty());
        dialog.reject();
    });
    Run("Batch1");
}

TEST_F(Batch, APdfFileIsNotReplacedByItsPixels)
{
    Frame.OpenImageFile(Write("a.pdf", NoisyPicture(40, 20)));
    const QByteArray before = Folder.Read("a.pdf");
    Messages.Answer = "Replace";
    RunBatch({}, [&](QDialog& dialog) {
        ConvertTo(dialog, "Same as Source", "PDF");
        Choose(dialog, "Converting");
    });
    EXPECT_EQ(Folder.Read("a.pdf"), before);
    EXPECT_TRUE(Messages.Texts.last().contains("would become pixels"));
    EXPECT_FALSE(Messages.Texts.join('|').contains("hold more")); // no question whose answer isn't heeded
}

TEST_F(Batch, WhatOthersWroteSinceDocumentsWereOpenedIsKept)
{
    const auto describe = [](TIOParams& params) {
        params.EXIF_HasEXIFData = true;
        params.EXIF_Artist = "Somebody";
    };
    for (const char* name : { "a.jpg", "b.jpg" })
        Frame.OpenImageFile(Write(name, NoisyPicture(40, 20)));
    Write("a.jpg", NoisyPicture(40, 20), describe);
    Write("b.jpg", NoisyPicture(30, 20));
    const QByteArray other = Folder.Read("b.jpg");
    Messages.Answer = "Replace";
    RunBatch({}, [&](QDialog& dialog) {
        ConvertTo(dialog, "Same as Source", "JPEG");
        Choose(dialog, "Converting");
    });
    EXPECT_EQ(Load("a.jpg")->Params().EXIF_Artist, "Somebody");
    EXPECT_EQ(Folder.Read("b.jpg"), other);
    EXPECT_EQ(Load("1_b.jpg")->IEBitmap()->Width(), 40);
}

TEST_F(Batch, WhatOthersWriteAfterTheQuestionIsKept)
{
    for (const char* name : { "a.jpg", "b.jpg" })
        Frame.OpenImageFile(Write(name, NoisyPicture(40, 20)));
    TBatchJob job;
    job.Source = bsOpenedFiles;
    job.Output = TBatchOutput { {}, ".jpg", false, 3, [](TIOParams&) {} };
    std::mutex writing; // the pictures are worked on side by side
    const auto writeMeanwhile = [&](const char* name, int width) {
        const std::lock_guard lock(writing);
        Write(name, NoisyPicture(width, 20));
    };
    job.Steps.push_back({ "Turn", [&](TZidarUdProc&, TIOParams&) { writeMeanwhile("b.jpg", 30); } });
    Messages.Answer = "Replace";
    const TBatchReport report = ::RunBatch(Frame, job);
    EXPECT_EQ(report.Written, QStringList(Folder.Path("a.jpg")));
    EXPECT_EQ(report.Remarks.size(), 1);
    EXPECT_EQ(Load("b.jpg")->IEBitmap()->Width(), 30);

    job.Output->Folder = Folder.Path("to"); // where others write too
    QDir().mkdir(job.Output->Folder);
    Write("to/a.jpg", NoisyPicture(40, 20));
    job.Steps = { { "Turn", [&](TZidarUdProc&, TIOParams&) { writeMeanwhile("to/a.jpg", 20); }, {} } };
    Frame.OpenImageFile(Folder.Path("a.jpg"));
    ::RunBatch(Frame, job);
    EXPECT_EQ(Load("to/a.jpg")->IEBitmap()->Width(), 20);
}

TEST_F(Batch, APhotoThatAnotherProgramRenamesMeanwhileStaysAsItIsAndIsNamed)
{
    TBatchJob job;
    for (int number = 100; number < 200; ++number)
        job.Pictures += Write(QString("%1.jpg").arg(number), NoisyPicture(40, 20));
    job.Output = TBatchOutput { {}, ".jpg", false, 3, [](TIOParams&) {} };
    std::once_flag renamed; // long before its turn
    job.Steps.push_back({ "Turn", [&](TZidarUdProc& proc, TIOParams&) {
                             std::call_once(renamed, [&] { QFile::rename(job.Pictures.last(), Folder.Path("z.jpg")); });
                             proc.Rotate(90);
                         } });
    Messages.Answer = "Replace";
    const TBatchReport report = ::RunBatch(Frame, job);
    EXPECT_EQ(report.Written.size(), 99);
    EXPECT_TRUE(report.Remarks.join('|').contains(job.Pictures.last()));
    EXPECT_EQ(Load("z.jpg")->IEBitmap()->Width(), 40);
    EXPECT_FALSE(QFile::exists(job.Pictures.last()));
}

TEST_F(Batch, APhotoThatOthersSaveAnewMeanwhileIsConvertedWhereItIsOnlyRead)
{
    for (const QString& folder : { Folder.Path("out"), QString() }) {
        TBatchJob job;
        for (int number = 100; number < 200; ++number)
            job.Pictures += Write(QString("%1.jpg").arg(number), NoisyPicture(40, 20));
        job.Output = TBatchOutput { folder, ".jpg", false, 3, [](TIOParams&) {} };
        std::once_flag saved; // long before its turn
        const auto save = [&] {
            rename(qPrintable(Write("new.jpg", NoisyPicture(60, 20))), qPrintable(job.Pictures.last()));
        };
        job.Steps.push_back({ "Turn", [&](TZidarUdProc& proc, TIOParams&) {
                                 std::call_once(saved, save);
                                 proc.Rotate(90);
                             } });
        Messages.Answer = "Replace";
        EXPECT_EQ(::RunBatch(Frame, job).Written.size(), folder.isEmpty() ? 99 : 100);
        EXPECT_EQ(Load("199.jpg")->IEBitmap()->Width(), 60);
    }
    EXPECT_EQ(Load("out/199.jpg")->IEBitmap()->Height(), 60);
}

TEST_F(Batch, WhatGetsTheNameOfAnOpenPictureWhileItIsAskedStays)
{
    TBatchJob convert, turn;
    convert.Source = turn.Source = bsOpenedFiles;
    convert.Output = TBatchOutput { {}, ".jpg", false, 3, [](TIOParams&) {} };
    turn.Lossless = { .Transform = iejtRotate90, .KeepOriginal = false };
    const QString a = Folder.Path("a.jpg"), b = Folder.Path("b.jpg"), kept = Folder.Path("original.jpg"),
                  moved = Folder.Path("moved.jpg");
    Messages.Answer = "Replace";
    for (const TBatchJob& job : { convert, turn }) {
        for (const char* name : { "a.jpg", "b.jpg" }) {
            Frame.OpenImageFile(Write(name, NoisyPicture(48, 16)));
            Run("Negative1");
        }
        const QString next = Write("next.jpg", NoisyPicture(64, 16));
        const QByteArray own = Folder.Read("a.jpg"), other = Folder.Read("next.jpg");
        TOthers others;
        others.Act = [&] {
            ASSERT_TRUE(QFile::rename(a, kept) && QFile::rename(b, moved) && QFile::rename(next, b));
            MovedFiles().Tell({ { a, kept }, { b, moved } });
        };
        const TBatchReport report = ::RunBatch(Frame, job);
        EXPECT_TRUE(report.Remarks.join('|').contains(b)) << qPrintable(report.Remarks.join('|'));
        EXPECT_TRUE(Folder.Read("original.jpg") == own);
        EXPECT_TRUE(Folder.Read("b.jpg") == other);
        EXPECT_EQ(Frame.MDIChildren().size(), job.Output ? 1 : 2);
        for (TMDIChild* document : Frame.MDIChildren()) {
            EXPECT_TRUE(document->HasUnsavedWork());
            document->CountAsSaved();
            document->close();
        }
        for (const QString& path : { a, b, kept, moved })
            QFile::remove(path);
    }
}

TEST_F(Batch, WhatGetsTheNameOfAFileWhileItIsAskedStays)
{
    TBatchJob convert, turn;
    convert.Output = TBatchOutput { {}, ".jpg", false, 3, [](TIOParams&) {} };
    convert.Steps.push_back({ "Turn", [](TZidarUdProc& proc, TIOParams&) { proc.Rotate(90); } });
    turn.Lossless = { .Transform = iejtRotate90, .KeepOriginal = false };
    convert.Pictures = turn.Pictures = { Write("a.jpg", NoisyPicture(48, 16)), Write("b.jpg", NoisyPicture(48, 16)) };
    const QString other = Write("other.jpg", NoisyPicture(64, 16));
    WaitFor([] { return false; }, 2100); // a new version is begun before it gets the name
    Messages.Answer = "Replace";
    for (const TBatchJob& job : { convert, turn }) {
        TOthers others;
        others.Act = [&] {
            ASSERT_EQ(
                renameat2(AT_FDCWD, qPrintable(other), AT_FDCWD, qPrintable(job.Pictures[0]), RENAME_EXCHANGE), 0);
        };
        const QByteArray before = Folder.Read("other.jpg");
        const TBatchReport report = ::RunBatch(Frame, job);
        EXPECT_EQ(report.Written, QStringList(job.Pictures[1]));
        EXPECT_TRUE(report.Remarks.join('|').contains(job.Pictures[0])) << qPrintable(report.Remarks.join('|'));
        EXPECT_TRUE(Folder.Read("a.jpg") == before);
    }
}

TEST_F(Batch, ConvertingClearsMetadataOnlyInTheCopy)
{
    Write("a.jpg", NoisyPicture(40, 20), [](TIOParams& params) {
        params.EXIF_HasEXIFData = true;
        params.EXIF_Artist = "Somebody";
    });
    const QByteArray before = Folder.Read("a.jpg");
    RunBatch({ "Metadata" }, [&](QDialog& dialog) {
        FromFolder(dialog);
        Control<QAbstractButton>(dialog, "OkButton").click();
        EXPECT_EQ(Messages.Texts, QStringList("Please choose what \"Metadata\" changes"));
        Choose(dialog, "Clear All");
        ConvertTo(dialog, Folder.Path("out"), "JPEG");
    });
    EXPECT_EQ(Load("out/a.jpg")->IEBitmap()->Width(), 40);
    EXPECT_FALSE(Folder.Read("out/a.jpg").contains("Somebody"));
    EXPECT_EQ(Folder.Read("a.jpg"), before);
}

TEST_F(Batch, SaysWhoseMetadataIsNotCleared)
{
    for (const QString name : { "a.jpg", "b.png" })
        Frame.OpenImageFile(Write(name, NoisyPicture(40, 20)));
    Messages.Answer = "Clear";
    RunBatch({ "Metadata" }, [](QDialog& dialog) { Choose(dialog, "Clear All"); });
    const QString told = Messages.Texts.last();
    EXPECT_TRUE(told.contains("b.png") && !told.contains("a.jpg")) << qPrintable(told);
}

TEST_F(Batch, ALosslessTurnOfAFolderAsksBeforeItReplaces)
{
    Write("a.jpg", NoisyPicture(48, 16));
    Folder.Write("a_LosslessTransform.jpg", "earlier");
    Messages.Answer = "Cancel";
    RunBatch({ "Lossless" }, [&](QDialog& dialog) { FromFolder(dialog); });
    EXPECT_EQ(Folder.Read("a_LosslessTransform.jpg"), "earlier");
    Messages.Answer = "Replace";
    RunBatch({});
    EXPECT_EQ(Load("a_LosslessTransform.jpg")->IEBitmap()->Width(), 48);
    EXPECT_EQ(Folder.Names().size(), 2);
    ASSERT_EQ(Messages.Texts.size(), 3);
    EXPECT_TRUE(Messages.Texts.last().contains("a_LosslessTransform.jpg")) << qPrintable(Messages.Texts.last());
}

TEST_F(Batch, WhatStandsUprightIsNotTouched)
{
    const auto lying = [](TIOParams& params) {
        params.EXIF_HasEXIFData = true;
        params.SetOrientation(6);
    };
    Write("lies.jpg", NoisyPicture(48, 16), lying);
    const QString stands = Write("a.jpg", NoisyPicture(48, 16));
    const TFileStamp before = IEStampOfFile(stands);
    Messages.Answer = "Replace";
    RunBatch({ "Lossless" }, [&](QDialog& dialog) {
        FromFolder(dialog);
        Choose(dialog, "Rotate by EXIF orientation");
    });
    EXPECT_EQ(Folder.Names(), QStringList({ "a.jpg", "lies.jpg", "lies_LosslessTransform.jpg" }));
    RunBatch({}, [](QDialog& dialog) { Control<QAbstractButton>(dialog, "KeepOriginalCheckBox").click(); });
    EXPECT_EQ(Load("lies.jpg")->IEBitmap()->Width(), 16);
    EXPECT_TRUE(IEStampOfFile(stands) == before);
    EXPECT_FALSE(Messages.Texts.join('|').contains("a.jpg")) << qPrintable(Messages.Texts.join('|'));
    RunBatch({});
    EXPECT_TRUE(Messages.Texts.last().contains("upright already")) << qPrintable(Messages.Texts.last());
    Frame.OpenImageFile(Write("b.png", NoisyPicture(48, 16)));
    RunBatch({}, [](QDialog& dialog) { Pick(dialog, "SourceComboBox1", "Opened"); });
    EXPECT_TRUE(Messages.Texts.last().contains("only for jpeg")) << qPrintable(Messages.Texts.last());
}

TEST_F(Batch, ALosslessTurnKeepsUnsavedEdits)
{
    TMDIChild& plain = Frame.OpenImageFile(Write("a.jpg", NoisyPicture(48, 16)));
    Run("Negative1");
    Run("Undo1");
    TMDIChild& edited = Frame.OpenImageFile(Write("b.jpg", NoisyPicture(48, 16)));
    Run("Negative1");
    RunBatch({ "Sepia", "Lossless" }, [](QDialog& dialog) { Choose(dialog, "Rotate image 90 degrees clockwise."); });
    EXPECT_EQ(plain.FileName(), Folder.Path("a_LosslessTransform.jpg"));
    EXPECT_EQ(plain.View().CurrentBitmap().Width(), 16);
    EXPECT_EQ(plain.Proc().UndoCount(), 1);
    EXPECT_FALSE(plain.Proc().CanRedo() || plain.HasUnsavedWork());
    EXPECT_TRUE(edited.HasUnsavedWork());
    EXPECT_EQ(Load("b_LosslessTransform.jpg")->IEBitmap()->Width(), 16);
}

// Then only its orientation becomes another.
TEST_F(Batch, ALosslessTurnBackToHowThePhotoIsStoredMakesAnotherPictureOfItsFile)
{
    const QString path = Write("a.jpg", NoisyPicture(48, 16), [](TIOParams& params) {
        params.EXIF_HasEXIFData = true;
        params.SetOrientation(8);
    });
    TMDIChild& photo = Frame.OpenImageFile(path);
    EXPECT_EQ(photo.View().CurrentBitmap().Width(), 16);
    Messages.Answer = "Replace";
    RunBatch({ "Lossless" }, [](QDialog& dialog) {
        Choose(dialog, "Rotate image 90 degrees clockwise.");
        Control<QAbstractButton>(dialog, "KeepOriginalCheckBox").click();
    });
    EXPECT_EQ(photo.View().CurrentBitmap().Width(), 48);
    photo.Undo();
    EXPECT_TRUE(photo.HasUnsavedWork());
    SaveAs("b.jpg");
    EXPECT_EQ(Load("b.jpg")->IEBitmap()->Width(), 16);
    photo.close();

    TMDIChild& again = Frame.OpenImageFile(path);
    TZidarUdIO record;
    ASSERT_TRUE(record.ParamsFromFile(path));
    record.Params().SetOrientation(8);
    ASSERT_TRUE(record.InjectJpegEXIF(path));
    again.ShowNewFile({ path }, true);
    EXPECT_EQ(again.View().CurrentBitmap().Width(), 16);
    EXPECT_FALSE(again.HasUnsavedWork());
}

TEST_F(Batch, UndoOfALosslessTurnBringsBackTheRecordToo)
{
    constexpr int TurnedByTag = 6;
    Messages.Answer = "Replace";
    QStringList actions = { "Lossless" }; // which the dialog keeps
    for (const bool keepsOriginal : { true, false }) {
        TMDIChild& photo = Frame.OpenImageFile(Write("a.jpg", NoisyPicture(48, 16), [](TIOParams& params) {
            params.EXIF_HasEXIFData = true;
            params.SetOrientation(TurnedByTag);
        }));
        RunBatch(std::exchange(actions, {}), [=](QDialog& dialog) {
            Choose(dialog, "Rotate by EXIF orientation");
            if (auto& keeps = Control<QAbstractButton>(dialog, "KeepOriginalCheckBox");
                keeps.isChecked() != keepsOriginal)
                keeps.click();
        });
        EXPECT_EQ(photo.IO().Params().EXIF_AppliedOrientation, 0);
        photo.Undo();
        EXPECT_EQ(photo.IO().Params().EXIF_AppliedOrientation, TurnedByTag);
        EXPECT_EQ(photo.FileName(), Folder.Path("a.jpg"));
        EXPECT_EQ(photo.HasUnsavedWork(), !keepsOriginal);
        EXPECT_TRUE(photo.FindFile());
        photo.Redo();
        EXPECT_EQ(photo.IO().Params().EXIF_AppliedOrientation, 0);
        EXPECT_FALSE(photo.HasUnsavedWork());
        photo.close();
    }
}

} // namespace
