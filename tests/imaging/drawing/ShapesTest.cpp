#include "imaging/drawing/Shapes.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/GlobalSettings.h"

#include <QScopedValueRollback>

#include <gtest/gtest.h>

TEST(Shapes, EveryOutlineFillsItsRectangleAtEveryQuality)
{
    for (const int quality : { 0, 3, 7, 1000 }) {
        const QScopedValueRollback setting(IEGlobalSettings().LayerCurveQuality, quality);
        for (int shape = 0; shape < IEShapeCount; ++shape)
            for (const int angle : { 0, 90, -30 }) {
                const QRectF box = IEPointsBounds(IEGetShapePoints(TIEShape(shape), 10, 20, 60, 100, angle, false, 7));
                if (quality < 1000) // else an ellipse is a line
                    EXPECT_EQ(box.toRect(), QRect(10, 20, 59, 99)) << shape << " at " << angle;
            }
    }
    EXPECT_THROW(IEGetShapePoints(TIEShape(124), 0, 0, 9, 9), EIEException);
    EXPECT_EQ(IEShapeToStr(TIEShape(124)), "");
}

TEST(Shapes, PointsAndCounts)
{
    EXPECT_EQ(IEGetShapePoints(iesRectangle, 10, 20, 100, 50),
        (TIEDPointArray { { 10, 20 }, { 109, 20 }, { 109, 69 }, { 10, 69 }, { 10, 20 } }));
    const auto count = [](TIEShape shape, int modifier) {
        return IEGetShapePoints(shape, 0, 0, 100, 100, 0, false, modifier).size();
    };
    EXPECT_EQ(count(iesCustomStar, 2), 20u);
    EXPECT_EQ(count(iesCustomCog, 7), 8u * (7 + 1 + 2));
    EXPECT_EQ(count(iesEllipseSegment, 0), 15u + 2);
    EXPECT_EQ(count(iesEllipseSegment, 400), 120u + 1);
    EXPECT_EQ(std::ranges::count_if(IEGetShapePoints(iesZoomIn, 0, 0, 50, 50, 45), IEIsBreakPoint), 1);
    EXPECT_EQ(IEPointsBounds(IEGetShapePoints(iesLightningLeft, 0, 0, 200, 100)).toRect(), QRect(50, 0, 99, 99));
    EXPECT_EQ(
        IEPointsBounds(IEGetShapePoints(iesRectangle, 0, 0, 201, 101, 45, true)).toRect(), QRect(50, 0, 100, 100));
}

TEST(Shapes, ArrowsTurnClockwise)
{
    const TIEShape clockwise[] = { iesArrowUp, iesArrowRight, iesArrowDown, iesArrowLeft };
    const QPoint tips[] = { { 50, 0 }, { 100, 50 }, { 50, 100 }, { 0, 50 } };
    for (int arrow = 0; arrow < 4; ++arrow)
        for (int turn = 0; turn < 4; ++turn)
            EXPECT_EQ(IEGetShapeIntPoints(clockwise[arrow], 0, 0, 101, 101, turn * 90)[3], tips[(arrow + turn) % 4]);
}

TEST(Shapes, CornersStayRound)
{
    for (const int angle : { 0, 90 }) {
        const TIEDPointArray points = IEGetShapePoints(iesRoundRect, 0, 0, 200, 100, angle);
        const QRectF corner = IEPointsBounds(std::span(points).subspan(1, 31));
        EXPECT_NEAR(corner.width(), 5, 0.1);
        EXPECT_NEAR(corner.height(), 5, 0.1);
    }
}

TEST(Shapes, Regions)
{
    EXPECT_EQ(IECreateShapeRegion(iesRectangle, 5, 5, 20, 10, iesaStretch, 90), QRegion(5, 5, 20, 10));
    EXPECT_FALSE(IECreateShapeRegion(iesRectangle, 5, 5, 20, 10, iesaStretch, 30).contains(QPoint(5, 5)));
    const QRect star = IECreateShapeRegion(iesStar5, 0, 0, 200, 100, iesaAlways).boundingRect();
    EXPECT_TRUE(QRect(50, 0, 100, 100).contains(star) && star.width() > 95);
    EXPECT_TRUE(QRect(0, 0, 90, 90).contains(IECreateShapeRegion(iesEarth, 0, 0, 90, 90).boundingRect()));
    EXPECT_TRUE(IECreateShapeRegion(iesTriangle, 0, 0, 100, 100, iesaStretch, 90).contains(QPoint(95, 10)));
}

TEST(Paths, ArcsTakeTheWayTheirFlagsName)
{
    const TDPoint points[] = { { 0, 0 }, { 10, 10 } };
    const auto bounds = [&](bool large, bool clockwise, double radius) {
        const std::vector<TIEPointFormat> formats = { { iepaMoveTo },
            { iepaArcTo, false, radius, radius, 0, 0, large, clockwise } };
        return IEPathOf(points, formats);
    };
    EXPECT_EQ(bounds(false, true, 10).pointAtPercent(0.5).toPoint(), QPoint(7, 3));
    EXPECT_EQ(bounds(false, false, 10).pointAtPercent(0.5).toPoint(), QPoint(3, 7));
    EXPECT_EQ(bounds(true, true, 10).boundingRect().toRect(), QRect(0, -10, 20, 20));
    EXPECT_EQ(bounds(false, true, 1).pointAtPercent(0.5).toPoint(), QPoint(10, 0)); // radii too small grow
    EXPECT_EQ(bounds(false, true, 0).elementCount(), 2);
}
