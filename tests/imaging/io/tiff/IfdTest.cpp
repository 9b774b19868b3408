#include "imaging/io/streams/FileNotes.h"
#include "imaging/io/tiff/IfdReader.h"
#include "imaging/io/tiff/IfdWriter.h"
#include "imaging/io/tiff/TagsReader.h"
#include "platform/ByteReader.h"
#include "platform/Streams.h"

#include <gtest/gtest.h>

namespace {

QByteArray Header(std::endian order, uint32_t first = 8)
{
    QByteArray header =
        order == std::endian::little ? QByteArray("II\x2A\0\0\0\0\0", 8) : QByteArray("MM\0\x2A\0\0\0\0", 8);
    IEStore(header.data() + 4, first, order);
    return header;
}

// Directories one after the other, each with the number of entries given, and the offsets that link them.
QByteArray Chain(std::initializer_list<int> entryCounts, uint32_t lastNext = 0)
{
    QByteArray file = Header(std::endian::little);
    size_t left = entryCounts.size();
    for (const int count : entryCounts) {
        TIETIFFIFDWriter writer;
        for (int i = 0; i < count; ++i)
            writer.WriteSingleLong(256 + i, uint32_t(file.size()));
        const auto size = uint32_t(writer.Layout(0).size());
        file += writer.Layout(uint32_t(file.size()), --left ? uint32_t(file.size()) + size : lastNext);
    }
    return file;
}

} // namespace

class TiffDirectory : public ::testing::TestWithParam<std::endian>
{ };
INSTANTIATE_TEST_SUITE_P(ByteOrder, TiffDirectory, ::testing::Values(std::endian::little, std::endian::big));

TEST_P(TiffDirectory, ReadsBackEveryKindOfValue)
{
    const std::endian order = GetParam();
    TIETIFFIFDWriter writer(order);
    writer.WriteString(305, "five5");
    writer.WriteString(271, "abc");
    writer.WriteSingleShort(274, 0x0102);
    writer.WriteMultiShort(258, std::array { 1, 2 });
    writer.WriteMultiShort(297, std::array { 7, 8, 65535 });
    writer.WriteSingleLong(256, 0xFFFFFFF0);
    writer.WriteSingleRational(282, 72);
    writer.WriteSingleRational(37380, -0.75, ttSRational);
    writer.WriteWideString(40091, QStringLiteral("ñ"));
    writer.WriteWideString(40092, QStringLiteral("año"));
    writer.WriteSingleByte(5, 200);
    TIETIFFIFDWriter& sub = writer.WriteSubIFD(34665);
    sub.WriteMultiRational(33434, std::array { 0.004, 0.5 });
    const QByteArray file = Header(order) + writer.Layout(8);

    TIEMemoryStream stream;
    stream.write("odd start" + file);
    for (TIETIFFIFDReader reader : { TIETIFFIFDReader(file), TIETIFFIFDReader(stream, 9) }) {
        uint64_t first = 0;
        ASSERT_TRUE(reader.ReadHeader(first));
        ASSERT_TRUE(reader.ReadIFD(first));
        EXPECT_EQ(reader.LittleEndian, order == std::endian::little);
        EXPECT_EQ(reader.NumTags(), 12);
        EXPECT_EQ(reader.ReadString(305), "five5");
        EXPECT_EQ(reader.GetDataNum(reader.FindTAG(305)), 6u);
        EXPECT_EQ(reader.GetDataPos(reader.FindTAG(305)) % 2, 0u);
        EXPECT_EQ(reader.ReadString(271), "abc");
        EXPECT_EQ(reader.ReadInteger(274, 0, -1), 258);
        EXPECT_EQ(reader.ReadArrayIntegers(258), (std::vector<int64_t> { 1, 2 }));
        EXPECT_EQ(reader.ReadArrayIntegers(297), (std::vector<int64_t> { 7, 8, 65535 }));
        EXPECT_EQ(reader.ReadInteger(297, 2, -1), 65535);
        EXPECT_EQ(reader.ReadInteger(256, 0, -1), 0xFFFFFFF0);
        EXPECT_EQ(reader.ReadRational(282, 0, -1), 72);
        EXPECT_EQ(reader.ReadInteger(282, 0, -1), 72);
        EXPECT_EQ(reader.ReadURational(37380, 0, -1), -0.75);
        EXPECT_EQ(reader.ReadWideString(40091), QStringLiteral("ñ"));
        EXPECT_EQ(reader.ReadWideString(40092), QStringLiteral("año"));
        EXPECT_EQ(reader.ReadInteger(5, 0, -1), 200);
        EXPECT_EQ(reader.ReadInteger(999, 0, -1), -1);

        const TIETIFFIFDReader exif = reader.SubIFD(34665);
        EXPECT_EQ(exif.ReadRational(33434, 0, -1), 0.004);
        EXPECT_EQ(exif.ReadRational(33434, 1, -1), 0.5);
        EXPECT_EQ(exif.ReadRational(33434, 2, -1), -1);
        EXPECT_EQ(reader.SubIFD(34853).NumTags(), 0);
    }
}

