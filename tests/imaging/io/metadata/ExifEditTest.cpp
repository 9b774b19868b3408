#include "imaging/io/metadata/ExifEdit.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/io/params/ExifValues.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/tiff/IfdWriter.h"
#include "imaging/io/tiff/TagsHandler.h"
#include "platform/ByteReader.h"

#include <gtest/gtest.h>

#include <random>

namespace {

constexpr qsizetype Largest = 65527;
constexpr int TagRating = 18246, TagExif = 34665, TagGPS = 34853;
const QByteArray Stray = QByteArray(400, '\0') + "a maker's preview, which no directory names";

TIETIFFIFDReader ReadPage(const QByteArray& block, int index = 0)
{
    TIETIFFIFDReader reader(block);
    uint64_t first = 0;
    int count = 0;
    if (reader.ReadHeader(first))
        reader.ReadIFD(index, first, count);
    return reader;
}

QByteArray Edited(const QByteArray& block, const std::function<void(TIOParams&)>& edit)
{
    TIOParams params;
    if (!IELoadEXIFFromBuffer(block, params, false))
        return {};
    edit(params);
    return IEEditExifBlockOfFile(params, block, Largest).value_or(QByteArray());
}

void Rate(TIOParams& params)
{
    params.EXIF_XPRating = 4;
}

class ExifEdit : public testing::TestWithParam<std::endian>
{
protected:
    // Without resolution, orientation and version, with a thumbnail of a kind that isn't read.
    QByteArray Block = MakeBlock();

private:
    static QByteArray MakeBlock()
    {
        TIETIFFIFDWriter page(GetParam()), thumbnail(GetParam());
        page.WriteSingleShort(256, 640);
        page.WriteString(271, "A maker");
        page.WriteString(315, "Secret Person");
        page.WriteArrayOfByte(33432, ttAscii, QByteArray(1, '\0'));
        page.WriteSubIFD(TagExif).WriteArrayOfByte(37500, ttUndefined, "a note of an unknown kind");
        TIETIFFIFDWriter& gps = page.WriteSubIFD(TagGPS);
        gps.WriteSingleByte(5, 1);
        gps.WriteString(18, "Secret Place");
        thumbnail.WriteSingleShort(262, 6);
        thumbnail.WriteLinkedData(273, "Secret Pixels.");
        thumbnail.WriteSingleLong(279, 14);
        constexpr uint32_t Second = 300;
        QByteArray block(GetParam() == std::endian::little ? "II*\0\10\0\0\0" : "MM\0*\0\0\0\10", 8);
        block += page.Layout(8, Second);
        block.resize(Second, '\0');
        return block + thumbnail.Layout(Second) + Stray;
    }
};
INSTANTIATE_TEST_SUITE_P(Orders, ExifEdit, testing::Values(std::endian::little, std::endian::big));

} // namespace

TEST_P(ExifEdit, ARatingMovesTheFirstDirectoryAndNothingElse)
{
    EXPECT_EQ(Edited(Block, [](TIOParams&) {}), Block);
    const QByteArray rated = Edited(Block, Rate);
    const TIETIFFIFDReader before = ReadPage(Block), after = ReadPage(rated);
    const auto values = qsizetype(8 + before.TableSize(uint64_t(before.NumTags())));
    EXPECT_EQ(rated.first(4), Block.first(4));
    EXPECT_EQ(rated.sliced(values, Block.size() - values), Block.sliced(values));
    EXPECT_EQ(after.ReadInteger(TagRating, 0, 0), 4);
    ASSERT_EQ(after.NumTags(), before.NumTags() + 1);
    for (int i = 0; i < before.NumTags(); ++i)
        EXPECT_EQ(after.GetDataPos(after.FindTAG(before.GetTag(i))), before.GetDataPos(i));
    EXPECT_TRUE(ReadPage(rated, 1).Has(273));
}

TEST_P(ExifEdit, ThePercentsOfARatingFollowIt)
{
    constexpr int TagPercent = 18249;
    const auto percentAfter = [](int stars, const std::function<void(TIOParams&)>& edit) {
        TIETIFFIFDWriter page(GetParam());
        if (stars >= 0)
            page.WriteSingleShort(TagRating, stars);
        page.WriteSingleShort(TagPercent, 63); // three or four stars, as another program sees it
        const QByteArray head(GetParam() == std::endian::little ? "II*\0\10\0\0\0" : "MM\0*\0\0\0\10", 8);
        return ReadPage(Edited(head + page.Layout(8), edit)).ReadInteger(TagPercent, 0, -1);
    };
    const auto caption = [](TIOParams& params) { params.EXIF_ImageDescription = "Harbour"; };
    const auto unrate = [](TIOParams& params) { params.EXIF_XPRating = -1; };
    EXPECT_EQ(percentAfter(3, Rate), 75);
    EXPECT_EQ(percentAfter(-1, Rate), 75);
    EXPECT_EQ(percentAfter(3, caption), 63);
    EXPECT_EQ(percentAfter(-1, caption), 63);
    EXPECT_EQ(percentAfter(3, unrate), -1);
}

TEST_P(ExifEdit, WhatIsRemovedIsWiped)
{
    const QByteArray cleared = Edited(Edited(Block, Rate), [](TIOParams& params) {
        params.EXIF_Artist.clear();
        params.EXIF_GPSVersionID.clear();
        params.EXIF_Bitmap.reset();
    });
    EXPECT_FALSE(cleared.contains("Secret"));
    EXPECT_FALSE(ReadPage(cleared).Has(TagGPS));
    EXPECT_EQ(ReadPage(cleared, 1).NumTags(), 0);
    EXPECT_EQ(cleared.indexOf(Stray), Block.indexOf(Stray));
    EXPECT_EQ(ReadPage(cleared).ReadString(271), "A maker");
}

