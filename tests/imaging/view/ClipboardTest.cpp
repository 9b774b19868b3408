#include "imaging/view/Clipboard.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/processing/engine/Proc.h"
#include "platform/Streams.h"
#include "tests/support/Colors.h"
#include "tests/support/Layers.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QScopedValueRollback>

namespace {

const QMimeData& OnClipboard()
{
    return *QGuiApplication::clipboard()->mimeData();
}

} // namespace

TEST(Clipboard, PicturesComeBackExactlyAndReachOtherPrograms)
{
    for (const TIEPixelFormat format : { ie1g, ie8p, ie24RGB, ie48RGB, ie32RGB }) {
        TIEBitmap picture = NoisyPicture(13, 7, format, true), back;
        ASSERT_TRUE(TZidarUdProc(picture).CopyToClipboard());
        ASSERT_TRUE(TZidarUdProc(back).PasteFromClipboard());
        EXPECT_TRUE(SamePicture(back, picture));
        EXPECT_EQ(QImage::fromData(OnClipboard().data("image/png"), "PNG").size(), QSize(13, 7));
        EXPECT_EQ(QImage::fromData(OnClipboard().data("image/bmp"), "BMP").size(), QSize(13, 7));
    }
    const QScopedValueRollback setting(IEGlobalSettings().ClipboardCopyFormats, uint8_t(0));
    TIEBitmap picture = NoisyPicture(13, 7), back, dot(1, 1);
    ASSERT_TRUE(TZidarUdProc(picture).CopyToClipboard());
    EXPECT_FALSE(TZidarUdProc(dot).CopyToClipboard());
    EXPECT_EQ(OnClipboard().formats(), QStringList("image/bmp"));
    ASSERT_TRUE(IEGetClipboardBitmap(back));
    EXPECT_TRUE(SamePicture(back, picture));
}

TEST(Clipboard, AManagerKeepsTheSmallestFileOfALargePicture)
{
    const auto kept = [] { return dynamic_cast<const TIELazyMimeData&>(OnClipboard()).FormatsToKeep(); };
    ASSERT_TRUE(IECopyBitmapToClipboard(TIEBitmap(13, 7)));
    EXPECT_EQ(kept(), (QStringList { "image/png", IERawClipboardFormat, "image/bmp" }));
    ASSERT_TRUE(IECopyBitmapToClipboard(TIEBitmap(3000, 2000)));
    EXPECT_EQ(kept(), QStringList("image/png"));
}

TEST(Clipboard, OtherProgramsMayOfferAnyTypeThatWeRead)
{
    TIEBitmap picture = NoisyPicture(13, 7);
    for (const auto& [format, fileType] : { std::pair("image/tiff", ioTIFF), { "image/x-MS-bmp", ioBMP } }) {
        TIEMemoryStream file;
        ASSERT_TRUE(TZidarUdIO(picture).SaveToStream(file, fileType));
        auto* data = new QMimeData;
        data->setData("image/x-unheard-of", "?");
        QGuiApplication::clipboard()->setMimeData(data);
        EXPECT_FALSE(IEClipboardHasBitmap());
        data->setData(format, file.data());
        TIEBitmap back;
        EXPECT_TRUE(IEClipboardHasBitmap() && IEGetClipboardBitmap(back)) << format;
        EXPECT_TRUE(SamePicture(back, picture));
    }
}

TEST(Clipboard, ScansKeepTheirResolution)
{
    constexpr QSize Fax(204, 98);
    TIEBitmap picture(13, 7);
    ASSERT_TRUE(IECopyBitmapToClipboard(picture));
    EXPECT_TRUE(IEClipboardResolution().isEmpty());
    for (const bool includeRaw : { true, false }) {
        ASSERT_TRUE(IECopyBitmapToClipboard(picture, includeRaw, true, {}, {}, clWhite, Fax));
        EXPECT_EQ(IEClipboardResolution(), Fax);
    }
}

