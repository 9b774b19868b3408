// What becomes of a photo's metadata when it is loaded, saved and rated.
#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/io/metadata/MetadataBlocks.h"
#include "imaging/io/metadata/XmpPacket.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/params/IptcFields.h"
#include "imaging/io/tiff/IfdWriter.h"
#include "imaging/io/tiff/TagsHandler.h"
#include "imaging/processing/geometry/Rotate.h"
#include "platform/Streams.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <csignal>
#include <sys/resource.h>

namespace {

class SavedMetadata : public testing::Test
{
protected:
    QTemporaryDir Folder;
    TZidarUdIO IO, Again;
    TIOParams& Params = IO.Params();

    void SetUp() override { ASSERT_TRUE(IO.IEBitmap()->Allocate(64, 32)); }
    QString Saved(const char* name)
    {
        const QString path = Folder.filePath(name);
        EXPECT_TRUE(IO.SaveToFile(path)) << name << IO.Error().toStdString();
        EXPECT_TRUE(Again.LoadFromFile(path)) << name;
        return path;
    }
};

} // namespace

TEST_F(SavedMetadata, AnOrientationStaysWithItsPhoto)
{
    Again.Params().SetEnableAdjustOrientation(false);
    Params.EXIF_HasEXIFData = true;
    Params.SetOrientation(6);
    const QString turned = Saved("turned.jpg");
    EXPECT_EQ(Again.IEBitmap()->Width(), 64);
    Saved("upright.bmp");
    EXPECT_EQ(Again.IEBitmap()->Width(), 32);
    EXPECT_EQ(Again.Params().TIFF_Orientation, 1);
    EXPECT_EQ(IO.IEBitmap()->Width(), 64);

    // The pixels were turned in memory: in the file only when they are saved.
    Params.SetEnableAdjustOrientation(true);
    ASSERT_TRUE(IO.LoadFromFile(turned));
    Params.EXIF_XPRating = 2;
    ASSERT_TRUE(IO.InjectJpegEXIF(turned));
    EXPECT_EQ(TIOParams(turned).EXIF_Orientation, 6);
    ASSERT_TRUE(IO.SaveToFile(turned) && IO.InjectJpegEXIF(turned));
    EXPECT_EQ(TIOParams(turned).EXIF_Orientation, 1);
}

TEST_F(SavedMetadata, TheThumbnailLiesAsAPhotoThatIsTurnedBack)
{
    Params.EXIF_HasEXIFData = true;
    Params.SetOrientation(6);
    Params.UpdateEXIFThumbnail(16, 16, rfTriangle, true);
    const QString path = Saved("a.jpg");
    Params.SetEnableAdjustOrientation(true);
    ASSERT_TRUE(IO.LoadFromFile(path));
    EXPECT_EQ(Params.EXIF_Bitmap->Width(), 8);
    IETurnBitmap(*IO.IEBitmap(), 1);
    Saved("a.jpg");
    EXPECT_GT(Again.Params().EXIF_Bitmap->Width(), Again.Params().EXIF_Bitmap->Height());
}

TEST_F(SavedMetadata, APhotoIsTurnedOnceInEveryFormatThatKeepsItsOrientation)
{
    Params.EXIF_HasEXIFData = true;
    Params.SetOrientation(6);
    Again.Params().SetEnableAdjustOrientation(true);
    for (const char* name : { "a.jpg", "a.tif", "a.png", "a.psd", "a.webp", "a.jxr", "a.jp2" }) {
        const QString path = Saved(name);
        EXPECT_EQ(Again.IEBitmap()->Width(), 32) << name;
        EXPECT_EQ(Again.Params().Width, 32) << name;
        EXPECT_EQ(Again.Params().EXIF_Orientation, 1) << name;
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        EXPECT_EQ(file.readAll().count("eXIf"), QByteArrayView(name) == "a.png") << name;
    }
}

TEST_F(SavedMetadata, WhatWasTransparentIsWhiteWhereNothingCanBe)
{
    TIEBitmap& picture = *IO.IEBitmap();
    ASSERT_TRUE(picture.Allocate(8, 8, ie24RGB, clBlack));
    picture.AlphaChannel().Fill(clBlack);
    picture.AlphaChannel().SetFull(false);
    for (const char* name : { "a.pcx", "a.ppm", "a.wbmp", "a.dcm", "a.jpg" }) {
        Saved(name);
        EXPECT_EQ(Again.IEBitmap()->GetPixels(4, 4).g, 255) << name;
    }
    EXPECT_TRUE(picture.HasAlphaChannel(true));
}

