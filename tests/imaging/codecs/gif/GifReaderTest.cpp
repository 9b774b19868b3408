#include "tests/imaging/codecs/gif/GifFile.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/gif/GifCodec.h"
#include "imaging/codecs/gif/GifReader.h"
#include "imaging/io/params/IOParams.h"

#include <gtest/gtest.h>

namespace {

enum : uint8_t { Black, Red, Green, None };

// One letter for each pixel of a row, a blank where it is transparent.
std::string Row(const TIEBitmap& bitmap, int y = 0)
{
    std::vector<uint8_t> alpha(size_t(bitmap.Width()));
    bitmap.CopyAlphaRow(y, alpha.data());
    std::string row;
    for (int x = 0; x < bitmap.Width(); ++x) {
        const TRGB color = bitmap.GetPixels(x, y);
        const bool isWhite = color == TRGB { 255, 255, 255 };
        row += !alpha[size_t(x)] ? ' ' : isWhite ? 'w' : color.r ? 'r' : color.g ? 'g' : color.b ? '?' : 'b';
    }
    return row;
}

struct TReadFile
{
    TIEBitmap Bitmap;
    TIOParams Params;
    std::atomic<bool> Aborting = false;

    TReadFile() = default;
    explicit TReadFile(const QByteArray& file, int frame = 0, bool raw = false)
    {
        Params.ImageIndex = frame;
        Params.GIF_RAWLoad = raw;
        Read(file);
    }
    void Read(QByteArray file)
    {
        QBuffer stream(&file);
        stream.open(QIODevice::ReadOnly);
        TProgressRec progress(Aborting);
        ReadGIFStream(stream, Bitmap, Params, progress);
    }
};

// Six pixels in a row, with every way of leaving the screen.
QByteArray Animation()
{
    return TGifFile(6, 1)
        .Frame(ioGIF_DontRemove, { 0, 0, 6, 1 }, Black)
        .Frame(ioGIF_RestorePrev, { 0, 0, 2, 1 }, Red)
        .Frame(ioGIF_RestorePrev, { 1, 0, 2, 1 }, Green)
        .Frame(ioGIF_DrawBackground, { 4, 0, 1, 1 }, Red)
        .Frame(ioGIF_None, { 5, 0, 1, 1 }, Green)
        .Frame(ioGIF_None, { 0, 0, 1, 1 }, None)
        .Done();
}
const char* const Pictures[] = { "bbbbbb", "rrbbbb", "bggbbb", "bbbbrb", "bbbb g", "bbbb g" };

} // namespace

TEST(GifReader, FramesLeaveTheScreenAsTheySay)
{
    for (int i = 0; i < 6; ++i) {
        const TReadFile read(Animation(), i);
        EXPECT_FALSE(read.Aborting);
        EXPECT_EQ(Row(read.Bitmap), Pictures[i]) << "frame " << i;
        EXPECT_EQ(read.Params.ImageCount, 6);
        EXPECT_EQ(read.Params.GIF_Action, ioGIF_DrawBackground);
    }
    EXPECT_EQ(Row(TReadFile(Animation(), 99).Bitmap), Pictures[5]) << "the last one, when there are fewer";
}

TEST(GifReader, GoesOnFromItsLastPicture)
{
    QByteArray file = Animation();
    QBuffer stream(&file);
    stream.open(QIODevice::ReadOnly);
    TIEGIFReader reader;
    for (const int i : { 0, 1, 2, 2, 3, 5, 4, 2, 3 }) {
        TReadFile read;
        read.Params.ImageIndex = i;
        TProgressRec progress(read.Aborting);
        stream.seek(0);
        reader.Read(stream, read.Bitmap, read.Params, progress);
        EXPECT_FALSE(read.Aborting);
        EXPECT_EQ(Row(read.Bitmap), Pictures[i]) << "frame " << i;
    }
}

