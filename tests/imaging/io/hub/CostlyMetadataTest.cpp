#include "imaging/codecs/jpeg/JpegLayout.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/tiff/TiffPage.h"
#include "platform/ByteReader.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QImage>

#include <ctime>

namespace {

QByteArray Number(uint32_t number, int size = 4)
{
    QByteArray bytes(4, '\0');
    IEStoreLE32(bytes.data(), number);
    return bytes.first(size);
}

QByteArray Entry(int tag, int type, uint32_t count, uint32_t value)
{
    return Number(uint32_t(tag), 2) + Number(uint32_t(type), 2) + Number(count) + Number(value);
}

const QByteArray Header = QByteArray("II*\0\10\0\0\0", 8), NoMore(4, '\0');

// One directory, named very often.
QByteArray ManyDirectories(int count)
{
    constexpr uint32_t List = 8 + 2 + 12 + 4;
    const uint32_t directory = List + 4 * uint32_t(count);
    return Header + Number(1, 2) + Entry(330, ttLong, uint32_t(count), List) + NoMore
        + Number(directory).repeated(count) + Number(1, 2) + Entry(271, ttAscii, 2, 'A') + NoMore;
}

// All of them lie at one place.
QByteArray ManyValues(int count, uint32_t size)
{
    const uint32_t values = 8 + 2 + 12 * uint32_t(count) + 4;
    QByteArray entries;
    for (int i = 0; i < count; ++i)
        entries += Entry(1000 + i, ttUndefined, size, values);
    return Header + Number(uint32_t(count), 2) + entries + NoMore + QByteArray(qsizetype(size), 'x');
}

QByteArray PhotoWith(const QByteArray& segments)
{
    QByteArray photo;
    QBuffer buffer(&photo);
    QImage(8, 8, QImage::Format_RGB32).save(&buffer, "JPG");
    return photo.insert(2, segments);
}

bool Rate(const QByteArray& photo)
{
    TZidarUdIO io;
    QByteArray bytes = photo, rated;
    QBuffer input(&bytes), output(&rated);
    if (!input.open(QIODevice::ReadOnly) || !output.open(QIODevice::ReadWrite) || !io.ParamsFromStream(input))
        return false;
    io.Params().EXIF_XPRating = 3;
    io.Params().EXIF_HasEXIFData = true;
    return input.seek(0) && io.InjectJpegEXIF(input, output);
}

} // namespace

// Each took a minute or more when something went through all again for each one.
TEST(CostlyMetadata, ASmallFileHoldsNobodyUp)
{
    constexpr double Seconds = 20; // of the processor, with all that checks the code
    const std::pair<const char*, std::function<void()>> works[] = {
        { "directories", [] { EXPECT_EQ(IEReadTIFFPages(IEOpenTIFF(ManyDirectories(250'000)), true).size(), 1); } },
        { "values",
            [] {
                std::ignore =
                    Rate(PhotoWith(IEMakeJpegSegment(0xE1, QByteArray("Exif\0\0", 6) + ManyValues(2500, 30'000))));
            } },
        { "segments", [] { EXPECT_TRUE(Rate(PhotoWith(IEMakeJpegSegment(0xE5, "").repeated(300'000)))); } },
    };
    for (const auto& [name, work] : works) {
        SCOPED_TRACE(name);
        const std::clock_t start = std::clock();
        work();
        EXPECT_LT(double(std::clock() - start) / CLOCKS_PER_SEC, Seconds);
    }
}