TEST_F(SavedMetadata, AProfileGoesOnlyWithItsKindOfColors)
{
    Params.InputICCProfile().Assign_AdobeRGB1998();
    const QByteArray rgb = Params.InputICCProfile().Raw();
    const QByteArray cmyk = QByteArray(rgb).replace(16, 4, "CMYK");
    for (const char* name : { "a.jpg", "a.webp", "a.jxr", "a.tif", "a.jp2" })
        for (const QByteArray& profile : { rgb, cmyk }) {
            Params.InputICCProfile().LoadFromBuffer(profile);
            Saved(name);
            EXPECT_EQ(Again.Params().InputICCProfile_Assigned(), profile == rgb) << name;
        }
}

TEST_F(SavedMetadata, AMakersBytesKeepTheirPlaceInFilesThatAreTiffThemselves)
{
    TIETIFFIFDWriter page(std::endian::big);
    page.WriteString(315, "A name to be removed");
    page.WriteSubIFD(34665).WriteArrayOfByte(37500, ttUndefined, "the note of an unknown maker");
    const QByteArray block = QByteArray("MM\0*\0\0\0\10", 8) + page.Layout(8) + "and what it points to";
    ASSERT_TRUE(IELoadEXIFFromBuffer(block, Params, false));
    ASSERT_TRUE(IO.IEBitmap()->Allocate(64, 32, ie24RGB, clWhite, 100));
    Params.EXIF_Artist.clear();
    Params.Lossless = true;
    for (const char* name : { "a.tif", "a.jxr" }) {
        QFile file(Saved(name));
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        const QByteArray bytes = file.readAll();
        EXPECT_EQ(bytes.indexOf("the note"), block.indexOf("the note")) << name;
        EXPECT_EQ(bytes.indexOf("and what"), block.indexOf("and what")) << name;
        EXPECT_FALSE(bytes.contains("A name")) << name;
        EXPECT_EQ(Again.Params().EXIF_MakerNote->Position(), block.indexOf("the note")) << name;
        EXPECT_EQ(Again.IEBitmap()->ToQImage(), IO.IEBitmap()->ToQImage()) << name;
    }
}

TEST_F(SavedMetadata, IptcGoesIntoXmpWhereItHasNoOtherPlace)
{
    TXmpPacket packet({});
    packet.Set({ Xmp::DublinCore, "title" }, TXmpKind::Alt, { "Old" });
    Params.XMP_Info = packet.Result();
    Params.IPTC_Info->AddStringItem(2, 5, "Title");
    for (const char* keyword : { "one", "t<o" })
        Params.IPTC_Info->AddStringItem(2, 25, keyword);
    for (const char* name : { "a.png", "a.jp2", "a.jxr", "a.webp" }) {
        Saved(name);
        const QByteArray& xmp = Again.Params().XMP_Info;
        EXPECT_TRUE(xmp.contains("<rdf:li>one</rdf:li><rdf:li>t&lt;o</rdf:li>")) << name;
        EXPECT_EQ(TXmpPacket(xmp).Texts({ Xmp::DublinCore, "title" }), QStringList("Old")) << name;
    }
}

