// Records of the versions that are read but never written, put together by hand.
#include "imaging/bitmap/Exception.h"
#include "imaging/documents/layers/LayerRecord.h"
#include "platform/Streams.h"
#include "tests/support/Layers.h"

namespace {

constexpr TColor Red = 0x0000FF;

// An int is 4 bytes, a double 8, a char one.
QByteArray Fields(auto... values)
{
    QByteArray bytes;
    (bytes.append(reinterpret_cast<const char*>(&values), sizeof values), ...);
    return bytes;
}

QByteArray Letter(char16_t letter)
{
    return Fields(1, letter);
}

const QByteArray Font = Letter(u'F') + Fields('\1', Red, -20, char(fsBold));

class OldRecords : public testing::TestWithParam<int>
{
protected:
    QByteArray From(int version, const QByteArray& fields) const
    {
        return GetParam() >= version ? fields : QByteArray();
    }

    // Of a layer of 100 x 50 at (10, 20).
    template <typename Layer> void Read(Layer& layer, const QByteArray& content, double rotation = 0) const
    {
        const QByteArray body = Fields(GetParam(), int(layer.Kind())) + QByteArray(16, 7)
            + Fields(100, 50, '\1', '\1', '\1', 200, 0.5) + From(8003, Fields(0.25))
            + Fields(10, 20, 0, 0, 0, 0, '\1', '\0', char(ielAdd), 0) + Letter(u'N') + '\0' + From(8003, Fields('\0'))
            + Fields('\0', rotation, 0.5, 0.5) + From(9000, Fields(char(fdNone))) + Fields(0, '\0', 3, '\0', '\1', 2.0)
            + From(7001, Fields(77)) + Fields(Red, 4, Red, Red, '\2') + Fields('\1', 2.5, 5, 6, 80, '\1', '\2', '\3')
            + content;
        const QByteArray record = Fields(int(body.size()) + 4) + body;
        TIEBlockStream stream(record);
        IEReadLayerRecord(stream, layer);
        EXPECT_EQ(layer.Name, "N");
        EXPECT_EQ(layer.FillOpacity, GetParam() >= 8003 ? 0.25 : 1);
        EXPECT_EQ(layer.Tag, GetParam() >= 7001 ? 77 : 0);
        EXPECT_EQ(layer.FillGradient, 3);
        EXPECT_EQ(layer.SoftShadow, (TIEVSoftShadow { true, 2.5, 5, 6, 80, { 1, 2, 3 } }));
    }
};

} // namespace

TEST_P(OldRecords, ImageAndShape)
{
    const TIEBitmap pixels = NoisyPicture(3, 2);
    TIEMemoryStream raw;
    ASSERT_TRUE(pixels.SaveRaw(raw));
    TIEImageLayer image;
    Read(image,
        QByteArray(8, 1) + Fields(3.0) + QByteArray(8, 1) + Fields('\0', '\0', '\1', IENRaw, int(raw.size()))
            + raw.data());
    EXPECT_EQ(image.Magnify, (TIELayerMagnification { true, 3, iemEllipse, iemCanvas }));
    EXPECT_TRUE(SamePicture(*image.Bitmap(), pixels));

    TIEShapeLayer shape;
    Read(shape, Fields(char(iesRoundRect), 9));
    EXPECT_EQ(shape.ShapeModifier, 9);
    EXPECT_EQ(shape.Rect(), QRectF(10, 20, 100, 50));
}

TEST_P(OldRecords, Line)
{
    const int version = GetParam();
    const QByteArray curve = version >= 9000 ? Fields(0.0)
                                             : QByteArray(version < 7001 ? 16
                                                     : version == 7001   ? 17
                                                                         : 9,
                                                 9);
    TIELineLayer line;
    Read(line,
        Fields(Red, 3, Red) + Font + Letter(u'L') + Fields('\0', '\1', '\0', '\0', 12, '\0', char(ieesArrow)) + curve
            + From(7004, Fields('\1', char(ieuInches))) + From(8000, Fields(7.0, 8.0, '\0'))
            + From(9000, Fields(60.0, 70.0, 60.0, 20.0, 0, 0, 0, 0)),
        version < 9000 ? 90 : 0);
    EXPECT_EQ(line.EndShape, ieesArrow);
    EXPECT_EQ(line.RulerUnits, version >= 7004 ? ieuInches : ieuPixels);
    EXPECT_EQ(line.LabelVertMargin, version >= 8000 ? 8 : 2);
    EXPECT_EQ(line.Points()[0].ToQPointF().toPoint(), QPoint(60, 70));
    EXPECT_EQ(line.Points()[1].ToQPointF().toPoint(), QPoint(60, 20));
}

TEST_P(OldRecords, Polyline)
{
    TIEPolylineLayer polyline;
    Read(polyline,
        (GetParam() <= 8005 ? Fields(3, 0, 0, 1000, 500, 500, 1000) : Fields(3, 10.0, 20.0, 110.0, 45.0, 60.0, 70.0))
            + '\1' + From(8000, Fields('\0')));
    EXPECT_EQ(polyline.Points().Points, (TIEDPointArray { { 10, 20 }, { 110, 45 }, { 60, 70 } }));
    EXPECT_TRUE(polyline.PolylineClosed);
    EXPECT_EQ(polyline.AutoSize, GetParam() < 8000);
}

TEST_P(OldRecords, Text)
{
    TIETextLayer text;
    Read(text,
        Letter(u'T') + From(8006, Letter(u'R') + '\1') + char(iesRectangle) + Font
            + Fields('\0', '\0', char(iejRight), '\0') + From(8000, Fields('\0', 7.0, 8.0, '\0', '\0', '\0'))
            + From(8002, Fields(15.0)));
    EXPECT_EQ(text.Font.Height, -20);
    EXPECT_EQ(text.Alignment, iejRight);
    EXPECT_EQ(text.EnableFormatting, GetParam() >= 8006);
    EXPECT_EQ(text.BorderRotate, GetParam() >= 8002 ? 15 : 0);
}

TEST_P(OldRecords, Angle)
{
    const QByteArray content = Font + Letter(u'A') + Fields(2, '\0', 110, 70, 10, 70, 10, 20) + QByteArray(56, 0);
    TIEAngleLayer angle;
    if (GetParam() < 8005) {
        EXPECT_THROW(Read(angle, content), EIEException);
        return;
    }
    Read(angle, content);
    EXPECT_EQ(angle.SweepAngle(), 90);
}

INSTANTIATE_TEST_SUITE_P(
    Versions, OldRecords, testing::Values(6400, 7001, 7002, 7004, 8000, 8002, 8003, 8005, 8006, 9000, 9009));
