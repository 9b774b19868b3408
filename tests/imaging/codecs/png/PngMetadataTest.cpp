#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/png/PngCodec.h"
#include "imaging/codecs/png/PngEngine.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/icc/PictureColors.h"
#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/io/params/IOParams.h"
#include "platform/Streams.h"
#include "tests/imaging/codecs/png/PngFile.h"
#include "tests/support/Codecs.h"

#include <gtest/gtest.h>

namespace {

void ReadParams(QIODevice& stream, TIOParams& params)
{
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    TIEBitmap bitmap;
    ReadPNGStream(stream, bitmap, params, progress, true);
    EXPECT_FALSE(aborting);
}

void ReadParams(const QByteArray& file, TIOParams& params)
{
    TIEBlockStream stream(file);
    ReadParams(stream, params);
}

class TCountingStream : public TIEMemoryStream
{
public:
    qint64 WasRead = 0;

protected:
    qint64 readData(char* data, qint64 size) override
    {
        const qint64 read = TIEMemoryStream::readData(data, size);
        WasRead += read;
        return read;
    }
};

TPngFile FileWith(const char* chunk, const QByteArray& data)
{
    TPngFile file;
    file.Header(1, 1, 8, 0).Chunk(chunk, data).Rows(QByteArray(2, '\0'));
    return file;
}

QByteArray ExifBlock()
{
    TIOParams params;
    params.EXIF_HasEXIFData = true;
    params.EXIF_Model = "Camera 7";
    return BuildExifBlock(params, true);
}

QByteArray RawProfile(const QByteArray& kind, const QByteArray& data)
{
    QByteArray digits = data.toHex();
    for (qsizetype i = 72; i < digits.size(); i += 73)
        digits.insert(i, '\n');
    return '\n' + kind + "\n    " + QByteArray::number(data.size()) + '\n' + digits + '\n';
}

} // namespace

TEST(PngMetadata, FindsExifWhereProgramsPutIt)
{
    const QByteArray block = ExifBlock();
    const QByteArray key("Raw profile type exif\0", 22);
    const TPngFile files[] = {
        FileWith("eXIf", block.mid(6)),
        FileWith("eXIf", block),
        FileWith("tEXt", key + RawProfile("exif", block)),
        FileWith("zTXt", key + '\0' + TPngFile::Deflated(RawProfile("exif", block))),
        FileWith("tEXt", QByteArray("Raw profile type APP1\0", 22) + RawProfile("APP1", block)),
    };
    for (const TPngFile& file : files) {
        TIOParams params;
        ReadParams(file.Bytes, params);
        EXPECT_TRUE(params.EXIF_HasEXIFData);
        EXPECT_EQ(params.EXIF_Model, "Camera 7");
    }
}

TEST(PngMetadata, FindsXmpWhereProgramsPutIt)
{
    const QByteArray packet = "<x:xmpmeta/>";
    const QByteArray key("XML:com.adobe.xmp\0", 18);
    const TPngFile files[] = {
        FileWith("iTXt", key + QByteArray("\0\0\0\0", 4) + packet),
        FileWith("iTXt", key + QByteArray("\0\0en\0XMP\0", 9) + packet),
        FileWith("iTXt", key + QByteArray("\1\0\0\0", 4) + TPngFile::Deflated(packet)),
        FileWith("tEXt", QByteArray("Raw profile type xmp\0", 21) + RawProfile("xmp", packet)),
        FileWith("tEXt",
            QByteArray("Raw profile type APP1\0", 22)
                + RawProfile("APP1", QByteArray("http://ns.adobe.com/xap/1.0/\0", 29) + packet)),
    };
    for (const TPngFile& file : files) {
        TIOParams params;
        ReadParams(file.Bytes, params);
        EXPECT_EQ(params.XMP_Info, packet);
        EXPECT_TRUE(params.PNG_Chunks.isEmpty());
    }
}