TEST_F(SavedMetadata, WhatIsEditedIsTheSameInXmp)
{
    constexpr TXmpName Stars = { Xmp::Basic, "Rating" }, Caption = { Xmp::DublinCore, "description" },
                       Side = { Xmp::Tiff, "Orientation" };
    TXmpPacket packet({});
    packet.Set(Stars, TXmpKind::Text, { "3" });
    packet.Set(Caption, TXmpKind::Alt, { "Old" });
    packet.Set(Side, TXmpKind::Text, { "6" });
    Params.SetXMP_Info(packet.Result());
    Params.SetOrientation(6);
    Params.EXIF_HasEXIFData = true;
    ASSERT_TRUE(IO.IEBitmap()->Allocate(64, 32, ie24RGB, clWhite));
    const QString old = Saved("old.jpg");
    const auto texts = [&](TXmpName name) { return TXmpPacket(Again.Params().XMP_Info).Texts(name); };

    for (const char* name : { "a.jpg", "a.tif", "a.psd", "a.png", "a.jp2", "a.jxr", "a.webp" }) {
        ASSERT_TRUE(IO.LoadFromFile(old, false));
        IETurnUpright(*IO.IEBitmap(), Params);
        Params.EXIF_XPRating = 5;
        WriteIPTCField(*Params.IPTC_Info, 2, 120, "New");
        Saved(name);
        EXPECT_EQ(texts(Stars), QStringList("5")) << name;
        EXPECT_EQ(texts(Caption), QStringList("New")) << name;
        EXPECT_EQ(texts(Side), QStringList("1")) << name;
        ASSERT_TRUE(IO.LoadFromFile(old, false));
        Params.SetOrientationApplied(); // and turned back to how it lies in the file
        Saved(name);
        EXPECT_EQ(texts(Side), QStringList("1")) << name;
    }

    // Its pixels stay as they are.
    ASSERT_TRUE(IO.ParamsFromFile(old));
    Params.EXIF_XPRating = 5;
    ASSERT_TRUE(IO.InjectJpegEXIF(old, old));
    ASSERT_TRUE(Again.LoadFromFile(old, false));
    EXPECT_EQ(texts(Stars), QStringList("5"));
    EXPECT_EQ(texts(Caption), QStringList("Old"));
    EXPECT_EQ(texts(Side), QStringList("6"));
}

// As faxes have it.
TEST_F(SavedMetadata, TheResolutionTurnsWithThePicture)
{
    for (const char* name : { "a.tif", "a.png", "a.jpg" }) {
        Params.UpdateDpi(204, 98);
        ASSERT_TRUE(IO.IEBitmap()->Allocate(64, 32));
        IO.IEBitmap()->Change = {};
        const QString path = Saved(name);
        for (const int dpi : { 98, 204 }) {
            ASSERT_TRUE(IO.LoadFromFile(path));
            IETurnBitmap(*IO.IEBitmap(), 1);
            Saved(name);
            EXPECT_EQ(Again.Params().DpiX, dpi) << name;
            EXPECT_EQ(Again.Params().DpiY, 302 - dpi) << name;
        }
    }
}

TEST_F(SavedMetadata, XmpOfAnySizeFitsAJpegFile)
{
    Params.XMP_Info = "<x:xmpmeta>" + QByteArray(150000, 'x') + "</x:xmpmeta>";
    Saved("once.jpg");
    EXPECT_TRUE(Again.Params().XMP_Info == Params.XMP_Info);
    EXPECT_LT(QFileInfo(Saved("twice.jpg")).size(), 160000);
    Params.XMP_Info.clear();
    EXPECT_LT(QFileInfo(Saved("without.jpg")).size(), 5000);
}

TEST_F(SavedMetadata, Jpeg2000KeepsSixteenBitsOfColor)
{
    ASSERT_TRUE(IO.IEBitmap()->Allocate(8, 8, ie48RGB));
    const TRGB48 color = { 1, 0x1234, 0xFFFE };
    IO.IEBitmap()->Scanline<TRGB48>(3)[2] = color;
    Params.J2000_Rate = 1;
    Again.Params().NativePixelFormat = true;
    Saved("deep.jp2");
    ASSERT_EQ(Again.IEBitmap()->PixelFormat(), ie48RGB);
    EXPECT_EQ(Again.IEBitmap()->Scanline<TRGB48>(3)[2], color);
}

TEST_F(SavedMetadata, AFullDiskIsNamedAsTheReason)
{
    Params.XMP_Info = QByteArray(60000, 'x');
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    rlimit old;
    getrlimit(RLIMIT_FSIZE, &old);
    const rlimit limit { 50, old.rlim_max };
    for (const char* name : { "a.jpg", "a.png", "a.tif", "a.jp2", "a.bmp", "a.pdf" }) {
        setrlimit(RLIMIT_FSIZE, &limit);
        const bool saved = IO.SaveToFile(Folder.filePath(name));
        setrlimit(RLIMIT_FSIZE, &old);
        EXPECT_FALSE(saved);
        EXPECT_TRUE(IO.Error().contains(qt_error_string(EFBIG))) << name << IO.Error().toStdString();
    }
    std::signal(SIGXFSZ, handler);
}