TEST(TiffFractions, AreTheSimplestThatGiveTheValue)
{
    const struct
    {
        double Value;
        int64_t Numerator, Denominator;
    } cases[] = { { 72, 72, 1 }, { 0.5, 1, 2 }, { -0.75, -3, 4 }, { 0.004, 1, 250 }, { 1e-6, 1, 1000000 },
        { 59.34, 2967, 50 }, { 0, 0, 1 }, { 0.1 + 0.2, 3, 10 }, { 4294967295.0, 4294967295, 1 }, { NAN, 0, 1 } };
    for (const auto& c : cases) {
        const TIEFraction fraction = IEToFraction(c.Value);
        EXPECT_EQ(fraction.Numerator, c.Numerator) << c.Value;
        EXPECT_EQ(fraction.Denominator, c.Denominator) << c.Value;
    }
    for (const double value : { 3.14159265358979, 1e9 + 0.123, 2.5e-9, 0.9999999999 }) {
        const TIEFraction fraction = IEToFraction(value);
        EXPECT_NEAR(double(fraction.Numerator) / double(fraction.Denominator), value, std::max(5e-9, value * 1e-9));
    }
}

TEST(TiffChains, AreCountedWithoutEmptyOrRepeatedDirectories)
{
    int count = 0;
    TIETIFFIFDReader pages(Chain({ 1, 0, 3 }));
    ASSERT_TRUE(pages.ReadIFD(1, 8, count));
    EXPECT_EQ(count, 2);
    EXPECT_EQ(pages.NumTags(), 3);
    EXPECT_FALSE(pages.ReadIFD(2, 8, count));

    TIETIFFIFDReader loop(Chain({ 1, 2, 1 }, 8));
    ASSERT_TRUE(loop.ReadIFD(2, 8, count));
    EXPECT_EQ(count, 3);
}

TEST(TiffChains, AreWalkedOnceWhereThePlacesAreKept)
{
    struct TCountingBuffer : QBuffer
    {
        qint64 readData(char* data, qint64 size) override { return ++Reads, QBuffer::readData(data, size); }
        int Reads = 0;
    };
    constexpr int Pages = 1000;
    QByteArray file("II*\0\x08\0\0\0", 8);
    for (int i = 0; i < Pages; ++i) { // of one tag, whose value is the page's number
        const uint32_t next = i + 1 < Pages ? uint32_t(8 + 18 * (i + 1)) : 0;
        QByteArray directory("\1\0\0\1\4\0\1\0\0\0", 10);
        file += directory + QByteArray(reinterpret_cast<const char*>(&i), 4)
            + QByteArray(reinterpret_cast<const char*>(&next), 4);
    }
    TCountingBuffer stream;
    stream.setData(file);
    ASSERT_TRUE(stream.open(QIODevice::ReadOnly | QIODevice::Unbuffered));
    const TIEFileNotesScope notes(stream);
    for (int i = 0; i < Pages; ++i) {
        TIETIFFIFDReader reader(stream);
        int count = 0;
        ASSERT_TRUE(reader.ReadIFD(i, 8, count));
        ASSERT_EQ(std::pair(count, reader.ReadInteger(256, 0, -1)), std::pair(Pages, int64_t(i)));
    }
    EXPECT_LT(stream.Reads, 10 * Pages);
}

