#include "imaging/codecs/webp/WebpCodec.h"
#include "imaging/codecs/webp/WebpContainer.h"

#include "imaging/io/icc/IccProfile.h"
#include "tests/imaging/codecs/CodecFixture.h"

#include <webp/mux.h>

namespace {

QByteArray Animation(const std::vector<TIEBitmap>& frames)
{
    WebPMux* mux = WebPMuxNew();
    for (const TIEBitmap& frame : frames) {
        TIOParams params;
        params.Lossless = true;
        const QByteArray file = WriteToMemory(WriteWebPStream, frame, params);
        WebPMuxFrameInfo info = {};
        info.bitstream = { reinterpret_cast<const uint8_t*>(file.data()), size_t(file.size()) };
        info.id = WEBP_CHUNK_ANMF;
        info.duration = 100;
        info.blend_method = WEBP_MUX_NO_BLEND;
        EXPECT_EQ(WebPMuxPushFrame(mux, &info, 1), WEBP_MUX_OK);
    }
    WebPMuxAnimParams animation = {};
    WebPMuxSetAnimationParams(mux, &animation);
    WebPData data = {};
    EXPECT_EQ(WebPMuxAssemble(mux, &data), WEBP_MUX_OK);
    const QByteArray file(reinterpret_cast<const char*>(data.bytes), qsizetype(data.size));
    WebPDataClear(&data);
    WebPMuxDelete(mux);
    return file;
}

} // namespace

TEST(WebpCodec, LosslessKeepsEveryPixelAndTheTransparency)
{
    for (const bool alpha : { false, true })
        for (const TIEPixelFormat format : { ie24RGB, ie32RGB, ie8g }) {
            SCOPED_TRACE(IEPixelFormatName(format));
            const TIEBitmap picture = SmoothPicture(37, 21, format, alpha);
            TIOParams params;
            params.Lossless = true;
            const QByteArray file = WriteToMemory(WriteWebPStream, picture, params);
            TIEBitmap loaded;
            ASSERT_TRUE(ReadWith(ReadWebPStream, file, loaded, params));
            EXPECT_EQ(GreatestDifference(loaded, picture), 0);
            EXPECT_EQ(loaded.PixelFormat(), alpha ? ie32RGB : ie24RGB);
            EXPECT_EQ(params.SamplesPerPixel, alpha ? 4 : 3);
        }
}

TEST(WebpCodec, QualityIsAFractionOrPercent)
{
    const TIEBitmap picture = SmoothPicture(200, 150);
    const auto size = [&](double quality) {
        TIOParams params;
        params.ImageQuality = quality;
        return WriteToMemory(WriteWebPStream, picture, params).size();
    };
    EXPECT_EQ(size(0.75), size(75));
    EXPECT_LT(size(0.1), size(0.95));
}

TEST(WebpCodec, KeepsMetadata)
{
    TIOParams params;
    params.EXIF_HasEXIFData = true;
    params.EXIF_Make = "Maker";
    params.SetOrientation(6);
    params.XMP_Info = "<x:xmpmeta/>";
    params.InputICCProfile().Assign_AdobeRGB1998();
    const QByteArray profile = params.InputICCProfile().Raw();
    const QByteArray file = WriteToMemory(WriteWebPStream, SmoothPicture(40, 20), params);

    TIOParams loaded;
    TIEBitmap bitmap;
    ASSERT_TRUE(ReadWith(ReadWebPStream, file, bitmap, loaded, true));
    EXPECT_TRUE(bitmap.IsEmpty());
    EXPECT_EQ(loaded.Width, 40);
    EXPECT_EQ(loaded.EXIF_Make, "Maker");
    EXPECT_EQ(loaded.EXIF_Orientation, 6);
    EXPECT_EQ(loaded.XMP_Info, params.XMP_Info);
    EXPECT_EQ(loaded.InputICCProfile().Raw(), profile);

    // Upright on demand, and then no longer marked as turned.
    loaded.SetEnableAdjustOrientation(true);
    ASSERT_TRUE(ReadWith(ReadWebPStream, file, bitmap, loaded));
    EXPECT_EQ(bitmap.Width(), 20);
    EXPECT_EQ(bitmap.Height(), 40);
    EXPECT_EQ(loaded.EXIF_Orientation, 1);
}

TEST(WebpCodec, ReducesWhileReading)
{
    TIOParams params;
    const QByteArray file = WriteToMemory(WriteWebPStream, SmoothPicture(400, 200), params);
    params.OptimizeLoadingParams(100, 100);
    TIEBitmap bitmap;
    ASSERT_TRUE(ReadWith(ReadWebPStream, file, bitmap, params));
    EXPECT_EQ(bitmap.Width(), 100);
    EXPECT_EQ(params.Height, 50);
    EXPECT_EQ(params.OriginalWidth, 400);
    EXPECT_LE(GreatestDifference(bitmap, SmoothPicture(100, 50)), 12);
}

TEST(WebpCodec, ReadsAnyFrameOfAnAnimation)
{
    TIEBitmap red(20, 10), blue(20, 10);
    red.Fill(IEMakeColor(255, 0, 0));
    blue.Fill(IEMakeColor(0, 0, 255));
    QByteArray file = Animation({ red, blue });
    QBuffer stream(&file);
    stream.open(QIODevice::ReadOnly);
    EXPECT_EQ(IEWebPFrameCount(stream), 2);
    for (const int index : { 0, 0, 1, 0, 7 }) { // the last frame stands for those behind it
        TIOParams params;
        params.ImageIndex = index;
        TIEBitmap bitmap;
        ASSERT_TRUE(ReadWith(ReadWebPStream, file, bitmap, params));
        EXPECT_EQ(GreatestDifference(bitmap, index ? blue : red), 0);
        EXPECT_EQ(params.ImageCount, 2);
    }
}

TEST(WebpCodec, CutOffFilesGiveWhatIsThere)
{
    TIOParams params;
    const TIEBitmap picture = SmoothPicture(600, 600);
    const QByteArray file = WriteToMemory(WriteWebPStream, picture, params);
    TIEBitmap bitmap;
    EXPECT_FALSE(ReadWith(ReadWebPStream, file.first(file.size() * 3 / 4), bitmap, params));
    ASSERT_EQ(bitmap.Height(), 600);
    EXPECT_GT(bitmap.GetPixels(300, 20).b, 90); // the top is there
    for (const int size : { 0, 11, 20, 30 }) {
        TIEBitmap nothing;
        EXPECT_FALSE(ReadWith(ReadWebPStream, file.first(size), nothing, params));
    }
    QBuffer shortened;
    shortened.setData(file.first(100));
    shortened.open(QIODevice::ReadOnly);
    TWebPContainer container;
    EXPECT_TRUE(container.Read(shortened));
    EXPECT_EQ(container.Size, 100); // and no more memory is taken
}
