#include "tests/support/Codecs.h"
#include "tests/support/Pictures.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/codecs/packbits/PackBits.h"
#include "imaging/codecs/psd/PsdCodec.h"
#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/icc/IccProfile.h"
#include "platform/ByteReader.h"

#include <gtest/gtest.h>

namespace {

QByteArray Packed(const QByteArray& row)
{
    QByteArray packed;
    IEPackBits({ reinterpret_cast<const uint8_t*>(row.constData()), size_t(row.size()) }, packed);
    return packed;
}

QByteArray WriteLayers(const TIEBitmap& merged, TIOParams& params, const TIELayerList& layers)
{
    QBuffer stream;
    stream.open(QIODevice::ReadWrite);
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    WritePSDLayers(stream, merged, params, progress, layers);
    return aborting ? QByteArray() : stream.data();
}

TIELayerList ReadLayers(QByteArray file, TIOParams& params)
{
    QBuffer stream(&file);
    stream.open(QIODevice::ReadOnly);
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    TIELayerList layers;
    TIEBitmap bitmap;
    ReadPSDLayers(stream, bitmap, params, progress, layers);
    return aborting ? TIELayerList() : std::move(layers);
}

TIEBitmap WithAlpha(TIEBitmap bitmap)
{
    for (int y = 0; y < bitmap.Height(); ++y)
        for (int x = 0; x < bitmap.Width(); ++x)
            bitmap.AlphaChannel().Scanline(y)[x] = uint8_t(x < 3 ? 0 : 255);
    bitmap.AlphaChannel().SetFull(false);
    return bitmap;
}

} // namespace

TEST(PackBits, RunsAsOthersExpect)
{
    EXPECT_EQ(Packed(QByteArray(10, 'a')),
        "\xF7"
        "a");
    EXPECT_EQ(Packed("\1\2\3"), "\2\1\2\3");
    EXPECT_EQ(Packed("aaab"), "\3aaab");
    EXPECT_EQ(Packed("xaaaa" + QByteArray(130, 'b')),
        QByteArray("\0x\xFD"
                   "a\x81"
                   "b\1bb",
            9));
    uint8_t row[4] = {};
    EXPECT_EQ(IEUnpackBits("\x81z", row), 4u); // cut at the row's end
    EXPECT_EQ(IEUnpackBits("\x05xy", row), 2u);
}

TEST(PsdWriter, EveryFormatComesBack)
{
    for (const bool isLarge : { false, true })
        for (const TIEPixelFormat format : { ie1g, ie8p, ie8g, ie16g, ie24RGB, ieCMYK, ie48RGB, ieCIELab, ie32RGB }) {
            SCOPED_TRACE(IEPixelFormatName(format));
            TIEBitmap source = Rainbow(21, 9), back;
            source.SetPixelFormat(format);
            TIOParams params, read;
            params.PSD_LargeDocumentFormat = isLarge;
            params.DpiX = params.DpiY = 300;
            read.NativePixelFormat = true;
            const QByteArray file = WriteWith(WritePSDStream, source, params);
            EXPECT_EQ(file[5], isLarge ? 2 : 1);
            ASSERT_TRUE(ReadWith(ReadPSDStream, file, back, read));
            EXPECT_EQ(back.PixelFormat(), format == ie32RGB ? ie24RGB : format);
            EXPECT_EQ(CountDifferent(source, back), 0);
            EXPECT_EQ(read.DpiX, 300);
        }
    TIEBitmap floats = Rainbow(5, 5);
    floats.SetPixelFormat(ie32f);
    TIOParams params;
    EXPECT_TRUE(WriteWith(WritePSDStream, floats, params).isEmpty());
}

TEST(PsdWriter, TransparencyComesBack)
{
    for (const TIEPixelFormat format : { ie1g, ie8p, ie8g, ie24RGB, ie32RGB, ieCMYK, ie48RGB }) {
        SCOPED_TRACE(IEPixelFormatName(format));
        TIEBitmap source = Rainbow(21, 9), back;
        source.SetPixelFormat(format);
        source = WithAlpha(std::move(source));
        if (format == ie32RGB)
            source.SynchronizeRGBA(false);
        TIOParams params, read;
        read.NativePixelFormat = true;
        ASSERT_TRUE(ReadWith(ReadPSDStream, WriteWith(WritePSDStream, source, params), back, read));
        ASSERT_TRUE(back.HasAlphaChannel(true));
        for (int x = 0; x < 21; ++x)
            EXPECT_EQ(back.AlphaChannelOpt()->Scanline(4)[x], x < 3 ? 0 : 255);
        for (int x = 3; x < 21; ++x)
            EXPECT_EQ(back.GetPixels(x, 4), source.GetPixels(x, 4));
    }
}