TEST(PngMetadata, ListsTexts)
{
    TPngFile file;
    file.Header(1, 1, 8, 0);
    file.Chunk("tEXt", QByteArray("Title\0Caf\xE9", 10));
    file.Chunk("zTXt", QByteArray("Comment\0\0", 9) + TPngFile::Deflated("long text"));
    file.Rows(QByteArray(2, '\0'));
    TIOParams params;
    ReadParams(file.Bytes, params);
    ReadParams(file.Bytes, params);
    const QString coffee = QString::fromUtf8("Caf\xC3\xA9");
    EXPECT_EQ(params.PNG_Chunks, (QStringList { "Title=" + coffee, "Comment=long text" }));
    EXPECT_EQ(params.PNG_TextKeys, (QStringList { "Title", "Comment" }));
    EXPECT_EQ(params.PNG_TextValues, (QStringList { coffee, "long text" }));
}

TEST(PngMetadata, TextsThatRepeatXmpAreLeftOut)
{
    TPngFile file;
    file.Header(1, 1, 8, 0);
    for (const char* key : { "exif:City", "photoshop:City", "own:Place", "City" })
        file.Chunk("tEXt", key + QByteArray("\0Rome", 5));
    file.Chunk("iTXt",
        QByteArray("XML:com.adobe.xmp\0\0\0\0\0", 22)
            + "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
              "<rdf:Description rdf:about='' xmlns:photoshop='http://ns.adobe.com/photoshop/1.0/' "
              "photoshop:City='Rome'/></rdf:RDF></x:xmpmeta>");
    file.Rows(QByteArray(2, '\0'));
    TIOParams params;
    ReadParams(file.Bytes, params);
    EXPECT_EQ(params.PNG_TextKeys, (QStringList { "exif:City", "own:Place", "City", "XML:com.adobe.xmp" }));
    EXPECT_EQ(params.PNG_TextValues.size(), params.PNG_TextKeys.size());
}

TEST(PngMetadata, IsFoundBehindPixelsWithoutReadingThem)
{
    for (const int chunks : { 1, 2, 3, 4, 6, 7, 8, 1000 }) {
        TPngFile file;
        file.Header(1, 1, 8, 0);
        for (int i = 0; i < chunks; i++)
            file.Chunk("IDAT", QByteArray(8192, '\0'));
        file.Chunk("IDAT", "the rest").Chunk("tEXt", QByteArray("Title\0Behind", 12)).Chunk("IEND", {});
        TCountingStream stream;
        stream.write(file.Bytes);
        stream.seek(0);
        TIOParams params;
        ReadParams(stream, params);
        EXPECT_EQ(params.PNG_Chunks, QStringList("Title=Behind")) << chunks;
        if (chunks == 1000)
            EXPECT_LT(stream.WasRead, file.Bytes.size() / 4);
    }
}

TEST(PngMetadata, SurvivesWhatExpandsWithoutEnd)
{
    const QByteArray zeros = TPngFile::Deflated(QByteArray(5 << 20, 'a'));
    TPngFile file;
    file.Header(1, 1, 8, 0);
    for (int i = 0; i < 8; i++)
        file.Chunk("zTXt", QByteArray("Comment\0\0", 9) + zeros);
    file.Chunk("tEXt", QByteArray("Title\0after", 11)).Rows(QByteArray(2, '\0'));
    TIOParams params;
    ReadParams(file.Bytes, params);
    EXPECT_TRUE(params.PNG_Chunks.contains("Title=after"));
    qsizetype size = 0;
    for (const QString& text : std::as_const(params.PNG_Chunks))
        size += text.size();
    EXPECT_LE(size, 20 << 20);
}

