#include "imaging/processing/tone/ColorCurve.h"

#include "imaging/bitmap/Exception.h"
#include "platform/SafeFile.h"
#include "tests/support/Pictures.h"

#include <QFile>
#include <QTemporaryDir>

TEST(ColorCurve, StraightOnesChangeNothing)
{
    TIEColorCurves curves;
    EXPECT_FALSE(curves.CurveSpecified());
    EXPECT_EQ(curves.WriteCurveToStr(), "0,0,255,255|0,0,255,255|0,0,255,255|0,0,255,255");
    curves.AddCurvePoint(ieccRed, { 77, 77 });
    for (size_t level = 0; level < 256; ++level) {
        EXPECT_EQ(curves.Table(ieccRGB)[level], level);
        EXPECT_EQ(curves.Table(ieccRed)[level], level);
    }
}

TEST(ColorCurve, AppliesTheChannelsOwnCurveFirst)
{
    TIEColorCurves curves;
    curves.ReadCurveFromStr("0,0,128,200,255,255");
    EXPECT_EQ(curves.Table(ieccRGB)[64], 113);
    curves.ReadCurveFromStr("0,0,150,20,255,255|0,0,100,150,255,255|10,5,200,180");
    EXPECT_EQ(curves.Table(ieccGreen)[3], 5);
    EXPECT_EQ(curves.Table(ieccGreen)[240], 180);
    TIEBitmap bitmap, deep;
    EXPECT_TRUE(bitmap.Allocate(2, 2, ie32RGB, IEMakeColor(100, 0, 150), 9));
    EXPECT_TRUE(deep.Allocate(2, 2, ie48RGB, clWhite));
    curves.ApplyCurve(bitmap);
    curves.ApplyCurve(deep);
    EXPECT_EQ(bitmap.Scanline<TRGBA>(1)[1], (TRGBA { 20, 0, 20, 9 }));
    EXPECT_EQ(deep.Scanline<TRGB48>(1)[1].r, 255 * 256);
    EXPECT_EQ(IECurveHistograms(bitmap)[ieccRGB][13], 4);
}

TEST(ColorCurve, EditsKeepThePointsInOrder)
{
    TIEColorCurves curves;
    for (int i = 1; i <= 30; ++i)
        EXPECT_EQ(curves.AddCurvePoint(ieccBlue, { 255 - 8 * i, 300 }), 1);
    EXPECT_EQ(curves.AddCurvePoint(ieccBlue, { 0, 9 }), -1);
    EXPECT_FALSE(curves.DeleteCurvePoint(ieccBlue, 0));
    EXPECT_FALSE(curves.DeleteCurvePoint(ieccBlue, 31));
    EXPECT_TRUE(curves.DeleteCurvePoint(ieccBlue, 1));
    EXPECT_EQ(curves.AddCurvePoint(ieccBlue, { 0, 9 }), 0);
    curves.MoveCurvePoint(ieccBlue, 1, { 31, 40 });
    EXPECT_EQ(curves.GetCurvePoint(ieccBlue, 1), QPoint(23, 40));
    EXPECT_EQ(curves.FindCurvePoint(ieccBlue, { 27, 36 }, 4), 1);
    EXPECT_EQ(curves.GetCurvePointCount(ieccBlue), 31);
}

TEST(ColorCurve, StoredFormsReadBackAndBadOnesChangeNothing)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("curve.acv");
    TIEColorCurves curves, read;
    curves.AddCurvePoint(ieccRGB, { 0x40, 0x60 });
    curves.SaveCurveToFile(path);
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray good = file.readAll();
    EXPECT_EQ(good.toHex(),
        "0004000500030000000000600040"
        "00ff00ff"
            + QByteArray("00020000000000ff00ff").repeated(4));
    read.LoadCurveFromFile(path);
    EXPECT_EQ(read, curves);

    const auto changed = [&](int at, char to) { return QByteArray(good).replace(at, 1, QByteArray(1, to)); };
    for (const QByteArray& bad : { changed(1, 1), changed(4, 1), changed(10, 1), changed(13, 0), good.left(40) }) {
        ASSERT_TRUE(IEReplaceFile(path, bad));
        EXPECT_THROW(read.LoadCurveFromFile(path), EIEException);
    }
    for (const QString& bad :
        { QString("0,0"), QString("0,0,9,9|5,5,5,6"), QString("0,0,256,9"), QString("0,0,9,9|").repeated(5) })
        EXPECT_THROW(read.ReadCurveFromStr(bad), EIEException);
    EXPECT_EQ(read, curves);
    read.ResetAllCurves();
    read.ReadCurveFromStr(curves.WriteCurveToStr());
    EXPECT_EQ(read, curves);
}