TEST(PsdWriter, PaletteWithOneTransparentColour)
{
    TIEBitmap source(4, 1, ie8p), back;
    source.SetPalette(std::vector<TRGB> { { 1, 2, 3 }, { 4, 5, 6 } });
    source.Scanline(0)[2] = 1;
    source.AlphaChannel().Scanline(0)[2] = 0;
    source.AlphaChannel().SetFull(false);
    TIOParams params;
    params.NativePixelFormat = true;
    ASSERT_TRUE(ReadWith(ReadPSDStream, WriteWith(WritePSDStream, source, params), back, params));
    EXPECT_EQ(back.PixelFormat(), ie8p);
    EXPECT_EQ(CountDifferent(source, back), 0);
}

TEST(PsdWriter, MetadataAndProfileComeBack)
{
    TIOParams params, back;
    params.XMP_Info = "<x:xmpmeta/>";
    params.IPTC_Info->AddStringItem(2, 5, QStringLiteral("Title"));
    params.EXIF_HasEXIFData = true;
    params.EXIF_Model = "Camera";
    params.EXIF_Bitmap = std::make_unique<TIEBitmap>(Rainbow(16, 8));
    params.InputICCProfile().Assign_AdobeRGB1998();
    const TIEBitmap source = Rainbow(32, 16);
    TIEBitmap bitmap;
    const QByteArray file = WriteWith(WritePSDStream, source, params);
    ASSERT_TRUE(ReadWith(ReadPSDStream, file, bitmap, back));
    EXPECT_EQ(back.XMP_Info, params.XMP_Info);
    EXPECT_EQ(back.IPTC_Info->StringItem(back.IPTC_Info->IndexOf(2, 5)), QStringLiteral("Title"));
    EXPECT_EQ(back.EXIF_Model, params.EXIF_Model);
    ASSERT_TRUE(back.EXIF_Bitmap);
    EXPECT_EQ(back.EXIF_Bitmap->Width(), 16);
    EXPECT_EQ(back.InputICCProfile().Raw(), params.InputICCProfile().Raw());
    ASSERT_TRUE(bitmap.ColorProfile);
    EXPECT_EQ(CountDifferent(source, bitmap), 0);

    back.EnableCMS = true;
    EXPECT_TRUE(ReadWith(ReadPSDStream, file, bitmap, back));
    EXPECT_FALSE(bitmap.ColorProfile);
    EXPECT_GT(CountDifferent(source, bitmap), 100);

    back.GetThumbnail = true;
    ASSERT_TRUE(ReadWith(ReadPSDStream, file, bitmap, back));
    EXPECT_EQ(bitmap.Width(), 16);
    EXPECT_EQ(back.Width, 32);
}

TEST(PsdWriter, Layers)
{
    TIELayerList layers;
    layers.push_back(std::make_unique<TIEImageLayer>(Rainbow(20, 10)));
    layers.push_back(std::make_unique<TIEImageLayer>(WithAlpha(Rainbow(7, 5))));
    TIELayer& second = *layers.back();
    second.Name = QStringLiteral("Ebene \u03B1");
    second.PosX = -2;
    second.PosY = 3;
    second.Operation = ielScreen;
    second.Opacity = 0.2;
    second.Visible = false;
    layers.push_back(std::make_unique<TIEImageLayer>(TIEBitmap(3, 2, ie8g)));
    TIELayer& mask = *layers.back();
    mask.Bitmap()->Scanline(1)[2] = 77;
    mask.IsMask = true;
    mask.MaskOutside = 255;
    mask.PosX = 1;
    TIEBitmap colorful = Rainbow(6, 6);
    colorful.SetPixelFormat(ie32RGB);
    layers.push_back(std::make_unique<TIEImageLayer>(colorful));
    layers.back()->ResizedWidth = layers.back()->ResizedHeight = 12;

    for (const TIEPixelFormat format : { ie24RGB, ie48RGB })
        for (const bool isLarge : { false, true }) {
            TIOParams params;
            params.PSD_LargeDocumentFormat = isLarge;
            params.NativePixelFormat = true;
            const TIEBitmap merged = IEMergeLayers(layers, 20, 10, format);
            const QByteArray file = WriteLayers(merged, params, layers);
            const TIELayerList back = ReadLayers(file, params);
            ASSERT_EQ(back.size(), 4u);
            EXPECT_EQ(CountDifferent(*back[0]->Bitmap(), *layers[0]->Bitmap()), 0);
            EXPECT_EQ(back[1]->Name, second.Name);
            EXPECT_EQ(back[3]->Name, "Layer 3"); // as it is called in lists
            EXPECT_EQ(back[1]->PosX, -2);
            EXPECT_EQ(back[1]->PosY, 3);
            EXPECT_EQ(back[1]->Operation, ielScreen);
            EXPECT_DOUBLE_EQ(back[1]->Opacity, 0.2);
            EXPECT_FALSE(back[1]->Visible);
            EXPECT_EQ(CountDifferent(*back[1]->Bitmap(), *second.Bitmap()), 0);
            EXPECT_TRUE(back[2]->IsMask);
            EXPECT_EQ(back[2]->MaskOutside, 255);
            EXPECT_EQ(back[2]->PosX, 1);
            EXPECT_EQ(back[2]->Bitmap()->Scanline(1)[2], 77);
            EXPECT_EQ(back[3]->Width(), 12);
            EXPECT_EQ(back[3]->Bitmap()->GetPixels(11, 11), colorful.GetPixels(5, 5));

            TIEBitmap whole;
            ASSERT_TRUE(ReadWith(ReadPSDStream, file, whole, params));
            EXPECT_EQ(CountDifferent(whole, merged), 0);
        }
    EXPECT_EQ(layers.back()->Bitmap()->PixelFormat(), ie32RGB); // the caller's layers stay as they are
    EXPECT_EQ(layers.back()->Bitmap()->Width(), 6);
}

