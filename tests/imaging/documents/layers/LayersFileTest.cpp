#include "imaging/documents/layers/LayersFile.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/icc/IccProfile.h"
#include "platform/Streams.h"
#include "tests/support/Layers.h"

#include <QTemporaryDir>

namespace {

QByteArray Saved(const TIEView& view, int compression = IENRaw, int version = -1)
{
    TIEMemoryStream stream;
    view.LayersSaveToStream(stream, compression, false, false, false, false, {}, version);
    return stream.data();
}

bool Load(TIEView& view, const QByteArray& file, bool append = false)
{
    TIEBlockStream stream(file);
    return view.LayersLoadFromStream(stream, append);
}

QByteArray RecordOf(const TIELayer& layer, const TIELayerRecordOptions& options)
{
    TIEMemoryStream stream;
    IEWriteLayerRecord(stream, layer, options);
    return stream.data();
}

QByteArray Int32(int value)
{
    QByteArray bytes(4, 0);
    IEStoreLE32(bytes.data(), uint32_t(value));
    return bytes;
}

std::string FailureOf(const QByteArray& file)
{
    try {
        TIEView view;
        Load(view, file);
    } catch (const EIEException& error) {
        return error.what();
    }
    return {};
}

constexpr int FirstRecord = 25 + 8 + 4 + 2; // without description and thumbnail

} // namespace

TEST(LayersFile, AllKindsComeBackInEveryVersion)
{
    TIEView view;
    AddAllKindsOfLayers(view);
    for (const int version : { 9010, 9500, 10000, 10101, 10310, 11450, 13000, 13500, 15000 }) {
        SCOPED_TRACE(version);
        const QByteArray file = Saved(view, version % 1000 ? IENZlib : IENRaw, version);
        TIEView back;
        ASSERT_TRUE(Load(back, file));
        ASSERT_EQ(back.LayersCount(), 7);
        EXPECT_EQ(back.LayersCurrent(), 0);
        EXPECT_EQ(back.Layer(2).Name, view.Layer(2).Name);
        EXPECT_EQ(back.Layer(2).Guid, view.Layer(2).Guid);
        EXPECT_LE(MeanDifference(Merged(back).ToQImage(), Merged(view).ToQImage()), version < 13500 ? 0.1 : 0);
        for (int i = 0; i < 7 && version == 15000; ++i) {
            back.Layer(i).Selected = view.Layer(i).Selected;
            EXPECT_TRUE(static_cast<TIELayerProperties&>(back.Layer(i)) == view.Layer(i)) << i;
            EXPECT_TRUE(back.Layer(i).HasSameContent(view.Layer(i))) << i;
        }
    }
}

TEST(LayersFile, FieldsStandWhereOtherReadersExpectThem)
{
    TIEShapeLayer shape;
    shape.SetRect({ -3.7, 4.9, 2.5, 3.5 });
    shape.Shape = iesPan;
    const QByteArray record = RecordOf(shape, {});
    EXPECT_EQ(record.size(), 170 + 2 * 32 + 22 + 2 + 1 + 8 + 9);
    EXPECT_EQ(record.left(12), Int32(int(record.size())) + Int32(15000) + Int32(1));
    EXPECT_EQ(record.mid(28, 8), Int32(2) + Int32(4));
    EXPECT_EQ(record.mid(59, 8), Int32(-3) + Int32(4));
    const QByteArray old = RecordOf(shape, { .Version = 9500 });
    EXPECT_EQ(old.right(2 * 24 + 6).at(0), 8); // no gradient
    EXPECT_EQ(old.right(5).at(0), iesRectangle);
}