TEST(TiffChains, DamagedDirectoriesStayWithinTheirData)
{
    const QByteArray file = Chain({ 3 });
    int count = 0;
    TIETIFFIFDReader cut(file.first(file.size() - 8)); // into the third entry
    ASSERT_TRUE(cut.ReadIFD(0, 8, count));
    EXPECT_TRUE(cut.IsIncomplete());
    EXPECT_EQ(cut.NumTags(), 2);
    EXPECT_FALSE(TIETIFFIFDReader(file.first(9)).ReadIFD(8));
    EXPECT_FALSE(TIETIFFIFDReader(file).ReadIFD(UINT64_MAX));

    // Counts and offsets that lead out of the file.
    TIETIFFIFDWriter writer;
    writer.AddTag(1, ttLong, 0xFFFFFFFF, 20);
    writer.AddTag(2, ttAscii, 100, 0xFFFFFFFF);
    writer.AddTag(3, TIETagType(99), 100, 8);
    writer.AddTag(4, ttRational, 3, 40);
    TIETIFFIFDReader reader(Header(std::endian::little) + writer.Layout(8));
    ASSERT_TRUE(reader.ReadIFD(8));
    EXPECT_LE(reader.ReadArrayIntegers(1).size(), 16u);
    EXPECT_EQ(reader.ReadInteger(1, 0x7FFFFFFF, -1), 0);
    EXPECT_TRUE(reader.ReadString(2).isEmpty());
    EXPECT_TRUE(reader.ReadRawData(3).isEmpty());
    EXPECT_FALSE(reader.HasAllData(0));
    EXPECT_EQ(reader.ReadRational(4, 2, -5), -5);
}

TEST(TiffChains, BigTIFF)
{
    QByteArray file("II\x2B\0\x08\0\0\0\x10\0\0\0\0\0\0\0\2\0\0\0\0\0\0\0", 24);
    const auto entry = [](uint16_t tag, uint16_t type, uint64_t count, uint64_t value) {
        QByteArray bytes(20, '\0');
        IEStoreLE16(bytes.data(), tag);
        IEStoreLE16(bytes.data() + 2, type);
        IEStoreLE64(bytes.data() + 4, count);
        IEStoreLE64(bytes.data() + 12, value);
        return bytes;
    };
    file += entry(273, ttLong8, 1, 0x123456789A) + entry(305, ttAscii, 8, 0x6867666564636261) + QByteArray(8, '\0');
    TIETIFFIFDReader reader(file);
    uint64_t first = 0;
    int count = 0;
    ASSERT_TRUE(reader.ReadHeader(first));
    ASSERT_TRUE(reader.ReadIFD(0, first, count));
    EXPECT_EQ(count, 1);
    EXPECT_EQ(reader.ReadInteger(273, 0, 0), 0x123456789A);
    EXPECT_EQ(reader.ReadString(305), "abcdefgh");
}

TEST(TiffTagsReader, ShowsAPageAndWhatItPointsTo)
{
    TIETIFFIFDWriter page;
    page.WriteString(305, "software");
    page.WriteSubIFD(34665).WriteMultiShort(34855, std::array { 100, 200 });
    TIEMemoryStream stream;
    stream.write(Header(std::endian::little) + page.Layout(8));
    const TIETIFTagsReader reader(stream, 0);
    EXPECT_EQ(reader.ImageCount(), 1);
    EXPECT_EQ(reader.GetString(305), QByteArray("software\0", 9));
    EXPECT_EQ(reader.TagLength(305), 9);
    const TIETIFTagsReader exif(reader, 34665);
    EXPECT_EQ(exif.GetIntegerIndexed(34855, 1), 200);
    EXPECT_FALSE(TIETIFTagsReader(stream, 1).TagExists(305));
}
