#include "imaging/io/annotations/ImagingAnnot.h"
#include "imaging/io/annotations/ZidarUdAnnot.h"
#include "imaging/io/hub/IO.h"
#include "platform/ByteReader.h"
#include "platform/Streams.h"
#include "tests/support/Codecs.h"

#include <gtest/gtest.h>

namespace {

TIEImagingAnnot SomeMarks()
{
    TIEImagingAnnot marks;
    marks.Objects.resize(4);
    marks.Objects[0].attrib.uType = iemkNote;
    marks.Objects[0].attrib.lfFont.lfHeight = -100;
    marks.Objects[0].text = "note";
    marks.Objects[1].attrib.uType = iemkFreehandLine;
    marks.Objects[1].points = { { 1, 2 }, { -3, 4 }, { 5, 6 } };
    marks.Objects[2].attrib.uType = iemkPicture;
    marks.Objects[2].image = Rainbow(5, 3);
    return marks; // the last has no type
}

} // namespace

TEST(ImagingAnnot, MarksComeBackAsTheyWere)
{
    QByteArray block = SomeMarks().SaveToStandardBuffer();
    TIEImagingAnnot marks;
    marks.LoadFromStandardBuffer(block);
    ASSERT_EQ(marks.ObjectsCount(), 3);
    EXPECT_TRUE(block.startsWith(marks.SaveToStandardBuffer()));
    EXPECT_EQ(marks.Objects[1].points.at(1), QPoint(-3, 4));
    EXPECT_EQ(CountDifferent(marks.Objects[2].image, Rainbow(5, 3)), 0);

    IEStoreLE32(block.data() + block.indexOf("OiAnText") + 20, 5000);
    marks.LoadFromStandardBuffer(block);
    EXPECT_EQ(marks.Objects.at(3).attrib.lfFont.lfHeight, -150);
}

TEST(ImagingAnnot, NoNumberInTheBlockIsTrusted)
{
    const QByteArray block = SomeMarks().SaveToStandardBuffer();
    for (qsizetype at = 0; at + 4 <= block.size(); ++at)
        for (const uint32_t number : { 0x7FFF'FFFFu, 0xFFFF'FFECu }) {
            QByteArray faulty = block;
            IEStoreLE32(faulty.data() + at, number);
            TIEImagingAnnot marks;
            marks.LoadFromStandardBuffer(faulty);
            EXPECT_LT(marks.SaveToStandardBuffer().size(), 2 * block.size());
        }
}

TEST(Annotations, TravelInJpegAndTiff)
{
    const QByteArray block = "IENVIEWANNOT" + QByteArray(TIEZidarUdAnnot::MaxDataSize, 'x');
    for (const int type : { ioJPEG, ioTIFF }) {
        TIEBitmap bitmap = Rainbow(8, 8);
        TZidarUdIO io(bitmap);
        io.Params().ImagingAnnot().Assign(SomeMarks());
        io.Params().ZidarUdAnnot->LoadFromBuffer(block);
        TIEMemoryStream file, without;
        ASSERT_TRUE(io.SaveToStream(file, type));
        file.seek(0);
        EXPECT_EQ(TIEZidarUdAnnot::TIFFContainsZidarUdAnnot(file, 0), type == ioTIFF);
        io.Params().SetDefaultParams();
        ASSERT_TRUE(io.LoadFromStream(file, type));
        EXPECT_EQ(io.Params().ZidarUdAnnot->SaveToBuffer(), block);
        EXPECT_EQ(io.Params().ImagingAnnot().ObjectsCount(), type == ioTIFF ? 3 : 0);

        io.Params().ResetInfo(ierAnnotations);
        ASSERT_TRUE(io.SaveToStream(without, type));
        ASSERT_TRUE(io.LoadFromBuffer(without.data(), type));
        EXPECT_FALSE(io.Params().ContainsInfo() & ierAnnotations);
    }
}