TEST(LayersFile, CompressionFollowsTheAlpha)
{
    TIEBitmap bitmap = NoisyPicture(1, 9);
    bitmap.AlphaChannel();
    EXPECT_EQ(IENEffectiveCompression(10008, bitmap), ioJPEG);
    EXPECT_EQ(IENEffectiveCompression(ioTIFF, bitmap), IENZlib);
    bitmap.AlphaFillRect(0, 0, 0, 0, 0);
    EXPECT_EQ(IENEffectiveCompression(9998, bitmap), IENRaw);

    TIEView view, back;
    view.CurrentBitmap() = bitmap;
    TIEImageLayer& mask = AddPlainLayer(view, { 0, 0, 8, 8 }, 0x808080);
    mask.Bitmap()->SetPixelFormat(ie8g);
    mask.IsMask = true;
    mask.MaskOutside = 255;
    const QByteArray file = Saved(view, 10008);
    EXPECT_TRUE(file.contains("\x89PNG") && file.contains("JFIF"));
    ASSERT_TRUE(Load(back, file));
    EXPECT_TRUE(SamePicture(back.CurrentBitmap(), bitmap));
    EXPECT_EQ(back.Layer(1).Bitmap()->PixelFormat(), ie8g);
    EXPECT_EQ(back.Layer(1).MaskOutside, 255);
}

TEST(LayersFile, DamageIsNamed)
{
    TIEView view;
    AddAllKindsOfLayers(view);
    EXPECT_TRUE(view.Layer(0).Bitmap()->Allocate(2, 2));
    EXPECT_TRUE(view.Layer(1).Bitmap()->Allocate(2, 2));
    const QByteArray file = Saved(view);
    const auto with = [&](int offset, int value) {
        return QByteArray(file).replace(FirstRecord + offset, 4, Int32(value));
    };
    EXPECT_EQ(FailureOf(with(4, 15001)), "Unsupported IEN file version. Update software to newer version");
    EXPECT_EQ(FailureOf(with(4, 6399)), "File stream is corrupt");
    EXPECT_EQ(FailureOf(with(8, 6)), "Error loading layer properties. File may be corrupt");
    EXPECT_EQ(FailureOf(with(86, INT32_MAX)), "File stream is corrupt"); // the size of the user's data
    for (qsizetype size = 25; size < file.size(); size += 13)
        EXPECT_EQ(FailureOf(file.left(size)), "File stream is corrupt") << size;
    EXPECT_FALSE(Load(view, "X" + file));
    EXPECT_EQ(view.LayersCount(), 7);
}

TEST(LayersFile, FirstRecordOfAnotherKindAndAppending)
{
    TIEView view, back;
    AddAllKindsOfLayers(view);
    view.LayersSelect(2);
    TIEMemoryStream one;
    view.LayersSaveToStream(one, IENRaw, true);
    ASSERT_TRUE(Load(back, one.data()));
    EXPECT_EQ(back.LayersCount(), 1);
    EXPECT_EQ(back.Layer(0).Kind(), ielkShape);
    EXPECT_TRUE(back.CurrentBitmap().IsEmpty());
    EXPECT_FALSE(Merged(back).IsEmpty());
    ASSERT_TRUE(Load(view, one.data(), true));
    EXPECT_EQ(view.LayersCurrent(), 7);
    EXPECT_NE(view.LayerId(7), view.LayerId(2));
    EXPECT_EQ(view.LayersSelCount(), 1);
}

TEST(LayersFile, OldestRecords)
{
    TIEMemoryStream raw;
    const TIEBitmap pixels = NoisyPicture(3, 2);
    ASSERT_TRUE(pixels.SaveRaw(raw));
    QByteArray file = "DAZOVIDUZEZOD" + Int32(3) + Int32(IENRaw) + Int32(1) + "\1\1" + Int32(200) + Int32(0) + Int32(0)
        + QByteArray(2 + 11, 0) + char(ielAdd) + Int32(6) + Int32(4) + QByteArray(2, 0) + Int32(2) + "\xC4x" + Int32(0)
        + '\0';
    file += Int32(int(file.size()) + 8) + Int32(0) + Int32(int(raw.size())) + raw.data();
    TIEView view;
    ASSERT_TRUE(view.IO().LoadFromBuffer(file));
    EXPECT_TRUE(SamePicture(view.CurrentBitmap(), pixels));
    EXPECT_EQ(view.Layer(0).Name, QStringLiteral("Äx"));
    EXPECT_EQ(view.Layer(0).Operation, ielAdd);
    EXPECT_EQ(view.Layer(0).Width(), 6);
    EXPECT_EQ(view.IO().Params().Width, 3);
}

