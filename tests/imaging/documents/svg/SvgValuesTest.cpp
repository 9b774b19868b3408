#include "imaging/documents/svg/SvgValues.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/documents/svg/SvgMarkup.h"
#include "imaging/documents/svg/SvgPathData.h"

#include <gtest/gtest.h>

TEST(SvgValues, NumbersLengthsAndColours)
{
    EXPECT_EQ(IESVGReadNumbers(u"1e-5 1E2,0.5.5 10-5+3 x 7"), (std::vector<double> { 1e-5, 100, 0.5, 0.5, 10, -5, 3 }));
    const std::pair<QStringView, double> lengths[] = { { u"2 in", 192 }, { u"10mm", 37.795 }, { u"12pt", 15.9996 },
        { u"50%", 150 }, { u"2em", 36 }, { u"3 apples", -1 }, { u"1e999", -1 } };
    for (const auto& [text, pixels] : lengths)
        EXPECT_NEAR(IESVGReadLength(text, 300, -1), pixels, 1e-9) << qPrintable(text.toString());
    EXPECT_NEAR(IESVGReadFontSize(u"large", 0), 18.67, 0.01);
    EXPECT_EQ(IESVGReadFontSize(u"2em", 10), 32);

    for (const QString& red : { QStringLiteral("rgb(255, 0, 0)"), QStringLiteral("rgb(100%,0%,0%)"),
             QStringLiteral("#F00"), QStringLiteral("#ff0000"), QStringLiteral("Red") })
        EXPECT_EQ(IESVGReadColor(red).value().Color, 0x0000FF);
    for (const QString& blue : { QStringLiteral("hsl(210, 50%, 40%)"), QStringLiteral("HSLA(-150deg 50% 40% / 25%)") })
        EXPECT_EQ(IESVGReadColor(blue).value().Color, 0x996633);
    EXPECT_EQ(IESVGReadColor(u"hsla(0, 0%, 0%, .25)").value().Opacity, 0.25);
    EXPECT_EQ(IESVGReadColor(u"AliceBlue").value().Color, 0xFFF8F0);
    EXPECT_EQ(IESVGReadColor(u"NONE").value().Color, clNone);
    for (const QString& faulty :
        { QStringLiteral("rgb(0,50%,0)"), QStringLiteral("rgb(1,2)"), QStringLiteral("#12345"), QStringLiteral("x") })
        EXPECT_FALSE(IESVGReadColor(faulty));
}

TEST(SvgValues, TheLastTransformActsFirst)
{
    EXPECT_EQ(IESVGReadTransforms(u"translate(10,20), scale(2)").map(QPointF(1, 1)), QPointF(12, 22));
    EXPECT_EQ(IESVGReadTransforms(u"scale(-1,1)").mapRect(QRectF(10, 0, 5, 5)), QRectF(-15, 0, 5, 5));
    EXPECT_EQ(IESVGReadTransforms(u"rotate(90 1 1)").map(QPointF(2, 1)), QPointF(1, 2));
    EXPECT_EQ(IESVGReadTransforms(u"skewX(45)").map(QPointF(1, 2)), QPointF(3, 2));
}

TEST(SvgValues, PathData)
{
    EXPECT_EQ(IESVGReadPathData(u"m10 10 5 0h5v5").Points,
        (TIEDPointArray { { 10, 10 }, { 15, 10 }, { 20, 10 }, { 20, 15 } }));
    const TIEDPointsList curves = IESVGReadPathData(u"M0 0C1 1 2 3 4 4S9 9 8 8L1 1S2 2 3 3a5 6 7 10-1-1z");
    EXPECT_EQ(curves.Formats[2], (TIEPointFormat { iepaBezierCurveTo, false, 6, 5, 9, 9 }));
    EXPECT_EQ(curves.Formats[4], (TIEPointFormat { iepaBezierCurveTo, false, 1, 1, 2, 2 }));
    EXPECT_EQ(curves.Formats[5], (TIEPointFormat { iepaArcTo, true, 5, 6, 7, 0, true, false }));
    EXPECT_EQ(curves.Points[5], (TDPoint { 2, 2 }));
    EXPECT_EQ(
        IESVGReadPathData("M0 0" + QStringLiteral(" 1 1").repeated(20000)).Points.size(), 20001U); // the coast of a map
    for (const QString& faulty :
        { QStringLiteral("M0 0 1 1z 2 2"), QStringLiteral("M0"), QStringLiteral("M0 0 X 1"), QStringLiteral("M0 0 #") })
        EXPECT_THROW(IESVGReadPathData(faulty), EIEException) << qPrintable(faulty.left(20));
}

TEST(SvgValues, WrittenForms)
{
    const std::pair<double, const char*> numbers[] = { { 0.5, "0.5" }, { 0.1289, "0.12" }, { 0.004, "0.004" },
        { 1.236, "1.24" }, { 0, "0" }, { -0.0, "0" }, { -0.0567, "-0.056" }, { 100, "100" }, { 0.99999999999, "1" } };
    for (const auto& [number, text] : numbers)
        EXPECT_EQ(IESVGNumber(number).toStdString(), text);
    EXPECT_EQ(IESVGEncodeText(u"a<b&\"°é中\U0001F31F\x01"), u"a&lt;b&amp;&quot;&#176;é&#x4E2D;&#x1F31F;");
}
