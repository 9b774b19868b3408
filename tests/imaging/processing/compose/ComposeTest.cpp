#include "imaging/drawing/Points.h"
#include "imaging/processing/compose/Join.h"
#include "imaging/processing/compose/PolygonCopy.h"
#include "imaging/processing/compose/Projection.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "tests/support/Pictures.h"

TEST(Projection, DrawsOntoTheCorners)
{
    const TIEBitmap source = NoisyPicture(12, 8);
    TIEBitmap dest(30, 20);
    IEPerspectiveDraw(source, dest, { 3, 2, 15, 2, 15, 10, 3, 10 }, -1, -1, false);
    EXPECT_TRUE(SamePicture(IECopyOfArea(dest, { 3, 2, 15, 10 }, true), source));
    EXPECT_EQ(dest.GetPixels(15, 5), TRGB());

    IEPerspectiveDraw(source, dest, { 28, 1, 2, 5, 4, 14, 25, 19 }, -1, -1, false, 99);
    EXPECT_EQ(dest.GetPixels(28, 1), source.GetPixels(0, 0));
    EXPECT_EQ(AlphaAt(dest, 15, 10), 99);
}

TEST(Projection, TurnsTheCardAndReflectsIt)
{
    TIEBitmap source, dest(100, 100);
    EXPECT_TRUE(source.Allocate(20, 20, ie8g, clWhite));
    TIEQuadCoords quad;
    IEProjectDraw(source, dest, { 50, 30, 40, 20, 7, 9, 100 }, 0, 128, quad, iepmComputeAndDraw, true);
    EXPECT_EQ(quad, (TIEQuadCoords { 30, 20, 70, 20, 70, 40, 30, 40 }));
    EXPECT_EQ(dest.GetPixels(50, 30).r, 254);
    EXPECT_EQ(dest.GetPixels(50, 42).r, 127);
    EXPECT_EQ(dest.GetPixels(50, 58).r, 24);

    IEProjectDraw(source, dest, { 50, 30, 40, 20, 0, 0, 100, 0, 60 }, -1, -1, quad, iepmCompute, true);
    EXPECT_EQ(quad, (TIEQuadCoords { 41, 21, 62, 17, 62, 42, 41, 38 }));
}

TEST(Join, CentresTheImagesAndFindsTheirOverlap)
{
    const TIEBitmap wide = NoisyPicture(100, 50), high = NoisyPicture(60, 80);
    TIEBitmap joined;
    EXPECT_EQ(IEJoinBitmaps(joined, wide, high, false, 0x0000FF), 0);
    EXPECT_TRUE(SamePicture(IECopyOfArea(joined, { 0, 15, 100, 65 }), wide));
    EXPECT_TRUE(SamePicture(IECopyOfArea(joined, { 100, 0, 160, 80 }), high));
    EXPECT_EQ(joined.GetPixels(0, 0), (TRGB { 0, 0, 255 }));

    const TIEOverlapSearch search;
    EXPECT_EQ(IEJoinBitmaps(joined, IECopyOfArea(high, { 0, 0, 60, 50 }), IECopyOfArea(high, { 0, 30, 60, 80 }), true,
                  clBlack, &search),
        20);
    EXPECT_TRUE(SamePicture(joined, high));
}

TEST(Join, TilesWithAlphaAndPalette)
{
    const TIEBitmap tile = NoisyPicture(10, 10, ie8p, true);
    TIEBitmap bitmap = tile;
    IEMakeTile(bitmap, 2, 3);
    EXPECT_EQ(bitmap.Height(), 30);
    EXPECT_TRUE(SamePicture(IECopyOfArea(bitmap, { 10, 20, 20, 30 }, true), tile));
}

TEST(PolygonCopy, CopiesEachPolygonOfAList)
{
    const QImage source = NoisyPicture(40, 40).ToQImage().copy();
    const QPoint gap = IEClosingBreak.ToQPointF().toPoint();
    const QPoint points[] = { { 10, 10 }, { 20, 10 }, { 10, 20 }, gap, { 25, 25 }, { 30, 25 }, { 30, 30 }, { 25, 30 } };
    QImage from, to(5, 50, QImage::Format_RGB32);
    to.fill(Qt::black);
    IECopyPolygonFrom(source, std::span(points, 2), { 2, 1 }, from);
    EXPECT_TRUE(from.isNull());
    IECopyPolygonFrom(source, points, { 2, 1 }, from);
    EXPECT_EQ(from.size(), QSize(22, 21));
    EXPECT_EQ(from.pixel(3, 2), source.pixel(11, 11));
    EXPECT_EQ(from.pixel(21, 20), source.pixel(29, 29));
    EXPECT_EQ(from.pixel(12, 12), qRgb(0, 0, 0));

    IECopyPolygonTo(source, points, { 2, 1 }, to);
    EXPECT_EQ(to.size(), QSize(30, 50));
    EXPECT_EQ(to.pixel(29, 29), source.pixel(21, 20));
}
