#include "imaging/codecs/jpeg/JpegQuality.h"
#include "imaging/codecs/jpeg/JpegLayout.h"

#include <QBuffer>
#include <QImage>

#include <gtest/gtest.h>

namespace {

// The luminance table and then the chrominance table, as another program writes them.
QByteArray Tables(int quality)
{
    QBuffer file;
    QImage image(8, 8, QImage::Format_RGB32);
    image.fill(Qt::red);
    image.save(&file, "JPEG", quality);
    const TJpegLayout layout(file.data());
    QByteArray tables;
    for (const TJpegSegment& segment : layout.Find(0xDB, {}))
        tables += layout.Data(segment).toByteArray();
    return tables;
}

QByteArray Segment(const QByteArray& tables)
{
    return IEMakeJpegSegment(0xDB, tables);
}

TEST(JpegQuality, IsReadFromTheFirstSegmentWithTables)
{
    const QByteArray luminance = Tables(50).left(65), ones = '\0' + QByteArray(64, 1);
    const struct
    {
        const char* Name;
        QByteArray Bytes;
        int Quality;
    } cases[] = {
        { "the standard's", Segment(Tables(50)), 50 },
        { "halved", Segment(Tables(75)), 75 },
        { "doubled", Segment(Tables(25)), 25 },
        { "all ones", Segment(ones), 100 },
        { "16 bits", Segment('\x10' + QByteArray("\0\1", 2).repeated(64)), 100 },
        { "the mean is truncated", Segment(luminance + Tables(75).mid(65)), 62 },
        { "a second segment", Segment(luminance) + Segment(ones), 50 },
        { "sixteen tables", Segment(luminance.repeated(15) + ones), 50 },
        { "a thumbnail's tables", IEMakeJpegSegment(0xE1, Segment(ones)) + Segment(luminance), 50 },
        { "another identifier", Segment('\2' + QByteArray(64, 1)), -1 },
        { "behind the end", "\xFF\xD9" + Segment(ones), -1 },
        { "a fill byte", '\xFF' + Segment(ones), -1 },
        { "a short length", Segment(luminance + ones.left(9)) + ones.repeated(9), 50 },
        { "a length of 0", QByteArray("\xFF\xDB\0\0", 4) + ones, -1 },
        { "cut off", Segment(ones).left(30), -1 },
    };
    for (const auto& [name, bytes, quality] : cases) {
        QBuffer stream;
        stream.setData("\xFF\xD8" + bytes);
        stream.open(QIODevice::ReadOnly);
        EXPECT_EQ(EstimateJpegQualityOfStream(stream), quality) << name;
    }
    EXPECT_THROW(EstimateJpegQualityOfFile("/no/such.jpg"), std::runtime_error);
}

} // namespace