TEST_P(ExifEdit, AValueThatTwoEntriesShareStaysForTheOther)
{
    const auto entry = [&](int tag) { return 10 + ReadPage(Block).FindTAG(tag) * 12; };
    Block.replace(entry(315) + 4, 8, Block.sliced(entry(271) + 4, 8));
    const QByteArray edited = Edited(Block, [](TIOParams& params) { params.EXIF_Artist = "Another"; });
    EXPECT_EQ(ReadPage(edited).ReadString(271), "A maker");
    EXPECT_EQ(ReadPage(edited).ReadString(315), "Another");
}

TEST_P(ExifEdit, AValueFarBehindTheEndDoesntMakeItGrow)
{
    IEStore(Block.data() + 10 + ReadPage(Block).FindTAG(315) * 12 + 8, uint32_t(3'000'000'000), GetParam());
    TIOParams params;
    ASSERT_TRUE(IELoadEXIFFromBuffer(Block, params, false));
    params.EXIF_Artist = "Another";
    const QByteArray edited = IEEditExifBlock(params, PTRDIFF_MAX, true).value_or(QByteArray());
    EXPECT_LT(edited.size(), Block.size() + 600);
    EXPECT_EQ(ReadPage(edited).ReadString(315), "Another");
}

TEST_P(ExifEdit, AThousandEditsDontMakeItGrow)
{
    std::mt19937 random(1);
    QByteArray block = Block;
    for (int i = 0; i < 1000; ++i) {
        const int rating = int(random() % 7) - 1;
        const QByteArray artist(random() % 60, 'a');
        const QString comment(random() % 60, u'ä');
        const double latitude = double(random() % 3) * 10.5;
        block = Edited(block, [&](TIOParams& params) {
            params.EXIF_XPRating = rating;
            params.EXIF_Artist = artist;
            params.EXIF_UserComment = comment;
            params.EXIF_GPSVersionID.clear();
            SetEXIF_GPSLatitude(params, latitude);
        });
        TIOParams read;
        ASSERT_TRUE(IELoadEXIFFromBuffer(block, read, false));
        ASSERT_EQ(std::tuple(read.EXIF_XPRating, read.EXIF_Artist, read.EXIF_UserComment, EXIF_GPSLatitude(read)),
            std::tuple(rating, artist, comment, latitude));
        ASSERT_LT(block.size(), Block.size() + 600) << i;
    }
    EXPECT_EQ(block.indexOf(Stray), Block.indexOf(Stray));
    EXPECT_EQ(block.indexOf("a note"), Block.indexOf("a note"));
}

TEST_P(ExifEdit, AFullBlockGivesItsPaddingOrRefuses)
{
    QByteArray padded = Block;
    padded.resize(Largest, '\0');
    const QByteArray rated = Edited(padded, Rate);
    ASSERT_EQ(rated.size(), Largest);
    EXPECT_EQ(ReadPage(rated).ReadInteger(TagRating, 0, 0), 4);
    EXPECT_EQ(rated.indexOf(Stray), Block.indexOf(Stray));

    QByteArray full = Block.chopped(Stray.size()).replace(QByteArray(32, '\0'), QByteArray(32, 'x'));
    full.resize(Largest, 'x');
    EXPECT_TRUE(Edited(full, Rate).isEmpty());
}

TEST_P(ExifEdit, ALinkBehindTheEndDoesntFindTheNewDirectory)
{
    Block.append(Block.size() % 2, '\0');
    IEStore(Block.data() + 10 + ReadPage(Block).NumTags() * 12, uint32_t(Block.size()), GetParam());
    const QByteArray rated = Edited(Block, Rate);
    EXPECT_EQ(ReadPage(rated).ReadInteger(TagRating, 0, 0), 4);
    EXPECT_NE(IELoad<uint32_t>(rated.constData() + 4, GetParam()), uint32_t(Block.size()));
}

TEST_P(ExifEdit, AGroupStaysWhateverTypeItsPointerHas)
{
    const auto comment = [](TIOParams& params) { params.EXIF_UserComment = QStringLiteral("new"); };
    const int entry = 10 + Page(Block).FindTAG(TagExif) * 12;
    for (const TIETagType type : { ttSLong, ttAscii }) {
        IEStore(Block.data() + entry + 2, uint16_t(type), GetParam());
        const QByteArray edited = Edited(Block, comment);
        EXPECT_EQ(edited.contains("a note of an unknown kind"), type == ttSLong);
        EXPECT_EQ(edited.isEmpty(), type == ttAscii); // refused
    }
}

TEST_P(ExifEdit, DamagedBlocksAreRatedOrRefused)
{
    std::mt19937 random(2);
    int rated = 0;
    for (int i = 0; i < 1000; ++i) {
        QByteArray damaged = Block.first(20 + qsizetype(random() % 400));
        for (int k = 0; k < 4; ++k)
            damaged[4 + qsizetype(random() % size_t(damaged.size() - 4))] = char(random() >> (random() % 2 * 27));
        Edited(damaged, [](TIOParams& params) {
            params.EXIF_GPSVersionID.clear();
            params.EXIF_UserComment = QStringLiteral("new");
            params.EXIF_Bitmap = std::make_unique<TIEBitmap>(1, 1);
        });
        const QByteArray edited = Edited(damaged, Rate);
        if (edited.isEmpty())
            continue;
        ++rated;
        ASSERT_EQ(ReadPage(edited).ReadInteger(TagRating, 0, 0), 4) << i;
    }
    EXPECT_GT(rated, 800);
}
