#include "imaging/io/tiff/TiffHandler.h"
#include "imaging/bitmap/Exception.h"
#include "platform/Streams.h"
#include "tests/support/TiffFiles.h"

#include <gtest/gtest.h>

class TiffPages : public ::testing::TestWithParam<TTiffLayout>
{ };
INSTANTIATE_TEST_SUITE_P(Layouts, TiffPages,
    ::testing::Values(TTiffLayout { std::endian::little, false }, TTiffLayout { std::endian::big, false },
        TTiffLayout { std::endian::little, true }, TTiffLayout { std::endian::big, true }));

TEST_P(TiffPages, ComeOutInAnotherOrderWithEverythingOnThem)
{
    const QByteArray file = MakeTiff(GetParam(), 3);
    TIETIFFHandler pages;
    ASSERT_TRUE(pages.ReadBlock(file));
    EXPECT_EQ(pages.PageCount(), 3);
    EXPECT_EQ(pages.LittleEndian(), GetParam().Order == std::endian::little);
    ASSERT_TRUE(pages.MovePage(2, 0));
    ASSERT_TRUE(pages.DeletePage(1)); // the former first one

    TIEMemoryStream result;
    result.write("before"); // offsets count from where the file begins
    ASSERT_TRUE(pages.WriteStream(result)) << pages.Error().toStdString();
    const QByteArray written = result.data().sliced(6);
    EXPECT_EQ(DescribeTiff(written), DescribeTiff(file, { 2, 1 }));
    EXPECT_FALSE(written.contains("pixels of page 0"));
}

TEST(TiffHandler, WritesOnePageAlone)
{
    const QByteArray file = MakeTiff({}, 3);
    TIETIFFHandler pages;
    ASSERT_TRUE(pages.ReadBlock(file));
    TIEMemoryStream result;
    ASSERT_TRUE(pages.WriteStream(result, 1));
    EXPECT_EQ(DescribeTiff(result.data()), DescribeTiff(file, { 1 }));
}

TEST(TiffHandler, TellsItsProgressAndTheEndOfWork)
{
    TIETIFFHandler pages;
    std::vector<int> percents;
    int ends = 0;
    pages.OnProgress = [&](int percent) { percents.push_back(percent); };
    pages.OnFinishWork = [&] { ++ends; };
    TIEMemoryStream file, result;
    file.write(MakeTiff({}, 3));
    ASSERT_TRUE(file.seek(0) && pages.ReadStream(file));
    EXPECT_FALSE(std::exchange(percents, {}).empty());
    EXPECT_EQ(ends, 1);
    ASSERT_TRUE(pages.WriteStream(result));
    EXPECT_TRUE(percents.size() > 1 && std::ranges::is_sorted(percents));
    EXPECT_EQ(ends, 2);
}

TEST(TiffHandler, MergesOnlyFilesOfOneByteOrder)
{
    const QByteArray big = MakeTiff({ std::endian::big, false }, 1), little = MakeTiff({}, 2);
    TIETIFFHandler pages;
    EXPECT_TRUE(pages.InsertTIFFBlock(little, 0));
    EXPECT_TRUE(pages.InsertTIFFBlock(MakeTiff({ std::endian::little, true }, 1), 1));
    EXPECT_THROW(pages.InsertTIFFBlock(big, 0), EIEException);
    TIEMemoryStream result;
    ASSERT_TRUE(pages.WriteStream(result)) << pages.Error().toStdString();
    EXPECT_EQ(DescribeTiff(result.data()), DescribeTiff(little, { 0, 0, 1 }));
}

TEST(TiffHandler, RefusesWhatItCantMoveWithoutALoss)
{
    const auto moves = [](QByteArray file) {
        TIETIFFHandler pages;
        TIEMemoryStream result;
        return pages.ReadBlock(file) && pages.WriteStream(result);
    };
    const QByteArray file = MakeTiff({}, 2);
    ASSERT_TRUE(moves(file));
    const auto with = [&file](int tag, int field, uint32_t value) {
        QByteArray changed = file;
        const qsizetype entry = FindTiffEntry(file, tag);
        IEStoreLE32(changed.data() + entry + field, value);
        return changed;
    };
    EXPECT_FALSE(moves(with(TiffTags::Description, 8, 0x7FFFFFF0))) << "a text outside the file";
    EXPECT_FALSE(moves(with(TiffTags::StripByteCounts, 8, 0x7FFFFFF0))) << "image data outside the file";
    EXPECT_FALSE(moves(with(TiffTags::StripByteCounts, 8, 0))) << "image data of unknown size";
    EXPECT_FALSE(moves(with(TiffTags::ExifIFD, 8, 0x7FFFFFF0))) << "a directory outside the file";
    EXPECT_FALSE(moves(with(TiffTags::Photometric, 8, 32803))) << "camera data";
    EXPECT_FALSE(moves("II\x2B and nothing that makes sense"));
}