TEST(Clipboard, ColorsLookTheSameWhereverTheyArePasted)
{
    constexpr int Red = 45, RedInAdobeRGB = 100;
    TIEBitmap picture(13, 7), plain, back;
    picture.Fill(IEMakeColor(RedInAdobeRGB, 200, 60));
    picture.ColorProfile = std::make_shared<TIEICC>();
    picture.ColorProfile->Assign_AdobeRGB1998();
    ASSERT_TRUE(TZidarUdProc(picture).CopyToClipboard());
    EXPECT_LT(qRed(QImage::fromData(OnClipboard().data("image/png"), "PNG").pixel(5, 5)), Red);
    ASSERT_TRUE(IEGetClipboardBitmap(back));
    EXPECT_TRUE(SamePicture(back, picture));
    EXPECT_TRUE(back.ColorProfile);
    ASSERT_TRUE(IEGetClipboardBitmap(back, &plain));
    EXPECT_LT(back.GetPixels(5, 5).r, Red);
    ASSERT_TRUE(IEGetClipboardBitmap(back, &picture));
    EXPECT_TRUE(SamePicture(back, picture));
}

TEST(Clipboard, AMetafileIsPastedOnWhite)
{
    QFile file(qEnvironmentVariable("SAMPLE_IMAGES") + "/metafile/SimpleEMF_windows.emf");
    if (!file.open(QIODevice::ReadOnly))
        GTEST_SKIP() << "SAMPLE_IMAGES names no folder with such a file";
    auto* data = new QMimeData;
    data->setData("image/x-emf", file.readAll());
    QGuiApplication::clipboard()->setMimeData(data);
    TIEBitmap picture;
    ASSERT_TRUE(TZidarUdProc(picture).PasteFromClipboard());
    EXPECT_FALSE(picture.HasAlphaChannel(true));
    EXPECT_EQ(TRGB2TColor(picture.GetPixels(picture.Width() - 1, picture.Height() - 1)), clWhite);
}

TEST(Clipboard, WhatIsDamagedChangesNothing)
{
    auto* data = new QMimeData;
    data->setData(IERawClipboardFormat, "TIEBITMAPRAW");
    data->setData("image/png", "\x89PNG");
    QGuiApplication::clipboard()->setMimeData(data);
    TIEView view;
    EXPECT_TRUE(view.CurrentBitmap().Allocate(4, 4, ie24RGB, Red));
    EXPECT_FALSE(view.Proc().PasteFromClipboard());
    EXPECT_FALSE(view.Proc().CanUndo());
    EXPECT_EQ(view.CurrentBitmap().GetPixels(3, 3), TColor2TRGB(Red));
}

TEST(Clipboard, Selections)
{
    TIEView view;
    EXPECT_TRUE(view.CurrentBitmap().Allocate(200, 200, ie24RGB, Red));
    view.SetBackground(Green);
    view.SelectEllipse(0, 0, 199, 199);
    ASSERT_TRUE(view.Proc().CutToClipboard(iecpAuto, true));
    EXPECT_EQ(view.Proc().UndoCaption(0), "Cut Selection");
    EXPECT_EQ(view.CurrentBitmap().GetPixels(100, 100), TColor2TRGB(Green));
    EXPECT_EQ(AlphaAt(view.CurrentBitmap(), 100, 100), 0);
    EXPECT_EQ(view.CurrentBitmap().GetPixels(2, 2), TColor2TRGB(Red));
    EXPECT_EQ(AlphaAt(view.CurrentBitmap(), 2, 2), 255);

    for (const bool keepAspect : { true, false }) {
        TIEView target;
        EXPECT_TRUE(target.CurrentBitmap().Allocate(150, 100, ie24RGB, clWhite));
        target.Select(10, 20, 109, 69);
        ASSERT_TRUE(target.Proc().PasteFromClipboard(iecpAuto, true, keepAspect));
        EXPECT_EQ(target.CurrentBitmap().AutoCrop(0, false), QRect(10, 20, keepAspect ? 50 : 100, 50));
        EXPECT_EQ(target.CurrentBitmap().GetPixels(10, 20), TColor2TRGB(clWhite)); // outside of the ellipse
        EXPECT_EQ(target.Proc().GetUndoInfo(0).Operation, keepAspect ? 88 : 89);
        ASSERT_TRUE(target.Proc().PointPasteFromClip(-100, -100));
        EXPECT_EQ(target.CurrentBitmap().GetPixels(0, 0), TColor2TRGB(Red));
    }
}

