#include "imaging/io/hub/IO.h"
#include "tests/support/Codecs.h"
#include "tests/support/Layers.h"

#include <QProcess>

namespace {

QByteArray Saved(TZidarUdIO& io)
{
    QBuffer stream;
    stream.open(QIODevice::ReadWrite);
    EXPECT_TRUE(io.SaveToStream(stream, ioSVG)) << qPrintable(io.Error());
    return stream.data();
}

void ExpectSameLookElsewhere(TIEView& view)
{
    const QByteArray file = Saved(view.IO());
    const TIEBitmap shown = Merged(view);
    TZidarUdIO own;
    ASSERT_TRUE(own.LoadFromBuffer(file));
    EXPECT_LT(MeanDifference(shown.ToQImage(), own.IEBitmap()->ToQImage()), 1.5);

    QProcess other;
    other.start("rsvg-convert", {});
    other.write(file);
    other.closeWriteChannel();
    ASSERT_TRUE(other.waitForFinished());
    const QImage drawn = QImage::fromData(other.readAllStandardOutput());
    ASSERT_EQ(drawn.size(), shown.ToQImage().size()) << other.readAllStandardError().toStdString();
    EXPECT_LT(MeanDifference(shown.ToQImage(), drawn), 2.5); // its versions set text differently
}

} // namespace

TEST(SvgWriter, AllKindsLookAsInTheView)
{
    TIEView view;
    AddAllKindsOfLayers(view);
    ExpectSameLookElsewhere(view);

    view.Layer(1).Operation = ielNormal;
    view.Layer(2).FillGradient = gpgNone;
    view.Layer(2).SoftShadow.Enabled = view.Layer(4).InnerGlow.Enabled = false;
    view.Layer(2).Rotate = view.Layer(4).Rotate = 30;
    EXPECT_EQ(Saved(view.IO()).count("<image"), 1);
    ExpectSameLookElsewhere(view);
}

TEST(SvgWriter, DocumentOfOneShape)
{
    TIEView view;
    auto& shape = AddLayer<TIEShapeLayer>(view);
    shape.Shape = iesRectangle;
    shape.SetRect({ 10, 20, 30, 40 });
    shape.FillColor = 0x0000FF;
    shape.Transparency = 128;
    shape.Name = "a<b";
    shape.Hint = "%1";
    shape.URL = "x?a&b";
    view.IO().Params().SVG_Title = "T";
    EXPECT_EQ(Saved(view.IO()).toStdString(),
        R"(<svg width="30px" height="40px" viewBox="10 20 30 40" version="1.1" xmlns="http://www.w3.org/2000/svg" )"
        R"(xmlns:xlink="http://www.w3.org/1999/xlink">)"
        "\r\n<title>T</title>\r\n"
        R"(<a href="x?a&amp;b"><rect id="a&lt;b" x="11px" y="21px" width="28px" height="38px" stroke="#000000" )"
        R"(stroke-width="2px" fill="#FF0000" opacity="0.5"><title>%1</title></rect></a>)"
        "\r\n</svg>\r\n");
    shape.Rotate = 30;
    EXPECT_TRUE(Saved(view.IO()).contains("<polygon"));

    shape.Visible = false;
    QBuffer stream;
    stream.open(QIODevice::ReadWrite);
    EXPECT_FALSE(view.IO().SaveToStream(stream, ioSVG));
    EXPECT_EQ(stream.size(), 0);
}

TEST(SvgWriter, BitmapAlone)
{
    TIEBitmap picture = Rainbow(20, 10);
    TZidarUdIO io(picture), back;
    ASSERT_TRUE(back.LoadFromBuffer(Saved(io)));
    EXPECT_EQ(CountDifferent(picture, *back.IEBitmap()), 0);
    io.Params().SVG_ImageCompression = 0;
    EXPECT_TRUE(Saved(io).contains("data:image/jpeg;base64,"));
    picture.AlphaFillRect(0, 0, 1, 1, 7);
    EXPECT_TRUE(Saved(io).contains("data:image/png;base64,"));
}