TEST(GifReader, AFrameAloneIsAsStored)
{
    const TReadFile read(Animation(), 2, true);
    EXPECT_EQ(Row(read.Bitmap), "gg");
    EXPECT_EQ(read.Params.GIF_XPos, 1);
    EXPECT_EQ(read.Params.GIF_Action, ioGIF_RestorePrev);
    EXPECT_TRUE(TReadFile(Animation(), 6, true).Bitmap.IsEmpty());

    const QByteArray one = TGifFile(6, 4).Control(ioGIF_None, true, 7).Image({ 1, 1, 3, 1 }, { 0, 3, 2 }).Done();
    const TReadFile only(one);
    EXPECT_EQ(Row(only.Bitmap), "b g") << "the screen around a single frame is left out";
    EXPECT_EQ(only.Params.GIF_DelayTime, 7);
    EXPECT_EQ(only.Params.GIF_WinWidth, 6);
}

TEST(GifReader, OnlyBlackAndWhiteIsOneBit)
{
    const auto file = [](const char* colors) {
        const QByteArray header("GIF89a\x02\x00\x01\x00\x80\x00\x00", 13);
        return header + QByteArray(colors, 6) + QByteArray(",\0\0\0\0\x02\0\x01\0\0\x02\x02\x44\x0A\0;", 17);
    };
    const TReadFile bits(file("\0\0\0\xFF\xFF\xFF"));
    EXPECT_EQ(bits.Bitmap.PixelFormat(), ie1g);
    EXPECT_EQ(Row(bits.Bitmap), "bw");
    EXPECT_EQ(TReadFile(file("\xFF\xFF\xFF\0\0\0")).Bitmap.PixelFormat(), ie24RGB);
    TReadFile native;
    native.Params.NativePixelFormat = true;
    native.Read(file("\xFF\xFF\xFF\0\0\0"));
    EXPECT_EQ(native.Bitmap.PixelFormat(), ie8p);
    EXPECT_EQ(Row(native.Bitmap), "wb");
}

TEST(GifReader, DamageLeavesWhatIsThere)
{
    const QByteArray good = Animation();
    for (qsizetype size = 0; size < good.size(); ++size) {
        const TReadFile cut(good.first(size), 5);
        EXPECT_TRUE(cut.Aborting || cut.Bitmap.Width() == 6) << size;
    }
    // A code that can't be there yet, after one pixel.
    QByteArray damaged = TGifFile(4, 1).Bytes(QByteArray(",\0\0\0\0\x04\0\x01\0\0\x02\x02\xCC\x01\0", 15)).Done();
    const TReadFile read(damaged);
    EXPECT_TRUE(read.Aborting);
    EXPECT_EQ(Row(read.Bitmap), "rbbb");

    const TReadFile outside(TGifFile(2, 1).Bytes(QByteArray(",\0\0\0\0\x02\0\x01\0\0\x03\x02\x78\x09\0", 15)).Done());
    EXPECT_EQ(Row(outside.Bitmap), "bb") << "colours that the table lacks are black";

    // 65,535 pixels square, of which there is next to nothing.
    QByteArray huge = TGifFile(1, 1).Image({ 0, 0, 1, 1 }, { 1 }).Done();
    const qsizetype image = huge.indexOf(',');
    huge.replace(image + 5, 4, "\xFF\xFF\xFF\xFF");
    EXPECT_TRUE(TReadFile(huge).Aborting);
    QByteArray screen = Animation();
    screen.replace(6, 4, "\xFF\xFF\xFF\xFF");
    EXPECT_TRUE(TReadFile(screen).Aborting);
}

TEST(GifReader, CountsFramesAndCollectsComments)
{
    QByteArray file = Animation();
    file.insert(file.size() - 1, QByteArray("\x21\xFE\x05Hello\x02\xC3\xA4\0", 12));
    QBuffer stream(&file);
    stream.open(QIODevice::ReadOnly);
    EXPECT_TRUE(IsGIFStream(stream));
    EXPECT_EQ(IEGIFFrameCount(stream), 6);
    EXPECT_EQ(stream.pos(), 0);
    EXPECT_EQ(TReadFile(file).Params.GIF_Comments, (QStringList { "Hello", QString(QChar(0xE4)) }));
}
