#include "imaging/io/hub/IO.h"
#include "imaging/io/metafile/CharacterSets.h"
#include "imaging/io/settings/IOSettings.h"
#include "tests/imaging/io/metafile/Records.h"
#include "tests/support/Setting.h"

#include <gtest/gtest.h>

namespace {

constexpr int64_t Stock = 0x80000000, One = 0x3F800000, Two = 0x40000000, MinusOne = 0xBF800000, Forty = 0x42200000;
const TNumbers NoPen = { 37, Stock + 8 }, All = { 43, 0, 0, 40, 40 };
const QList<TNumbers> RedBrush = { NoPen, { 39, 1, 0, Red, 0 }, { 37, 1 } };

// The middles of the picture's 4 x 4 cells, row by row.
std::string Cells(const QByteArray& file)
{
    TZidarUdIO io;
    if (!io.LoadFromBuffer(file))
        return io.Error().toStdString();
    const TIEBitmap& bitmap = *io.IEBitmap();
    std::string cells;
    for (int i = 0; i < 16; ++i) {
        const TRGB c = bitmap.GetPixels(bitmap.Width() * (i % 4 * 2 + 1) / 8, bitmap.Height() * (i / 4 * 2 + 1) / 8);
        cells += "kbgcrmy."[(c.r > 127) * 4 + (c.g > 127) * 2 + (c.b > 127)];
        cells += i % 4 == 3 && i < 15 ? " " : "";
    }
    return cells;
}

// 2 x 2 pixels from the bottom up: red and green below blue and black.
TNumbers Dib(int64_t alpha = 0)
{
    return { 40, 2, 2, 0x200001, 0, 0, 0, 0, 0, 0, 0xFF0000 | alpha << 24, 0xFF00 | alpha << 24, 0xFF | alpha << 24,
        0 };
}

TNumbers StretchDib(int sourceHeight, int64_t rop, int x = 0, int width = 40)
{
    return TNumbers { 81, 0, 0, 0, 0, x, 0, 0, 0, 2, sourceHeight, 80, 40, 120, 16, 0, rop << 16, width, 40 } + Dib();
}

TNumbers Transfer(int type, int64_t operation, int64_t alpha = 0)
{
    return TNumbers { type, 0, 0, 0, 0, 0, 0, 40, 40, operation, 0, 0, One, 0, 0, One, 0, 0, 0, 0, 108, 40, 148, 16, 2,
        2 }
    + Dib(alpha);
}

TEST(MetafilePlayer, PlaysEnhancedRecords)
{
    const TNumbers corner = { 43, 0, 0, 10, 10 }, begin = { 59 }, end = { 60 }, inner = { 43, 10, 10, 30, 30 };
    const struct
    {
        const char* What;
        QList<TNumbers> Records;
        const char* Cells;
    } cases[] = {
        { "window and viewport", { { 17, 8 }, { 9, 10, -10 }, { 11, 20, 10 }, { 12, 0, 40 }, corner },
            ".... .... .... rr.." },
        { "isotropic", { { 17, 7 }, { 9, 10, 10 }, { 11, 40, 20 }, corner }, "rr.. rr.. .... ...." },
        { "metric", { { 17, 2 }, { 43, 0, 0, 50, -25 } }, "rr.. .... .... ...." },
        { "world", { { 35, MinusOne, 0, 0, One, Forty, 0 }, { 36, Two, 0, 0, One, 0, 0, 2 }, corner },
            "..rr .... .... ...." },
        { "clip rectangles", { { 30, 0, 0, 30, 30 }, { 29, 10, 10, 20, 20 }, All }, "rrr. r.r. rrr. ...." },
        { "restored clip", { { 33 }, { 30, 0, 0, 1, 1 }, { 34, -1 }, inner }, ".... .rr. .rr. ...." },
        { "clip path", { begin, { 3, 0, 0, 0, 0, 3, 0, 0, 44, 0, 0, 44 }, end, { 67, 5 }, All },
            "rrrr rrr. rr.. r..." },
        { "path with a hole", { begin, All, inner, end, { 62, 0, 0, 0, 0 } }, "rrrr r..r r..r rrrr" },
        { "path of two figures",
            { begin, corner, { 27, 20, 20 }, { 6, 0, 0, 0, 0, 3, 40, 20, 40, 40, 20, 40 }, end, { 62, 0, 0, 0, 0 } },
            "r... .... ..rr ..rr" },
        { "winding path", { { 19, 2 }, begin, All, inner, end, { 62, 0, 0, 0, 0 } }, "rrrr rrrr rrrr rrrr" },
        { "pie", { { 47, -20, -20, 60, 60, 60, 20, 20, 0 } }, "..rr ..rr .... ...." },
        { "clockwise pie", { { 57, 2 }, { 47, -20, -20, 60, 60, 60, 20, 20, 0 } }, "rr.. rr.. rrrr rrrr" },
        { "wide line", { { 38, 2, 0, 8, 0, Blue }, { 37, 2 }, { 27, 5, 5 }, { 54, 35, 35 } }, "b... .b.. ..b. ...b" },
        { "mix", { inner, { 20, 7 }, { 43, 0, 0, 40, 20 } }, "cccc ckkc .rr. ...." },
        { "far beyond the edges", { { 3, 0, 0, 0, 0, 3, -900000, 20, 900000, 20, 0, 900000 } }, ".... .... rrrr rrrr" },
        { "region", { { 74, 0, 0, 0, 0, 48, 32, 1, 1, 0, 0, 0, 0, 0, 0, 30, 20, 40 } }, ".... .... .... rr.." },
        { "flood up to a border",
            { { 38, 2, 0, 1, 0, Blue }, { 37, 2 }, { 27, 0, 47 }, { 54, 47, 0 }, { 53, 2, 2, Blue, 0 } },
            "rrrr rrr. rr.. r..." },
        { "flood of a colour", { { 37, Stock + 4 }, corner, inner, { 37, 1 }, { 53, 20, 20, 0, 1 } },
            "k... .rr. .rr. ...." },
        { "brush origin", { TNumbers { 94, 2, 0, 32, 40, 72, 16 } + Dib(), { 37, 2 }, { 13, 1, 0 }, corner },
            "r... .... .... ...." },
        { "pattern pen",
            { TNumbers { 95, 2, 52, 40, 92, 16, 0x10000, 8, 5, 0, 0, 0 } + Dib(), { 37, 2 }, { 27, 0, 5 },
                { 54, 40, 5 } },
            "gggg .... .... ...." },
        { "gradient", { { 118, 0, 0, 0, 0, 2, 1, 0, 0, 0, 0xFF00, 0, 40, 10, 0, 0xFF00, 0, 1 } },
            "rrbb .... .... ...." },
        { "bitmap", { StretchDib(2, 0xCC) }, "bbkk bbkk rrgg rrgg" },
        { "its first row, mirrored", { StretchDib(1, 0xCC, 40, -40) }, "ggrr ggrr ggrr ggrr" },
        { "source xor destination", { inner, StretchDib(2, 0x66) }, "yy.. ymr. ckym ccmm" },
        { "source and pattern", { StretchDib(2, 0xC0) }, "kkkk kkkk rrkk rrkk" },
        { "colour key", { Transfer(116, Red) }, "bbkk bbkk ..gg ..gg" },
        { "alpha", { Transfer(114, 0x01FF0000, 255) }, "bb.. bb.. rrgg rrgg" },
    };
    for (const auto& c : cases)
        EXPECT_EQ(Cells(Emf(40, 40, RedBrush + c.Records)), c.Cells) << c.What;
}

// An EMF+ record, in a comment of its own.
TNumbers Plus(int type, int64_t flags, const TNumbers& data = {})
{
    const int64_t size = data.size() * 4;
    return TNumbers { 70, size + 16, 0x2B464D45, type | flags << 16, size + 12, size } + data;
}

TNumbers PlusHeader(bool isDual = false)
{
    return Plus(0x4001, isDual, { 0, 1, 96, 96 });
}

TNumbers Reals(std::initializer_list<float> numbers)
{
    TNumbers words;
    for (const float number : numbers)
        words << std::bit_cast<uint32_t>(number);
    return words;
}

constexpr int64_t PlusRed = 0xFFFF0000, PlusBlue = 0xFF0000FF;

TNumbers PlusBox(float x, float y, float width, float height, int64_t color = PlusRed)
{
    return Plus(0x400A, 0x8000, TNumbers { color, 1 } + Reals({ x, y, width, height }));
}

TEST(MetafilePlayer, PlaysPlusRecords)
{
    const TNumbers all = PlusBox(0, 0, 40, 40), corner = PlusBox(0, 0, 10, 10), whole = Reals({ 0, 0, 40, 40 });
    const TNumbers inner = Reals({ 10, 10, 20, 20 }), red = { PlusRed };
    const TNumbers pen = Plus(0x4008, 0x201, TNumbers { 0, 0, 0, 0 } + Reals({ 8 }) + TNumbers { 0, 0, PlusBlue });
    const TNumbers triangle =
        Plus(0x4008, 0x302, TNumbers { 0, 3, 0 } + Reals({ 0, 0, 44, 0, 0, 44 }) + TNumbers { 0x810100 });
    const TNumbers picture = { 0, 1, 2, 2, 8, 0x26200A, 0, PlusBlue, 0xFF000000, PlusRed, 0 };
    const TNumbers drawPicture = Plus(0x401A, 3, TNumbers { 0, 2 } + Reals({ 0, 0, 2, 2 }) + whole);
    const QByteArray nested = Emf(40, 40, RedBrush + QList<TNumbers> { { 43, 0, 0, 20, 40 } });
    TNumbers metafile = { 0, 2, 3, nested.size() };
    for (TByteReader words(nested); !words.AtEnd();)
        metafile << words.LE<uint32_t>();
    const struct
    {
        const char* What;
        QList<TNumbers> Records;
        const char* Cells;
    } cases[] = {
        { "short coordinates", { Plus(0x400A, 0xC000, { PlusRed, 1, 10 << 16, 10 << 16 | 20 }) },
            ".... rr.. .... ...." },
        { "steps", { Plus(0x400C, 0x8800, { PlusRed, 4, 0x00141414, 0x006C1400 }) }, ".... .... ..rr ..rr" },
        { "pie", { Plus(0x4010, 0x8000, red + Reals({ 0, 90, -20, -20, 80, 80 })) }, ".... .... ..rr ..rr" },
        { "line", { pen, Plus(0x400D, 1, TNumbers { 2 } + Reals({ 0, 0, 40, 40 })) }, "b... .b.. ..b. ...b" },
        { "path", { triangle, Plus(0x4014, 0x8002, red) }, "rrrr rrr. rr.. r..." },
        { "transforms in their order",
            { Plus(0x402D, 0, Reals({ 10, 0 })), Plus(0x402E, 0x2000, Reals({ 2, 1 })), corner },
            "..rr .... .... ...." },
        { "page unit", { Plus(0x4030, 4, Reals({ 0.25 })), PlusBox(0, 0, 1, 0.5) }, "rr.. .... .... ...." },
        { "excluded rectangle", { Plus(0x4032, 0x400, inner), all }, "rrrr r..r r..r rrrr" },
        { "restored clip", { Plus(0x4025, 0, { 7 }), Plus(0x4032, 0, inner), Plus(0x4026, 0, { 7 }), corner },
            "r... .... .... ...." },
        { "container", { Plus(0x4032, 0, inner), Plus(0x4028, 0, { 1 }), Plus(0x4031, 0), all },
            ".... .rr. .rr. ...." },
        { "region",
            { Plus(0x4008, 0x400,
                  TNumbers { 0, 2, 3, 0x10000000 } + inner + TNumbers { 0x10000000 } + Reals({ 0, 0, 20, 20 })),
                Plus(0x4013, 0x8000, red) },
            "rr.. r.r. .rr. ...." },
        { "gradient",
            { Plus(0x4008, 0x100, TNumbers { 0, 4, 0, 0 } + whole + TNumbers { PlusRed, PlusBlue, 0, 0 }),
                Plus(0x400A, 0, TNumbers { 0, 1 } + Reals({ 0, 0, 40, 10 })) },
            "rrbb .... .... ...." },
        { "bitmap", { Plus(0x4008, 0x503, picture), drawPicture }, "bbkk bbkk rr.. rr.." },
        { "object in two records",
            { Plus(0x4008, 0x8503, TNumbers { 44 } + picture.first(5)),
                Plus(0x4008, 0x8503, TNumbers { 44 } + picture.sliced(5)), drawPicture },
            "bbkk bbkk rr.. rr.." },
        { "metafile", { Plus(0x4008, 0x503, metafile), Plus(0x401A, 3, TNumbers { 0, 2 } + whole + inner) },
            ".... .r.. .r.. ...." },
        { "EMF records between", RedBrush + QList<TNumbers> { PlusBox(0, 0, 40, 10, PlusBlue), { 43, 0, 0, 10, 20 } },
            "rbbb r... .... ...." },
    };
    for (const auto& c : cases)
        EXPECT_EQ(Cells(Emf(40, 40, QList<TNumbers> { PlusHeader() } + c.Records)), c.Cells) << c.What;
}

TEST(MetafilePlayer, ADualFileIsDrawnOnce)
{
    EXPECT_EQ(Cells(Emf(40, 40, { PlusHeader(true), PlusBox(0, 0, 40, 40) })), ".... .... .... ....");
}

TEST(MetafilePlayer, ObjectsOfWindowsMetafilesTakeTheLowestFreePlace)
{
    const QList<TNumbers> records = { { 0x20C, -4, 4 }, { 0x20B, 4, 0 }, { 0x2FA, 5, 0, 0, 0, 0 }, { 0x12D, 0 },
        { 0x2FC, 0, 0xFF, 0, 0 }, { 0x2FC, 0, 0xFF00, 0, 0 }, { 0x1F0, 1 }, { 0x2FC, 0, 0, 0xFF, 0 }, { 0x12D, 1 },
        { 0x41B, 1, 2, 0, 0 }, { 0x12D, 2 }, { 0x324, 4, 3, 2, 4, 2, 4, 4, 3, 4 } };
    EXPECT_EQ(Cells(Wmf(40, 40, records)), "...g ...g .... bb..");
}

TEST(MetafilePlayer, AFileWithoutAnySizeIsAsLargeAsWhatItPaints)
{
    TZidarUdIO io;
    ASSERT_TRUE(io.LoadFromBuffer(Wmf(0, 0, { { 0x61D, 0x42, 0, 30, 50, 100, 100 } }, false)));
    EXPECT_EQ(io.IEBitmap()->Width(), 50);
    EXPECT_EQ(io.IEBitmap()->Height(), 30);
    EXPECT_EQ(TRGB2TColor(io.IEBitmap()->GetPixels(0, 0)), clBlack);
}

TEST(MetafilePlayer, TextStandsByItsAlignmentAndAdvances)
{
    const TNumbers font = { 0x2FB, -10, 0, 0, 0, 400, 0, 0, 0, 0, 0 };
    const auto text = [&](int align, int x) {
        return Cells(Wmf(40, 40,
            { font, { 0x12D, 0 }, { 0x201, 0xFF, 0 }, { 0x12E, align }, { 0xA32, 20, x, 2, 0, 0x2020, 10, 10 } }));
    };
    EXPECT_EQ(text(0, 0), ".... .... rr.. ....");
    EXPECT_EQ(text(2 + 8, 40), ".... ..rr .... ....");
    EXPECT_EQ(text(6 + 24, 20), ".... .rr. .... ....");
}

TEST(MetafilePlayer, BytesBecomeCharactersByTheFontsSet)
{
    TIEMetaText text = { .Advances = { { 1, 0 }, { 2, 0 }, { 4, 0 } } };
    IEDecodeMetaText("\x82\xA0z", { .CharSet = 128 }, text);
    EXPECT_EQ(text.Text, u"あz");
    EXPECT_EQ(text.Advances, QList<QPointF>({ { 3, 0 }, { 4, 0 } }));
    EXPECT_EQ(IEFromSymbolFont(QStringLiteral(u"a\u00B9\uF0E5"), { .Face = QStringLiteral("Symbol") }), u"α≠∑");
}

TEST(MetafilePlayer, FailuresSayWhy)
{
    const auto failure = [](const QByteArray& file) {
        TZidarUdIO io;
        EXPECT_FALSE(io.LoadFromBuffer(file));
        return io.Failure().Kind;
    };
    EXPECT_EQ(failure(Emf(40, 40, { All }).chopped(24)), iefkDamaged);
    EXPECT_EQ(failure(Wmf(0, 10, {})), iefkDamaged);
    EXPECT_EQ(failure(Emf(40, 40, { { 70, 20, 0x2B464D45, 0x4001, 28, 16, 0 } })), iefkDamaged);

    EXPECT_EQ(failure(Emf(40, 40, QList<TNumbers>(100'000, { 33 }))), iefkDamaged); // saved states

    const auto base = WithSetting(IEIOSettings().DecodingBudgetBase, 1 << 20);
    const auto perByte = WithSetting(IEIOSettings().DecodingBudgetPerByte, 0);
    EXPECT_EQ(failure(Emf(400, 400, QList<TNumbers>(1000, { 43, 0, 0, 400, 400 }))), iefkOverBudget);
}

} // namespace