TEST(LayersFile, ThroughTheHub)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("layers.ien"), other = folder.filePath("other.ien");
    TIEView view;
    AddAllKindsOfLayers(view);
    view.Layer(0).Bitmap()->Resize(400, 300, clWhite);
    view.IO().Params().IEN_Description = "Six kinds";
    view.IO().Params().IEN_SaveAsVersion = 9009;
    ASSERT_TRUE(view.IO().SaveToFile(path));
    EXPECT_EQ(view.LayersCurrent(), 6);

    TZidarUdIO plain;
    ASSERT_TRUE(plain.ParamsFromFile(path));
    EXPECT_EQ(plain.Params().IEN_Version, 15000);
    EXPECT_EQ(plain.Params().IEN_LayerCount, 7);
    EXPECT_EQ(plain.Params().IEN_Description, "Six kinds");
    EXPECT_EQ(plain.Params().Width, 400);
    ASSERT_TRUE(plain.LoadFromFile(path));
    EXPECT_TRUE(SamePicture(*plain.IEBitmap(), Merged(view)));
    ASSERT_TRUE(plain.SaveToFile(other));
    plain.Params().IEN_GetThumbnail = true;
    ASSERT_TRUE(plain.LoadFromFile(path));
    EXPECT_EQ(plain.IEBitmap()->Height(), 250);

    TIEView back;
    ASSERT_TRUE(back.IO().LoadFromFile(path));
    ASSERT_TRUE(back.IO().LoadFromFileIEN(other, true));
    EXPECT_EQ(back.LayersCount(), 8);
    EXPECT_EQ(back.IO().Params().Filename, path);
    EXPECT_FALSE(back.IO().LoadFromBuffer("not a layered file, nor anything else", ioIEN));
    EXPECT_EQ(back.LayersCount(), 8);

    view.IO().Params().IEN_StoreBackground = false;
    ASSERT_TRUE(view.IO().SaveToFileIEN(other, true));
    ASSERT_TRUE(back.IO().LoadFromFile(other));
    EXPECT_EQ(back.LayersCount(), 2);
    EXPECT_EQ(back.CurrentBitmap().Width(), 400);
    ASSERT_TRUE(plain.LoadFromFile(other));
}

TEST(LayersFile, KeepsWhatThePhotoTells)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("photo.ien");
    TIEView view;
    AddAllKindsOfLayers(view);
    TIOParams& params = view.IO().Params();
    params.EXIF_HasEXIFData = true;
    params.EXIF_Artist = "Somebody";
    params.EXIF_GPSVersionID = "2.2.0.0";
    params.EXIF_GPSLatitudeDegrees = 47;
    params.IPTC_Info->AddStringItem(2, 105, "A headline");
    params.XMP_Info = "<x:xmpmeta/>";
    params.InputICCProfile().Assign_AdobeRGB1998();
    params.UpdateDpi(300, 300);
    ASSERT_TRUE(view.IO().SaveToFile(path));

    TIEView back;
    ASSERT_TRUE(back.IO().LoadFromFile(path));
    const TIOParams& read = back.IO().Params();
    EXPECT_EQ(read.EXIF_Artist, "Somebody");
    EXPECT_EQ(read.EXIF_GPSLatitudeDegrees, 47);
    EXPECT_EQ(read.IPTC_Info->StringItem(read.IPTC_Info->IndexOf(2, 105)), "A headline");
    EXPECT_EQ(read.XMP_Info, "<x:xmpmeta/>");
    EXPECT_EQ(read.DpiX, 300);
    ASSERT_TRUE(back.Layer(0).Bitmap()->ColorProfile);
    EXPECT_EQ(back.Layer(0).Bitmap()->ColorProfile->Raw(), params.InputICCProfile().Raw());
}
