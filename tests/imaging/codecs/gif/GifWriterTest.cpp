#include "tests/imaging/codecs/gif/GifFile.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/gif/GifCodec.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/Rewrite.h"

#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

QByteArray Write(const TIEBitmap& bitmap, TIOParams& params)
{
    QBuffer stream;
    stream.open(QIODevice::WriteOnly);
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    WriteGIFStream(stream, bitmap, params, progress);
    EXPECT_FALSE(aborting);
    return stream.data();
}

TIEBitmap Read(QByteArray file, TIOParams& params)
{
    QBuffer stream(&file);
    stream.open(QIODevice::ReadOnly);
    TIEBitmap bitmap;
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    ReadGIFStream(stream, bitmap, params, progress);
    EXPECT_FALSE(aborting);
    return bitmap;
}

int Different(const TIEBitmap& first, const TIEBitmap& second)
{
    int count = 0;
    std::vector<uint8_t> a(size_t(first.Width())), b(size_t(first.Width()));
    for (int y = 0; y < first.Height(); ++y) {
        first.CopyAlphaRow(y, a.data());
        second.CopyAlphaRow(y, b.data());
        for (int x = 0; x < first.Width(); ++x)
            count +=
                a[size_t(x)] != b[size_t(x)] || (a[size_t(x)] && !(first.GetPixels(x, y) == second.GetPixels(x, y)));
    }
    return count;
}

// 16 x 16 pixels, each in a colour of its own.
TIEBitmap AllColors()
{
    TIEBitmap bitmap(16, 16);
    for (int y = 0; y < 16; ++y)
        for (int x = 0; x < 16; ++x)
            bitmap.SetPixels(x, y, { uint8_t(x * 17), uint8_t(y * 17), 30 });
    return bitmap;
}

class GifFrames : public testing::Test
{
protected:
    QByteArray Content() const
    {
        QFile file(Path);
        file.open(QIODevice::ReadOnly);
        return file.readAll();
    }
    void SetContent(const QByteArray& content) const
    {
        QFile file(Path);
        file.open(QIODevice::WriteOnly);
        file.write(content);
    }
    // The colour of each frame by itself.
    std::string Frames() const
    {
        std::string frames;
        int count = 1;
        for (int i = 0; i < count; ++i) {
            TIOParams params;
            params.ImageIndex = i;
            params.GIF_RAWLoad = true;
            const TRGB color = Read(Content(), params).GetPixels(0, 0);
            frames += color.r ? 'r' : color.g ? 'g' : color.b ? 'n' : 'b';
            count = params.ImageCount;
        }
        return frames;
    }
    int Insert(int index, bool replace = false)
    {
        TIEBitmap bitmap(3, 2, ie24RGB);
        bitmap.Fill(IEMakeColor(0, 0, 200));
        TIOParams params;
        params.ImageIndex = index;
        params.GIF_XPos = 5;
        std::atomic<bool> aborting = false;
        TProgressRec progress(aborting);
        int count = 0;
        const auto put = [&](QIODevice& input, QIODevice& output) {
            return (count = IEPutGIFFrame(input, output, bitmap, params, progress, true)) > 0;
        };
        if (replace)
            EXPECT_TRUE(IERewriteFile(Path, progress, put));
        else
            count = IEInsertToFileGIF(Path, bitmap, params, progress);
        EXPECT_EQ(count == 0, aborting);
        return count;
    }

    const QTemporaryDir Folder;
    const QString Path = Folder.filePath("a.gif");
    const QByteArray Loop = QByteArray("\x21\xFF\x0BNETSCAPE2.0\x03\x01\x05\x00\x00", 19);
    const QByteArray ThreeFrames = TGifFile(4, 4)
                                       .Bytes(Loop)
                                       .Frame(ioGIF_None, { 0, 0, 4, 4 }, 0)
                                       .Image({ 0, 0, 1, 1 }, { 1 })
                                       .Bytes(QByteArray("\x21\xFE\x02Hi\0", 6))
                                       .Frame(ioGIF_None, { 0, 0, 1, 1 }, 2)
                                       .Done();
};

} // namespace

TEST(GifWriter, UpTo256ColorsComeBackExactly)
{
    const TIEBitmap source = AllColors();
    for (const bool interlaced : { false, true }) {
        TIOParams params;
        params.GIF_Interlaced = interlaced;
        params.GIF_Comments = { "x" + QString(300, QChar(0xE4)), "y" };
        const QByteArray file = Write(source, params);
        TIOParams read;
        EXPECT_EQ(Different(Read(file, read), source), 0);
        EXPECT_EQ(read.GIF_Interlaced, interlaced);
        EXPECT_EQ(read.GIF_Comments, (QStringList { "x" + QString(300, QChar(0xE4)), "y" }));
    }
    TIOParams silent;
    silent.GIF_Comments = { "" };
    EXPECT_FALSE(Write(source, silent).contains(QByteArray("\x21\xFE", 2))); // an empty comment is refused elsewhere
}

TEST(GifWriter, TransparencyTakesNoColorAway)
{
    TIEBitmap source = AllColors();
    source.AlphaChannel().SetPixels(3, 3, {});
    source.AlphaChannel().SetFull(false);
    for (const TIEPixelFormat format : { ie24RGB, ie8p, ie32RGB }) {
        TIEBitmap bitmap = source;
        bitmap.SetPixelFormat(format);
        TIOParams params;
        const QByteArray file = Write(bitmap, params);
        const TIEBitmap back = Read(file, params);
        EXPECT_TRUE(back.HasAlphaChannel(true));
        int transparent = 0;
        for (int i = 0; i < 256; ++i)
            transparent += back.AlphaChannelOpt() && back.AlphaChannelOpt()->Scanline(i / 16)[i % 16] == 0;
        EXPECT_EQ(transparent, 1) << IEPixelFormatName(format);
    }

    TIEBitmap bits(8, 1, ie1g);
    bits.Scanline(0)[0] = 0x0F;
    bits.AlphaChannel().SetPixels(7, 0, {});
    bits.AlphaChannel().SetFull(false);
    TIOParams params;
    params.BitsPerSample = 1;
    const TIEBitmap back = Read(Write(bits, params), params);
    EXPECT_EQ(Different(back, bits), 0);
}

