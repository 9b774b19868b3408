#include "platform/Streams.h"
#include "imaging/io/streams/BufferedReadStream.h"
#include "imaging/io/streams/BufferedWriteStream.h"
#include "imaging/io/streams/StreamHelpers.h"

#include <gtest/gtest.h>

namespace {

QByteArray Counting(int size)
{
    QByteArray bytes(size, 0);
    for (int i = 0; i < size; ++i)
        bytes[i] = char(i * 7);
    return bytes;
}

// Takes only so many bytes, as a full disk does.
class TSmallDisk : public QIODevice
{
public:
    explicit TSmallDisk(qint64 room)
        : Room(room)
    {
        open(QIODevice::WriteOnly | QIODevice::Unbuffered);
    }
    qint64 Room;

protected:
    qint64 readData(char*, qint64) override { return -1; }
    qint64 writeData(const char*, qint64 size) override
    {
        const qint64 taken = std::min(size, Room);
        Room -= taken;
        return taken;
    }
};

// The same behaviour over memory that is read in place, memory that isn't, and a file.
class BufferedReadStream : public testing::TestWithParam<int>
{
protected:
    QByteArray Content = Counting(1000);
    TIEBlockStream Block { Content };
    TIEMemoryStream Memory;
    TIETemporaryFileStream File;
    QIODevice* Source = nullptr;

    void SetUp() override
    {
        Memory.write(Content);
        File.write(Content);
        QIODevice* sources[] = { &Block, &Memory, &File };
        Source = sources[GetParam()];
        Source->seek(0);
    }
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Sources, BufferedReadStream, testing::Values(0, 1, 2));

TEST_P(BufferedReadStream, ReadsInAnyPieces)
{
    for (const int bufferSize : { 0, 1, 16, 333, 4096 }) {
        Source->seek(0);
        TIEBufferedReadStream stream(*Source, bufferSize);
        QByteArray read;
        for (int piece = 1; stream.Left() > 0; piece = piece * 2 % 97) {
            if (piece % 3 == 0)
                read += char(stream.Byte());
            else
                read += stream.Bytes(std::min<int64_t>(piece, stream.Left()));
            EXPECT_FALSE(stream.OverPosition());
        }
        EXPECT_EQ(read, Content);
        EXPECT_EQ(stream.Byte(), -1);
        EXPECT_TRUE(stream.OverPosition());
    }
}

TEST_P(BufferedReadStream, CountsFromWhereItBegan)
{
    Source->seek(100);
    TIEBufferedReadStream stream(*Source, 64, true);
    EXPECT_EQ(stream.Position(), 0);
    EXPECT_EQ(stream.Size(), 900);
    stream.Skip(500);
    EXPECT_EQ(stream.Seek(0), 0);
    EXPECT_EQ(stream.Byte(), uint8_t(Content[100]));
    EXPECT_EQ(stream.Seek(-50), 0);
}

TEST_P(BufferedReadStream, ClampsAndTellsIt)
{
    TIEBufferedReadStream stream(*Source, 32);
    EXPECT_EQ(stream.Seek(-10, soEnd), 990);
    EXPECT_EQ(stream.Seek(10, soEnd), 990);
    EXPECT_FALSE(stream.OverPosition());
    EXPECT_EQ(stream.Seek(996), 996);
    char buffer[10];
    EXPECT_EQ(stream.Read(buffer, 10), 4);
    EXPECT_TRUE(stream.OverPosition());
    stream.Seek(5);
    EXPECT_FALSE(stream.OverPosition());
    EXPECT_EQ(stream.Seek(1000), 1000);
    EXPECT_TRUE(stream.OverPosition());
    EXPECT_EQ(stream.Seek(INT64_MAX, soCurrent), 1000);
    EXPECT_EQ(stream.Seek(INT64_MIN, soCurrent), 0);
    EXPECT_EQ(stream.Bytes(INT64_MAX).size(), 1000);
    EXPECT_TRUE(stream.OverPosition());
}

TEST_P(BufferedReadStream, LeavesTheSourceBehindWhatWasRead)
{
    Source->seek(10);
    {
        TIEBufferedReadStream stream(*Source);
        char buffer[3];
        EXPECT_EQ(stream.Read(buffer, 3), 3);
        EXPECT_EQ(stream.Peek().front(), Content[13]);
    }
    EXPECT_EQ(Source->pos(), 13);
}

TEST(BufferedWriteStream, WritesEverythingInOrder)
{
    TIEMemoryStream target;
    {
        TIEBufferedWriteStream stream(target, 16);
        stream.BE<uint16_t>(0x4142);
        for (const int size : { 3, 14, 40, 1 })
            EXPECT_EQ(stream.write(QByteArray(size, 'x')), size);
        EXPECT_EQ(stream.pos(), 60);
        EXPECT_TRUE(stream.seek(1));
        stream.Byte('C');
    }
    EXPECT_EQ(target.data(), "AC" + QByteArray(58, 'x'));
}

TEST(BufferedWriteStream, RemembersAFullDisk)
{
    TSmallDisk disk(20);
    TIEBufferedWriteStream stream(disk, 16);
    EXPECT_EQ(stream.Write("0123456789", 10), 10);
    EXPECT_TRUE(stream.Flush());
    EXPECT_EQ(stream.Write("0123456789abc", 13), 13);
    EXPECT_FALSE(stream.Flush());
    disk.Room = 1000;
    EXPECT_EQ(stream.Write("later", 5), 0);
    EXPECT_FALSE(stream.Flush());

    TSmallDisk smaller(20);
    TIEBufferedWriteStream direct(smaller, 16);
    EXPECT_EQ(direct.Write(QByteArray(30, 'x').constData(), 30), 20);
    EXPECT_TRUE(direct.Failed());
}

TEST(StreamHelpers, AlignsToEvenPositions)
{
    std::atomic<bool> aborting = false;
    TIEMemoryStream stream;
    stream.write("1234567");
    EXPECT_EQ(IEAlignStreamToWord(stream, TProgressRec(aborting)), 8);
    EXPECT_EQ(IEAlignStreamToWord(stream, TProgressRec(aborting)), 8);
    EXPECT_EQ(stream.data(), QByteArray("1234567\0", 8));
    EXPECT_FALSE(aborting);
}

TEST(StreamHelpers, InflatesWithinLimits)
{
    const QByteArray content = QByteArray(300000, 'a') + Counting(3000);
    const QByteArray packed = qCompress(content).mid(4);
    EXPECT_EQ(IEZDecompress(packed, 1 << 30), content);
    EXPECT_EQ(IEZDecompress(packed, 1 << 30, content.size()), content);
    EXPECT_EQ(IEZDecompress(packed, 1000), content.left(1000));

    const QByteArray cut = IEZDecompress(packed.left(packed.size() / 2), 1 << 30);
    EXPECT_GT(cut.size(), 1000);
    EXPECT_TRUE(content.startsWith(cut));
    EXPECT_TRUE(IEZDecompress("no zlib stream", 1000).isEmpty());
    EXPECT_TRUE(IEZDecompress({}, 1000).isEmpty());
}
