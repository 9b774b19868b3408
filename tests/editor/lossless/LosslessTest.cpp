#include "editor/lossless/LosslessTransform.h"
#include "imaging/codecs/jpeg/JpegLayout.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/processing/engine/Proc.h"
#include "imaging/processing/geometry/Orientation.h"
#include "tests/editor/MainFormFixture.h"

#include <QProcess>

namespace {

class Lossless : public testing::Test
{
protected:
    QString Photo(int width, int height, int orientation = 1)
    {
        TIEBitmap bitmap = NoisyPicture(width, height);
        TZidarUdIO io(bitmap);
        io.Params().EXIF_HasEXIFData = true;
        io.Params().EXIF_Artist = "Somebody";
        io.Params().SetOrientation(orientation);
        EXPECT_TRUE(io.SaveToFile(Folder.Path("a.JPG")));
        return Folder.Path("a.JPG");
    }
    // Of the same coefficients it always makes the same bytes.
    static QByteArray Jpegtran(const QStringList& arguments)
    {
        QProcess tool;
        tool.start("jpegtran", QStringList { "-copy", "none" } + arguments);
        EXPECT_TRUE(tool.waitForFinished() && tool.exitCode() == 0);
        const QByteArray file = tool.readAllStandardOutput();
        return file.mid(file.indexOf("\xFF\xDB")); // behind the resolution
    }