TEST(GifWriter, APixelIsThereFromHalfItsAlphaOn)
{
    TIEBitmap source(4, 1);
    for (int x = 0; x < 4; ++x)
        source.AlphaChannel().Scanline(0)[x] = std::array<uint8_t, 4> { 0, 127, 128, 250 }[size_t(x)];
    source.AlphaChannel().SetFull(false);
    TIOParams params;
    const TIEBitmap back = Read(Write(source, params), params);
    ASSERT_TRUE(back.AlphaChannelOpt());
    EXPECT_EQ(QByteArray(reinterpret_cast<const char*>(back.AlphaChannelOpt()->Scanline(0)), 4).toHex(), "0000ffff");
}

TEST(GifWriter, AColorCanBeNamedAsTransparent)
{
    const TIEBitmap source = AllColors();
    TIOParams params;
    params.GIF_FlagTranspColor = true;
    params.GIF_TranspColor = source.GetPixels(2, 1);
    EXPECT_EQ(Different(Read(Write(source, params), params), source), 1);
    params.GIF_FlagTranspColor = true;
    params.GIF_TranspColor = { 1, 2, 3 }; // the image doesn't have it
    EXPECT_EQ(Different(Read(Write(source, params), params), source), 0);
    EXPECT_FALSE(params.GIF_FlagTranspColor);
}

TEST(GifWriter, OneBitAndFewerColors)
{
    TIEBitmap two(9, 1);
    two.Fill(IEMakeColor(200, 0, 0));
    two.SetPixels(4, 0, { 0, 255, 0 });
    TIOParams params;
    params.BitsPerSample = 1;
    const QByteArray file = Write(two, params);
    EXPECT_EQ(file[10], char(0x80));
    EXPECT_EQ(Different(Read(file, params), two), 0);

    TIEBitmap indexes(4, 1, ie8p);
    indexes.Palette()[200] = { 0, 0, 255 };
    indexes.Scanline(0)[1] = 200;
    params.BitsPerSample = 2;
    EXPECT_EQ(Different(Read(Write(indexes, params), params), indexes), 0) << "an index beyond the table";
}

TEST_F(GifFrames, AreInsertedWhereTheyBelong)
{
    const std::pair<int, const char*> cases[] = { { 0, "nbrg" }, { 1, "bnrg" }, { 2, "brng" }, { 3, "brgn" },
        { 77, "brgn" } };
    for (const auto& [index, expected] : cases) {
        SetContent(ThreeFrames);
        EXPECT_EQ(Insert(index), 4);
        EXPECT_EQ(Frames(), expected);
        EXPECT_EQ(Content().mid(6, 4), QByteArray("\x08\0\x04\0", 4)) << "the screen reaches around it";
        EXPECT_EQ(Content().count("NETSCAPE"), 1);
        EXPECT_TRUE(Content().contains(Loop)) << "the count of loops stays";
    }
}

TEST_F(GifFrames, AreReplacedAndDeleted)
{
    const char* const replaced[] = { "nrg", "bng", "brn" };
    const char* const deleted[] = { "rg", "bg", "br" };
    for (int i = 0; i < 3; ++i) {
        SetContent(ThreeFrames);
        EXPECT_EQ(Insert(i, true), 3);
        EXPECT_EQ(Frames(), replaced[i]);
        SetContent(ThreeFrames);
        EXPECT_EQ(IEDeleteGIFFrameFile(Path, i), 2);
        EXPECT_EQ(Frames(), deleted[i]);
    }
    EXPECT_EQ(IEDeleteGIFFrameFile(Path, 2), 0);
    EXPECT_EQ(IEDeleteGIFFrameFile(Path, 1), 1);
    EXPECT_EQ(IEDeleteGIFFrameFile(Path, 0), 0) << "an image needs one";
    EXPECT_EQ(Frames(), "b");
}

TEST_F(GifFrames, ADamagedFileIsLeftAlone)
{
    for (const QByteArray& content : { ThreeFrames.first(ThreeFrames.size() - 3), QByteArray("no GIF file at all") }) {
        SetContent(content);
        EXPECT_EQ(Insert(1), 0);
        EXPECT_EQ(IEDeleteGIFFrameFile(Path, 0), 0);
        EXPECT_FALSE(IEUpdateGIFFileHeader(Path, 0, 10, 10));
        EXPECT_EQ(Content(), content);
    }
}

TEST_F(GifFrames, TheLoopCountIsThereOnce)
{
    SetContent(ThreeFrames);
    EXPECT_TRUE(IEUpdateGIFFileHeader(Path, 2, 0, 300));
    EXPECT_TRUE(IEUpdateGIFFileHeader(Path, 7, 0, 0));
    EXPECT_EQ(Content().count("NETSCAPE"), 1);
    EXPECT_TRUE(Content().contains(QByteArray("NETSCAPE2.0\x03\x01\x07\0\0", 16)));
    EXPECT_EQ(Content().mid(6, 4), QByteArray("\x04\0\x2C\x01", 4));
    EXPECT_EQ(Frames(), "brg");
}