TEST(PsdWriter, RecordsAreLaidOutAsOthersExpect)
{
    TIELayerList layers;
    layers.push_back(std::make_unique<TIEImageLayer>(Rainbow(2, 1)));
    layers.back()->Name = QStringLiteral("ab");
    TIOParams params;
    const QByteArray file = WriteLayers(Rainbow(2, 1), params, layers);
    const qsizetype record = file.indexOf("8BIMnorm");
    ASSERT_GT(record, 0);
    EXPECT_EQ(file.mid(record + 8, 4), QByteArray("\xFF\0\0\0", 4));
    EXPECT_EQ(file.mid(record + 12, 16),
        QByteArray("\0\0\0\x0C"
                   "\0\0\0\0"
                   "\0\0\0\0"
                   "\2ab\1",
            16));
    EXPECT_EQ(IELoadBE16(file.constData() + record - 4 * 6 - 2), 4); // channels: -1, 0, 1, 2
    EXPECT_EQ(int16_t(IELoadBE16(file.constData() + record - 4 * 6)), -1);
}

TEST(PsdWriter, LayersThatWereTurnedWithThePictureLoseNothing)
{
    TIELayerList layers;
    layers.push_back(std::make_unique<TIEImageLayer>(Rainbow(20, 10)));
    layers.push_back(std::make_unique<TIEImageLayer>(Rainbow(7, 5)));
    layers[1]->PosX = layers[1]->PosY = 2;
    layers[1]->Flip = fdHorizontal;
    layers[1]->SetRotation(90);
    EXPECT_TRUE(IEPSDKeepsLayers(layers));
    TIOParams params;
    const TIEBitmap merged = IEMergeLayers(layers);
    EXPECT_TRUE(SamePicture(IEMergeLayers(ReadLayers(WriteLayers(merged, params, layers), params)), merged));
    layers[1]->PosX += 0.5; // between pixels
    EXPECT_FALSE(IEPSDKeepsLayers(layers));
    layers[1]->PosX = 2;
    layers[1]->SetRotation(45);
    EXPECT_FALSE(IEPSDKeepsLayers(layers));
}

TEST(PsdWriter, LayersStayLayersWhereTheBackgroundCropsThemOrNot)
{
    TIELayerList layers;
    layers.push_back(std::make_unique<TIEImageLayer>(Rainbow(20, 10)));
    layers.push_back(std::make_unique<TIEImageLayer>(Rainbow(7, 5)));
    layers[1]->Cropped = false;
    layers[1]->Operation = ielColor; // as it is mixed here
    EXPECT_TRUE(IEPSDKeepsLayers(layers));
    TIOParams params;
    EXPECT_EQ(ReadLayers(WriteLayers(IEMergeLayers(layers), params, layers), params).size(), 2u);
    EXPECT_FALSE(params.PSD_LayersAreUnread);
    layers[1]->PosX = 15; // what shows outside of the background doesn't after reading
    EXPECT_FALSE(IEPSDKeepsLayers(layers));
    layers[1]->Cropped = true;
    EXPECT_TRUE(IEPSDKeepsLayers(layers));
    layers[1]->Operation = ielXOR; // which such files don't know
    EXPECT_FALSE(IEPSDKeepsLayers(layers));
}