TEST(Clipboard, Layers)
{
    TIEView view, target;
    AddAllKindsOfLayers(view);
    target.CurrentBitmap() = view.BackgroundBitmap();
    const TIEBitmap whole = Merged(view);
    view.LayersSelectAll();
    view.SetLayersCurrent(5);
    view.LayerOptions |= loPreventLayerDelete;
    ASSERT_TRUE(view.Proc().CutToClipboard());
    EXPECT_EQ(view.LayersCount(), 7);
    view.LayerOptions = loAutoUndoChangesByUser;
    ASSERT_TRUE(view.Proc().CutToClipboard());
    EXPECT_EQ(view.LayersCount(), 1);
    EXPECT_EQ(OnClipboard().text(), "Two lines of text");
    EXPECT_TRUE(IEClipboardHasBitmap());

    ASSERT_TRUE(target.Proc().PasteFromClipboard());
    EXPECT_TRUE(SamePicture(Merged(target), whole));
    target.Proc().Undo();
    EXPECT_EQ(target.LayersCount(), 1);

    QGuiApplication::clipboard()->setImage(whole.ToQImage().copy());
    ASSERT_TRUE(target.Proc().PasteFromClipboard(iecpLayer));
    EXPECT_TRUE(SamePicture(*target.Layer(1).Bitmap(), whole));
}

TEST(Clipboard, WhatWasCopiedStaysWhateverBecomesOfTheLayer)
{
    TIEView view;
    view.CurrentBitmap() = NoisyPicture(100, 60);
    view.Select(10, 10, 49, 39);
    ASSERT_EQ(view.LayersCreateFromSelection(), 1);
    view.LayersSelect(1);
    const TIEBitmap copied = *view.Layer(1).Bitmap();
    ASSERT_TRUE(view.Proc().CopyToClipboard(iecpLayer));
    view.Layer(1).Bitmap()->Fill(Red);
    view.LayersRemove(1);
    TIEBitmap picture;
    ASSERT_TRUE(IEGetClipboardBitmap(picture));
    EXPECT_TRUE(SamePicture(picture, copied));
    ASSERT_TRUE(view.Proc().PasteFromClipboard(iecpLayer));
    EXPECT_TRUE(SamePicture(*view.Layer(1).Bitmap(), copied));
}

TEST(Clipboard, SeveralLayersGoTogetherAndArriveWhereTheyAreSeen)
{
    TIEView view, smaller;
    view.CurrentBitmap() = NoisyPicture(100, 60);
    smaller.CurrentBitmap() = NoisyPicture(8, 8);
    view.LayersAddEx(ielkShape, { 10, 10, 20, 20 });
    view.LayersAddEx(ielkShape, { 50, 30, 20, 20 });
    view.LayersSelectAll();
    ASSERT_TRUE(view.Proc().CopyToClipboard(iecpLayer));
    TIEBitmap picture;
    ASSERT_TRUE(IEGetClipboardBitmap(picture));
    EXPECT_GE(picture.Width(), 60);
    EXPECT_GE(picture.Height(), 40);
    ASSERT_TRUE(smaller.Proc().PasteFromClipboard(iecpLayer));
    EXPECT_TRUE((smaller.Layer(1).Rect() | smaller.Layer(2).Rect()).intersects(QRectF(0, 0, 8, 8)));
}
