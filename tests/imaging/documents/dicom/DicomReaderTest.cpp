#include "imaging/documents/dicom/DicomReader.h"

#include "imaging/io/multiframe/MultiFrameIO.h"
#include "tests/imaging/documents/dicom/DicomFiles.h"
#include "tests/support/DeepJpegFiles.h"

#include <gtest/gtest.h>

namespace {

QByteArray Hex(const char* digits)
{
    return QByteArray::fromHex(digits);
}

QByteArray Palette(const TDicomFile& file, uint32_t dataKey, const QByteArray& descriptor, const QByteArray& data)
{
    QByteArray elements;
    for (uint32_t color = 0; color < 3; ++color)
        elements += file.Element(0x0028'1101 + color, "US", descriptor) + file.Element(dataKey + color, "OW", data);
    return elements;
}

} // namespace

TEST(DicomReader, LayoutsAndWindows)
{
    const struct
    {
        const char* Name;
        TDicomFile File;
        QByteArray Stored, Shown;
        int Frame = 0;
    } cases[] = {
        { "as it is", {}, Hex("00 01 fe ff"), Hex("00 01 fe ff") },
        { "inverted", { .Photometric = "MONOCHROME1" }, Hex("00 01 fe ff"), Hex("ff fe 01 00") },
        { "first value, comma", { .Window = "20,5\\99 21\\5" }, Hex("00 0a 14 1e"), Hex("00 00 7f ff") },
        { "a window of one level", { .Window = "2 1" }, Hex("00 01 02 03"), Hex("00 00 ff ff") },
        { "a small window", { .Window = "1 1.25 0 0.25" }, Hex("00 02 04 07"), Hex("00 1f 9f ff") },
        { "from the samples", { .Syntax = "", .Stored = 4, .Window = "" }, Hex("01 f2 03 04"), Hex("00 55 aa ff") },
        { "signed, rescaled", { .Allocated = 16, .Stored = 12, .Signed = 1, .Window = "0.5 41 -10 2" },
            Words({ 0x0FFB, 0, 5, 99 }), Words({ 0, 16383, 32767, 65535 }) },
        { "big-endian", { .Syntax = ".2", .Width = 2, .Allocated = 16, .Stored = 16, .Window = "32768 65536" },
            Hex("0102 0304"), Hex("0201 0403") },
        { "bits across rows and frames", { .Width = 3, .Height = 2, .Allocated = 1, .Stored = 1, .Frames = "2" },
            Hex("40 0c"), Hex("80 60"), 1 },
        { "packed across rows", { .Width = 1, .Height = 2, .Allocated = 12, .Stored = 12, .Window = "32768 65536" },
            Hex("23 61 45"), Words({ 0x123, 0x456 }) },
        { "half chroma", { .Width = 2, .Samples = 3, .Photometric = "YBR_FULL_422", .Frames = "2" },
            Hex("00000000 10 80 80 ff"), Hex("1000c2 8025ff"), 1 },
        { "colours without a window", { .Width = 1, .Samples = 3, .Photometric = "RGB", .Window = "" }, Hex("c86432"),
            Hex("3264c8") },
        { "beyond the last frame", { .Width = 1, .Frames = "2" }, Hex("01 02"), Hex("02"), 7 },
        { "no count", { .Width = 2, .Frames = "-3" }, Hex("01 02"), Hex("01 02") },
        { "floats of earlier versions", { .Width = 3, .Allocated = 32, .Stored = 32, .Window = "0.5 1" },
            Hex("00000000 0000803e 0000803f"), Hex("00000000 0000803e 0000803f") },
        { "low word first", { .Syntax = ".2", .Width = 3, .Allocated = 32, .Stored = 32, .Window = "" },
            Hex("0000 0000 8000 0000 0000 0001"), Hex("00000000 0000003f 0000803f") },
        { "high word first", { .Syntax = ".2", .Width = 3, .Allocated = 32, .Stored = 32, .Window = "" },
            Hex("0000 0000 0000 8000 0001 0000"), Hex("00000000 0000003f 0000803f") },
        { "32 bits", { .Width = 3, .Allocated = 32, .Stored = 32, .Window = "" },
            Words<uint32_t>({ 0, 1 << 30, 1u << 31 }), Words<float>({ 0 }) + Hex("0000003f") + Words<float>({ 1 }) },
    };
    for (const auto& c : cases) {
        const TLoadedDicom loaded(c.File.Native(c.Stored), c.Frame);
        EXPECT_TRUE(loaded.Ok) << c.Name;
        EXPECT_EQ(loaded.Pixels().toHex().toStdString(), c.Shown.toHex().toStdString()) << c.Name;
    }
}

TEST(DicomReader, AWindowMayBeSoftAtItsEnds)
{
    const TDicomFile file = { .Window = "100 100" };
    const TLoadedDicom loaded(file.Native(Hex("00326496"), file.Element(0x0028'1056, "CS", "SIGMOID")));
    EXPECT_EQ(loaded.Pixels().toHex().toStdString(), "041e7fe0");
}

TEST(DicomReader, FramesHaveWindowsOfTheirOwn)
{
    const TDicomFile file = { .Frames = "3" };
    const auto frame = [&](const QByteArray& center) {
        const QByteArray window = file.Element(0x0028'1050, "DS", center) + file.Element(0x0028'1051, "DS", "11");
        return Item(file.Element(0x0028'9132, "SQ", Item(window)));
    };
    const QByteArray data = file.Native(
        Hex("000a1420").repeated(3), file.Element(0x5200'9230, "SQ", frame("5.5") + frame("15.5") + Item({})));
    const QByteArray shown[] = { Hex("00ffffff"), Hex("0000ffff"), Hex("000a1420") };
    TIEMultiBitmap frames;
    ASSERT_TRUE(TZidarUdMIO(frames).LoadFromBuffer(data));
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(TLoadedDicom(data, i).Pixels().toHex(), shown[i].toHex()) << i;
        EXPECT_EQ(QByteArray(frames.Frame(i).Bitmap->Scanline<char>(0), 4).toHex(), shown[i].toHex()) << i;
    }
}

TEST(DicomReader, BlackAndWhiteLevelsShowTheSameWindow)
{
    const TDicomFile file = { .Allocated = 16, .Stored = 12, .Signed = 1, .Window = "40 400 -1000 1" };
    const QByteArray data = file.Native(Words({ -5, 900, 1100, 2000 }));
    const TLoadedDicom adjusted(data), levels(data, 0, iedrSetBlackWhite);
    EXPECT_EQ(levels.Pixels(), Words({ 2043, 2948, 3148, 4048 }));
    for (int x = 0; x < 4; ++x)
        EXPECT_NEAR(levels.Bitmap.GetPixels(x, 0).g, adjusted.Bitmap.GetPixels(x, 0).g, 1);
}

TEST(DicomReader, Palettes)
{
    const TDicomFile file = { .Photometric = "PALETTE COLOR" };
    const auto shown = [&](const QByteArray& tables) { return TLoadedDicom(file.Native(Hex("00 0b 0d ff"), tables)); };
    const QByteArray expected = Hex("101010 202020 404040 404040");
    EXPECT_EQ(shown(Palette(file, 0x0028'1201, Words({ 4, 10, 8 }), Hex("10203040"))).Pixels(), expected);
    EXPECT_EQ(shown(Palette(file, 0x0028'1201, Words({ 4, 10, 16 }), Hex("1010202030304040ffff"))).Pixels(), expected);
    // A value, a line, and a segment that points at itself.
    const QByteArray segments = Words({ 0, 1, 0x1010, 1, 3, 0x4040, 2, 1, 12, 0 });
    EXPECT_EQ(shown(Palette(file, 0x0028'1221, Words({ 9, 10, 16 }), segments)).Pixels(), expected);
    EXPECT_FALSE(shown({}).Ok);
}

TEST(DicomReader, ElementsOfEveryForm)
{
    const TDicomFile file, implicit = { .Syntax = "" }, big = { .Syntax = ".2" };
    const QByteArray inner = implicit.Element(0x0008'0104, "LO", "inner!");
    TLoadedDicom mixed(file.Native("abcd",
        file.Element(0x0029'1001, "UN", Item(inner) + Item({}) + SequenceEnd, true)
            + file.Element(0x0040'E010, "UR", "short/") + file.Element(0x0008'0119, "UC", "long")
            + implicit.Element(0x0032'4000, "LT", "bare")));
    EXPECT_EQ(mixed.Pixels(), "abcd");
    EXPECT_EQ(mixed.Tags().GetTagChildren(0x0029, 0x1001)->size(), 2u);
    EXPECT_EQ(mixed.Tags().GetTagChildren(0x0029, 0x1001)->at(0).GetTagString(0), "inner!");
    EXPECT_EQ(mixed.Tags().GetTagString(0x0040, 0xE010), "short/");
    EXPECT_EQ(mixed.Tags().GetTagString(0x0008, 0x0119), "long");
    EXPECT_EQ(mixed.Tags().GetTagString(0x0032, 0x4000), "bare");

    const QByteArray spellsDS = implicit.Element(0x3006'0050, "DS", QByteArray(0x5344, '1'));
    EXPECT_EQ(TLoadedDicom(implicit.Native("abcd", spellsDS)).Pixels(), "abcd");
    EXPECT_EQ(TLoadedDicom(implicit.Native("abcd").mid(132 + 26)).Pixels(), "abcd"); // no preamble, no group 0002

    const QByteArray bare = big.Element(0x0008'0060, "CS", "OT") + big.Native("abcd").mid(132 + 28);
    EXPECT_EQ(TLoadedDicom(bare).Pixels(), "abcd");

    TLoadedDicom swapped(big.Native("abcd", big.Element(0x0028'1204, "OW", "\1\2")));
    EXPECT_EQ(swapped.Tags().GetTag(0x0028, 0x0011)->Data, Words({ 4 }));
    EXPECT_EQ(swapped.Tags().GetTag(0x0028, 0x1204)->Data, "\1\2");

    const QByteArray endless = file.Element(0x0040'A730, "SQ", {}, true) + Words({ 0xFFFE, 0xE000, -1, -1 });
    EXPECT_FALSE(TLoadedDicom(file.Native("abcd", endless.repeated(50'000))).Ok);
}

TEST(DicomReader, FramesAmongFragments)
{
    const TDeepJpegFile first, second = { .PointTransform = 2 };
    const TDicomFile file = { ".4.70", 9, 6, 1, 16, 12, 0, "MONOCHROME2", "32768 65536", "2" };
    const auto halves = [](const QByteArray& data) { return Item(data.first(60)) + Item(data.mid(60)); };
    const QByteArray one = halves(first.Lossless()), two = halves(second.Lossless());
    for (const QByteArray& table :
        { QByteArray(), Words<uint32_t>({ 0, one.size() }), Words<uint32_t>({ 0 }), Words<uint32_t>({ 0, 1 << 30 }) })
        for (int frame = 0; frame < 2; ++frame) {
            const TLoadedDicom loaded(file.Encapsulated(Item(table) + one + two), frame);
            ASSERT_TRUE(loaded.Ok);
            EXPECT_EQ(loaded.Bitmap.Scanline<uint16_t>(5)[8], (frame ? second : first).Sample(8, 5, 0));
        }

    const auto runs = [&](const char* pixels) {
        return halves(Words<uint32_t>({ 1, 64 }) + QByteArray(56, 0) + pixels);
    };
    const TDicomFile packed = { .Syntax = ".5", .Frames = "2" };
    EXPECT_EQ(TLoadedDicom(packed.Encapsulated(Item({}) + runs("\375a") + runs("\375b")), 1).Pixels(), "bbbb");
}

TEST(DicomReader, ReadsLittleOfALongSeries)
{
    struct TCountingStream : QIODevice
    {
        explicit TCountingStream(const QByteArray& file)
            : File(file)
        {
            open(ReadOnly | Unbuffered);
        }
        qint64 size() const override { return File.size(); }
        qint64 writeData(const char*, qint64) override { return -1; }
        qint64 readData(char* data, qint64 size) override
        {
            const QByteArray bytes = File.mid(pos(), size);
            std::ranges::copy(bytes, data);
            Count += bytes.size();
            return bytes.size();
        }
        QByteArray File;
        qint64 Count = 0;
    };
    const TDicomFile native = { .Width = 128, .Height = 64, .Frames = "400" };
    TDicomFile packed = native;
    packed.Syntax = ".5";
    const auto runs = [](char level) {
        return Item(Words<uint32_t>({ 1, 64 }) + QByteArray(56, 0) + ("\x7F" + QByteArray(128, level)).repeated(64));
    };
    for (const QByteArray& file : { native.Native(QByteArray(399 * 8192, 'a') + QByteArray(8192, 'z')),
             packed.Encapsulated(Item({}) + runs('a').repeated(399) + runs('z')) })
        for (const bool paramsOnly : { true, false }) {
            TCountingStream stream(file);
            TIEBitmap bitmap;
            TIOParams params;
            params.ImageIndex = 399;
            TProgressRec progress;
            ReadDICOMStream(stream, bitmap, params, progress, paramsOnly);
            EXPECT_EQ(params.ImageCount, 400);
            EXPECT_TRUE(paramsOnly ? bitmap.IsEmpty() : bitmap.Scanline(63)[127] == 'z');
            EXPECT_GT(stream.Count, 0);
            EXPECT_LT(stream.Count, paramsOnly ? 70'000 : 90'000); // a buffer for the tags; item heads and one frame
        }
}

TEST(DicomReader, SaysWhyNot)
{
    const QByteArray jpeg = Item({}) + Item(TDeepJpegFile().Lossless());
    const QByteArray lossy = Item({}) + Item(TDeepJpegFile { .Width = 4, .Height = 1 }.Block(0, 1));
    const TDicomFile plain;
    const std::pair<QByteArray, const char*> cases[] = {
        { TDicomFile { .Syntax = ".4.80" }.Encapsulated(jpeg), "JPEG-LS" },
        { TDicomFile { .Syntax = ".4.201" }.Encapsulated(jpeg), "high-throughput" },
        { TDicomFile { .Syntax = ".4.102" }.Encapsulated(jpeg), "MPEG" },
        { TDicomFile { .Syntax = ".1.99" }.Native("abcd"), "deflated" },
        { TDicomFile { .Samples = 3, .Allocated = 16, .Stored = 16 }.Native(QByteArray(24, 0)), "3 samples of 16" },
        { TDicomFile { .Syntax = ".5", .Allocated = 32, .Stored = 32 }.Encapsulated(jpeg), "32-bit" },
        { TDicomFile { .Syntax = ".4.90", .Allocated = 32, .Stored = 32 }.Encapsulated(jpeg), "this depth" },
        { plain.Header() + plain.Element(0x7FE0'0008, "OF", QByteArray(16, 0)), "floating-point" },
        { TDicomFile { .Syntax = ".4.70", .Allocated = 16 }.Encapsulated(jpeg), "not those that its tags describe" },
        { TDicomFile { .Syntax = ".4.70", .Allocated = 16 }.Encapsulated(lossy), "not lossless" },
        { TDicomFile { .Width = 60'000, .Height = 60'000 }.Native("abcd"), "cut off" },
        { plain.Header(), "holds no picture" },
    };
    for (const auto& [file, reason] : cases) {
        const TLoadedDicom loaded(file);
        EXPECT_FALSE(loaded.Ok);
        EXPECT_TRUE(loaded.IO.Error().contains(reason)) << reason << ": " << loaded.IO.Error().toStdString();
    }
}