TEST(TiffHandler, SmallFilesDontGrowIntoHugeOnes)
{
    TTiffMaker maker({});
    const uint64_t data = maker.PutData(QByteArray(200'000, 'x'));
    TTiffMaker::TTags tags;
    for (int i = 0; i < 1000; ++i) // each a little further on than the one before
        tags[1000 + i] = { ttByte, 199'000, {}, data + uint64_t(i) };
    maker.PutPage(tags);
    TIETIFFHandler pages;
    ASSERT_TRUE(pages.ReadBlock(maker.File()));
    TIEMemoryStream result;
    EXPECT_FALSE(pages.WriteStream(result));
    EXPECT_LT(result.size(), 2'000'000);
}

TEST(TiffHandler, DirectoriesThatLieOverEachOtherDontFillTheMemory)
{
    constexpr int Entries = 0xFFFF, Pages = 60, EntrySize = 12, First = 8;
    QByteArray file("II*\0\x08\0\0\0\xFF\xFF", First + 2);
    file += QByteArray("\x40\x9C\3\0\1\0\0\0\1\0\xFF\xFF", EntrySize).repeated(Entries + Pages);
    for (int page = 0; page < Pages; ++page)
        IEStoreLE32(file.data() + First + 2 + (page + Entries) * EntrySize, uint32_t(First + (page + 1) * EntrySize));
    TIETIFFHandler pages;
    EXPECT_TRUE(pages.ReadBlock(file));
    EXPECT_LT(pages.PageCount(), 10);
}

TEST(TiffHandler, ReadsAndChangesTags)
{
    TIETIFFHandler pages;
    pages.InsertPage(0);
    ASSERT_TRUE(pages.SetValue(0, 282, ttRational, 0.5));
    ASSERT_TRUE(pages.SetValue(0, 270, ttAscii, QByteArray("text")));
    ASSERT_TRUE(pages.SetValueRAW(0, 305, ttAscii, 6, QByteArray("ab\0c\0\0", 6)));
    ASSERT_TRUE(pages.SetValue(0, 256, ttShort, 500));
    ASSERT_TRUE(pages.SetValue(0, 256, ttShort, 600));
    EXPECT_FALSE(pages.SetValueRAW(0, 306, ttShort, 2, "odd"));

    TIEMemoryStream stream;
    ASSERT_TRUE(pages.WriteStream(stream));
    TIETIFFHandler read;
    ASSERT_TRUE(read.ReadBlock(stream.data()));
    EXPECT_EQ(read.GetTagsCount(0), 4);
    EXPECT_EQ(read.GetTagCode(0, 0), 256);
    const auto value = [&read](int tag) { return read.GetValue(0, read.FindTag(0, tag)); };
    EXPECT_EQ(value(256).toInt(), 600);
    EXPECT_EQ(value(282).toDouble(), 0.5);
    EXPECT_EQ(read.GetValueRAW(0, read.FindTag(0, 282)), QByteArray("\x88\x13\0\0\x10\x27\0\0", 8)); // 5000/10000
    EXPECT_EQ(value(270).toByteArray(), "text");
    EXPECT_EQ(read.GetString(0, read.FindTag(0, 305)), QByteArray("ab\0c", 4));
    EXPECT_EQ(read.FindTag(0, 999), -1);
    EXPECT_EQ(read.GetTagCode(1, 0), -1);
    EXPECT_EQ(TIETIFFHandler::GetTagDescription(34853), "EXIF GPS IFD");
    EXPECT_EQ(TIETIFFHandler::GetTagDescription(1), "Unknown");
}