    TTestFolder Folder;
};

TEST_F(Lossless, MovesTheCoefficientsAsAnotherProgramDoes)
{
    const std::pair<TLosslessOptions, const char*> cases[] = { { { iejtFlipHorz }, "-flip horizontal" },
        { { iejtFlipVert }, "-flip vertical" }, { { iejtTranspose }, "-transpose" },
        { { iejtTransverse }, "-transverse" }, { { iejtRotate90 }, "-rotate 90" }, { { iejtRotate180 }, "-rotate 180" },
        { { iejtRotate270 }, "-rotate 270" }, { { iejtCut, { 20, 18, 30, 9 } }, "-crop 30x9+20+18" },
        { { iejtRotate90, {}, jcCopyAll, true }, "-grayscale -rotate 90" } };
    for (const QSize size : { QSize(64, 48), QSize(75, 41) })
        for (const auto& [options, arguments] : cases) {
            const QString source = Photo(size.width(), size.height());
            const TLosslessResult result = JpegLosslessTransformFile(source, options);
            EXPECT_EQ(result.Path, Folder.Path("a_LosslessTransform.JPG"));
            EXPECT_TRUE(Jpegtran({ result.Path }) == Jpegtran(QString(arguments).split(' ') << "-trim" << source))
                << arguments;
        }
}

TEST_F(Lossless, SaysWhatIsCutOff)
{
    const QString photo = Photo(75, 41); // in blocks of 16 pixels
    EXPECT_EQ(JpegLosslessTransformFile(photo, { iejtRotate180 }).Trimmed, QSize(11, 9));
    EXPECT_EQ(JpegLosslessTransformFile(photo, { iejtRotate90 }).Trimmed, QSize(0, 9));
    EXPECT_EQ(JpegLosslessTransformFile(photo, { iejtCut, { 0, 0, 20, 20 } }).Remark(), "");
    EXPECT_EQ(JpegLosslessTransformFile(Photo(64, 48), { iejtRotate180 }).Remark(), "");
}

TEST_F(Lossless, TurnsAPhotoUprightInItsPlace)
{
    const QString path = Photo(64, 32, 6);
    const QDateTime time = QFileInfo(path).lastModified();
    JpegLosslessTransformFile(path, { .Transform = {}, .KeepOriginal = false, .KeepModified = true });
    TZidarUdIO io;
    ASSERT_TRUE(io.LoadFromFile(path));
    EXPECT_EQ(io.IEBitmap()->Width(), 32);
    EXPECT_EQ(io.Params().EXIF_Orientation, 1);
    EXPECT_EQ(io.Params().EXIF_Artist, "Somebody");
    EXPECT_EQ(io.Params().EXIF_Bitmap->Height(), 160);
    EXPECT_EQ(QFileInfo(path).lastModified(), time);
}

TEST_F(Lossless, ATurnedPhotoIsNotTurnedAgainByOtherPrograms)
{
    const std::pair<TIEJpegTransform, int> cases[] = { { iejtRotate90, 1 }, { iejtFlipHorz, 1 }, { iejtNone, 6 } };
    for (const auto& [transform, orientation] : cases) {
        TZidarUdIO io;
        ASSERT_TRUE(io.ParamsFromFile(JpegLosslessTransformFile(Photo(64, 32, 6), { transform }).Path));
        EXPECT_EQ(io.Params().EXIF_Orientation, orientation);
        EXPECT_EQ(io.Params().EXIF_Artist, "Somebody");
    }
}

TEST_F(Lossless, WhatIsChosenIsDoneToThePhotoAsItIsSeen)
{
    const std::pair<TLosslessOptions, int> turns[] = { { { .Transform = iejtNone, .UpdateEXIF = true }, 1 },
        { { iejtFlipHorz }, 2 }, { { iejtRotate180 }, 3 }, { { iejtFlipVert }, 4 }, { { iejtTranspose }, 5 },
        { { iejtRotate90 }, 6 }, { { iejtTransverse }, 7 }, { { iejtRotate270 }, 8 } };
    const auto seen = [](const QString& path) {
        TZidarUdIO io;
        io.Params().SetEnableAdjustOrientation(true);
        EXPECT_TRUE(io.LoadFromFile(path));
        return *io.IEBitmap();
    };
    constexpr int Rounding = 32; // also of colours from beyond the cut
    for (int orientation = 1; orientation <= 8; ++orientation) {
        const QString path = Photo(64, 32, orientation);
        const TIEBitmap photo = seen(path);
        for (const auto& [options, turn] : turns) {
            TIEBitmap expected = photo;
            IEApplyEXIFOrientation(expected, turn);
            const TLosslessResult result = JpegLosslessTransformFile(path, options);
            const TIEBitmap turned = seen(result.Path);
            ASSERT_EQ(turned.Width(), expected.Width());
            EXPECT_LE(LargestDifference(turned, expected), Rounding) << orientation << " " << turn;
            TZidarUdIO io;
            EXPECT_TRUE(io.ParamsFromFile(result.Path));
            EXPECT_EQ(io.Params().EXIF_Orientation, 1);
        }
        const QRect part(16, 0, 16, 16);
        TIEBitmap expected = photo;
        TZidarUdProc(expected).Crop(part);
        const TIEBitmap cut = seen(JpegLosslessTransformFile(path, { iejtCut, part }).Path);
        ASSERT_EQ(QSize(cut.Width(), cut.Height()), part.size());
        EXPECT_LE(LargestDifference(cut, expected), Rounding) << orientation;
    }
}

TEST_F(Lossless, MarkersThatAreNotCopiedTakeNothingOfTheLookWithThem)
{
    TIEBitmap bitmap = NoisyPicture(64, 32);
    TZidarUdIO photo(bitmap), io;
    photo.Params().EXIF_HasEXIFData = true;
    photo.Params().EXIF_Artist = "Somebody";
    photo.Params().SetOrientation(6);
    photo.Params().InputICCProfile().Assign_AdobeRGB1998();
    ASSERT_TRUE(photo.SaveToFile(Folder.Path("a.jpg")));
    ASSERT_TRUE(io.ParamsFromFile(
        JpegLosslessTransformFile(Folder.Path("a.jpg"), { .Transform = iejtNone, .CopyMarkers = jcCopyNone }).Path));
    EXPECT_EQ(io.Params().EXIF_Artist, "");
    EXPECT_EQ(io.Params().EXIF_Orientation, 6);
    EXPECT_EQ(io.Params().InputICCProfile().Raw(), photo.Params().InputICCProfile().Raw());
}

// It is found from the end of the file; the further picture before it doesn't go along.
TEST_F(Lossless, TheFilmBehindAPhotoGoesAlongUnlessAPartIsCutOut)
{
    const QByteArray film("\0\0\0\x18"
                          "ftypmp42film",
        16);
    const QByteArray xmp =
        "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
        "<rdf:Description xmlns:C='http://ns.google.com/photos/1.0/container/' "
        "xmlns:I='http://ns.google.com/photos/1.0/container/item/' xmlns:G='http://ns.google.com/photos/1.0/camera/' "
        "G:MotionPhoto='1'><C:Directory><rdf:Seq><rdf:li><C:Item I:Semantic='Primary'/></rdf:li>"
        "<rdf:li><C:Item I:Semantic='GainMap' I:Length='7'/></rdf:li>"
        "<rdf:li><C:Item I:Semantic='MotionPhoto' I:Length='16'/></rdf:li></rdf:Seq></C:Directory>"
        "</rdf:Description></rdf:RDF></x:xmpmeta>";
    Photo(64, 32, 6);
    const QByteArray photo = Folder.Read("a.JPG");
    const QByteArray told = IEMakeJpegSegment(iejmAPP1, QByteArray("http://ns.adobe.com/xap/1.0/\0", 29) + xmp);
    const QString path = Folder.Write("b.jpg", photo.first(2) + told + photo.sliced(2) + photo + film);

    const TLosslessOptions upright = { .Transform = {}, .KeepOriginal = false };
    ASSERT_FALSE(IsAsWanted(path, upright));
    JpegLosslessTransformFile(path, upright);
    const QByteArray turned = Folder.Read("b.jpg");
    EXPECT_TRUE(turned.endsWith(film));
    EXPECT_EQ(TJpegLayout(turned).ImageEnd() + film.size(), turned.size());
    EXPECT_TRUE(turned.contains(">1</G:MotionPhoto>"));
    EXPECT_TRUE(turned.contains("'16'") && !turned.contains("GainMap"));
    EXPECT_TRUE(IsAsWanted(path, upright));
    EXPECT_FALSE(IsAsWanted(Folder.Write("c.jpg", "no picture"), upright));

    const TLosslessOptions cut = { .Transform = iejtCut, .Cut = { 0, 0, 16, 16 } };
    JpegLosslessTransformFile(path, cut);
    EXPECT_FALSE(Folder.Read("b_LosslessTransform.jpg").contains("ftyp"));
    EXPECT_FALSE(Folder.Read("b_LosslessTransform.jpg").contains("MotionPhoto"));
}

TEST_F(Lossless, ADamagedFileIsNotReplaced)
{
    Photo(64, 64);
    for (const QByteArray& content : { Folder.Read("a.JPG").chopped(300), QByteArray("no picture") }) {
        const QString path = Folder.Write("a.JPG", content);
        EXPECT_THROW(
            JpegLosslessTransformFile(path, { .Transform = iejtRotate90, .KeepOriginal = false }), std::runtime_error);
        EXPECT_EQ(Folder.Read("a.JPG"), content);
    }
    EXPECT_EQ(Folder.Names(), QStringList("a.JPG"));
}

using LosslessWindow = TMainFormTest;

TEST_F(LosslessWindow, ReplacesAResultUnaskedOnlyAsItWasWritten)
{
    constexpr char Result[] = "a_LosslessTransform.jpg";
    Frame.OpenImageFile(Write("a.jpg", NoisyPicture(64, 48)));
    WhenShown("Lossless Transform", [&](QDialog& dialog) {
        auto& transform = Control<QAbstractButton>(dialog, "TransformButton");
        transform.click();
        transform.click();
        EXPECT_EQ(Messages.Texts, QStringList());
        const QByteArray edited = Folder.Read(Result) + "by others";
        Folder.Write(Result, edited);
        transform.click();
        EXPECT_EQ(Messages.Texts.size(), 1);
        EXPECT_TRUE(Folder.Read(Result) == edited);
    });
    Run("LosslessTransform1");
    EXPECT_TRUE(QFile::exists(Folder.Path(Result)));
}

TEST_F(LosslessWindow, ShowsThePhotoUprightHoweverOthersReadIt)
{
    Frame.OpenImageFile(Write("a.jpg", NoisyPicture(64, 48), [](TIOParams& params) {
        params.EXIF_HasEXIFData = true;
        params.SetOrientation(6);
    }));
    for (const bool isDefault : { true, false }) {
        const QScopedValueRollback reading(IEIOParamDefaults().EnableAdjustOrientation, isDefault);
        WhenShown("Lossless Transform", [](QDialog& dialog) {
            EXPECT_EQ(Control<TZidarUdView>(dialog, "ZidarUdView1").CurrentBitmap().Width(), 48);
        });
        Run("LosslessTransform1");
    }
}

TEST_F(LosslessWindow, APhotoThatIsRenamedWhileItIsAskedStaysUntilTheNextClick)
{
    const QString path = Write("a.jpg", NoisyPicture(64, 48)), kept = Folder.Path("original.jpg");
    const QString next = Write("next.jpg", NoisyPicture(48, 32));
    const QByteArray own = Folder.Read("a.jpg"), other = Folder.Read("next.jpg");
    Frame.OpenImageFile(path);
    WhenShown("Lossless Transform", [&](QDialog& dialog) {
        Control<QAbstractButton>(dialog, "KeepOriginalCheckBox").click();
        auto& transform = Control<QAbstractButton>(dialog, "TransformButton");
        TOthers others;
        others.Act = [&] {
            ASSERT_TRUE(QFile::rename(path, kept) && QFile::rename(next, path));
            MovedFiles().Tell({ { path, kept } });
        };
        Messages.Answer = "Replace";
        transform.click();
        EXPECT_TRUE(Messages.Texts.last().contains("renamed")) << qPrintable(Messages.Texts.join('|'));
        EXPECT_TRUE(Folder.Read("original.jpg") == own);
        transform.click();
        EXPECT_TRUE(Messages.Texts.last().contains(kept)) << qPrintable(Messages.Texts.join('|'));
        EXPECT_TRUE(Folder.Read("original.jpg") != own);
    });
    Run("LosslessTransform1");
    EXPECT_TRUE(Folder.Read("a.jpg") == other);
}

} // namespace