TEST(PngMetadata, ColoursThatAreToldInNumbersBecomeAProfile)
{
    const auto numbers = [](std::initializer_list<uint32_t> values) {
        QByteArray data;
        for (const uint32_t value : values)
            IEAppendBE(data, value);
        return data;
    };
    const QByteArray adobe = numbers({ 31270, 32900, 64000, 33000, 21000, 71000, 15000, 6000 });
    struct TCase
    {
        QByteArray Gamma, Points, Intent;
        TRGB Shown; // what looks so on a common screen
    };
    const TCase cases[] = {
        { numbers({ 45455 }), {}, {}, { 128, 128, 128 } }, // as most programs write it
        { numbers({ 100000 }), {}, {}, { 188, 188, 188 } }, // amounts of light
        { numbers({ 100000 }), {}, QByteArray(1, '\0'), { 128, 128, 128 } }, // an sRGB chunk counts more
        { numbers({ 100000 }), numbers({ 0, 0, 0, 0, 0, 0, 0, 0 }), {}, { 188, 188, 188 } }, // impossible points
        { numbers({ 45455 }), adobe, {}, { 128, 128, 128 } }, // other primaries, the same gray
    };
    for (const TCase& told : cases) {
        TPngFile file;
        file.Header(1, 1, 8, iepngRGB).Chunk("gAMA", told.Gamma);
        if (!told.Points.isEmpty())
            file.Chunk("cHRM", told.Points);
        if (!told.Intent.isEmpty())
            file.Chunk("sRGB", told.Intent);
        file.Rows(QByteArray("\0\x80\x80\x80", 4));
        TIOParams params;
        TIEBitmap bitmap;
        ASSERT_TRUE(ReadWith(ReadPNGStream, file.Bytes, bitmap, params));
        EXPECT_EQ(params.InputICCProfile_Assigned(), told.Points == adobe || told.Shown.r != 128);
        if (params.InputICCProfile_Assigned())
            EXPECT_TRUE(IEConvertColors(bitmap, params.InputICCProfile(), params.OutputICCProfile()));
        EXPECT_NEAR(bitmap.GetPixels(0, 0).r, told.Shown.r, 1);
        EXPECT_NEAR(bitmap.GetPixels(0, 0).b, told.Shown.b, 1);
    }
}

TEST(PngMetadata, AProfileThatTheLibraryRefusesIsMended)
{
    constexpr int WhitePoint = 79; // its last byte
    TIOParams params, read;
    TIEICC adobe;
    adobe.Assign_AdobeRGB1998();
    QByteArray odd = adobe.Raw();
    odd[WhitePoint] = char(odd[WhitePoint] + 1);
    params.InputICCProfile().LoadFromBuffer(odd);
    ReadParams(WriteWith(WritePNGStream, TIEBitmap(3, 3), params), read);
    ASSERT_TRUE(read.InputICCProfile_Assigned());
    EXPECT_FALSE(IEColorsDiffer(read.InputICCProfile(), adobe));
}

TEST(PngMetadata, ComesBackAfterSaving)
{
    TIOParams params;
    params.EXIF_HasEXIFData = true;
    params.EXIF_Model = "Camera 7";
    params.PNG_TextKeys = { "", " \x01\u00A0", "Title\n", QString(78, u'k') + "  kk" };
    params.PNG_TextValues = { "a", "b", "c", "d" };
    params.InputICCProfile().Assign_AdobeRGB1998();
    const QByteArray profile = params.InputICCProfile().Raw();
    ASSERT_FALSE(profile.isEmpty());
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    TIEMemoryStream stream;
    WritePNGStream(stream, TIEBitmap(3, 3), params, progress);

    TIOParams read;
    ReadParams(stream.data(), read);
    EXPECT_EQ(read.EXIF_Model, "Camera 7");
    EXPECT_EQ(read.PNG_TextKeys, (QStringList { "Title", QString(78, u'k') }));
    EXPECT_EQ(read.InputICCProfile().Raw(), profile);

    // A gray image can't have the profile of a coloured one: it is saved without.
    params.SamplesPerPixel = 1;
    TIEMemoryStream gray;
    WritePNGStream(gray, TIEBitmap(3, 3, ie8g), params, progress);
    EXPECT_FALSE(aborting);
    EXPECT_FALSE(gray.data().contains("iCCP"));
}
