#include "imaging/io/tiff/TagsHandler.h"
#include "imaging/io/tiff/IfdWriter.h"
#include "platform/ByteReader.h"

#include <gtest/gtest.h>

namespace {

QByteArray Directory(std::endian order, uint32_t position)
{
    TIETIFFIFDWriter writer(order);
    writer.WriteSingleShort(1, 258);
    writer.WriteString(2, "a long text");
    return writer.Layout(position);
}

constexpr uint32_t Place = 1000; // of the note behind the TIFF header

} // namespace

TEST(MakerNote, OwnHeaderDecidesByteOrderAndOffsets)
{
    const QByteArray note = QByteArray("Nikon\0\x02\x10\0\0MM\0\x2A\0\0\0\x08", 18) + Directory(std::endian::big, 8);
    TIETagsHandler handler;
    ASSERT_TRUE(handler.ReadFromBuffer(note, Place, true));
    EXPECT_EQ(handler.GetInteger(1), 258);
    EXPECT_EQ(handler.GetString(2), QByteArray("a long text\0", 12));
    EXPECT_EQ(handler.WriteToBuffer(5000), note); // nothing in it depends on its place
}

TEST(MakerNote, DirectoryBehindAnOffset)
{
    const QByteArray note = QByteArray("FUJIFILM\x0C\0\0\0", 12) + Directory(std::endian::little, 12);
    TIETagsHandler handler;
    ASSERT_TRUE(handler.ReadFromBuffer(note, Place, false));
    EXPECT_EQ(handler.GetString(2).first(6), "a long");
    EXPECT_EQ(handler.WriteToBuffer(5000), note);
}

TEST(MakerNote, AbsoluteOffsetsFollowTheNote)
{
    for (const QByteArray& signature : { QByteArray(), QByteArray("Panasonic\0\0\0", 12) }) {
        const auto noteAt = [&](uint32_t place) {
            return signature + Directory(std::endian::big, place + uint32_t(signature.size())) + "private data";
        };
        TIETagsHandler handler;
        ASSERT_TRUE(handler.ReadFromBuffer(noteAt(Place), Place, false));
        EXPECT_EQ(handler.GetString(2).first(6), "a long");
        EXPECT_EQ(handler.WriteToBuffer(Place), noteAt(Place));
        EXPECT_EQ(handler.WriteToBuffer(5000), noteAt(5000));
    }
}

TEST(MakerNote, KeepsItsByteOrderAndTellsItsNewPlace)
{
    const auto noteAt = [](uint32_t place) {
        char footer[8] = { 'I', 'I', 0x2A, 0 };
        IEStoreLE32(footer + 4, place);
        return Directory(std::endian::little, place) + QByteArray(footer, 8);
    };
    for (const bool isEnclosingLittleEndian : { true, false }) {
        TIETagsHandler handler;
        ASSERT_TRUE(handler.ReadFromBuffer(noteAt(Place), Place, isEnclosingLittleEndian));
        EXPECT_EQ(handler.GetInteger(1), 258);
        EXPECT_EQ(handler.WriteToBuffer(5000), noteAt(5000));
        ASSERT_TRUE(handler.ReadFromBuffer(noteAt(Place), Place + 164, isEnclosingLittleEndian)); // by others
        EXPECT_EQ(handler.GetString(2).first(6), "a long");
        EXPECT_EQ(handler.WriteToBuffer(5000), noteAt(5000));
    }
}

TEST(MakerNote, UnknownLayoutsKeepTheirBytes)
{
    QByteArray tooMany(300 * 12 + 6, '\0');
    tooMany[0] = char(300 & 0xFF);
    tooMany[1] = char(300 >> 8);
    for (const QByteArray& note : { tooMany, QByteArray("\x10\0\1\0", 4), QByteArray("Nikon\0\x02\x10\0\0MM", 12),
             QByteArray("x"), QByteArray() }) {
        TIETagsHandler handler;
        EXPECT_FALSE(handler.ReadFromBuffer(note, Place, true));
        EXPECT_EQ(handler.WriteToBuffer(5000), note);
        EXPECT_EQ(handler.GetInteger(1), 0);
        EXPECT_FALSE(handler.ReadFromBuffer(note, Place, true, true));
        EXPECT_EQ(handler.UnparsedDataLength(), 0);
    }
    TIETagsHandler handler;
    handler.ReadFromBufferUnparse(QByteArray(70000, 'x'), Place);
    EXPECT_TRUE(handler.WriteToBuffer(Place).isEmpty());
}
