#include "tests/support/Layers.h"

#include "imaging/layers/LayerRendering.h"

namespace {

constexpr TColor Red = 0x0000FF, Green = 0x00FF00;

} // namespace

TEST(LayerKinds, StayInTheirBoundsAndLookTheSameAtAnyScale)
{
    TIEView view;
    AddAllKindsOfLayers(view);
    for (const auto& layer : std::span(view.Layers()).subspan(1))
        for (const double turn : { 0, 70 }) {
            SCOPED_TRACE(testing::Message() << "kind " << int(layer->Kind()) << " turned by " << turn);
            layer->SetRotation(turn);
            const QRect bounds = IEPixelBounds(layer->Bounds()), around = bounds.adjusted(-20, -20, 20, 20);
            const QImage small = IERenderLayer(*layer, around);
            const QRect ink = TIEBitmap(small).AutoCrop(2, false).translated(around.topLeft());
            EXPECT_TRUE(bounds.contains(ink));
            const QImage large = IERenderLayer(*layer, IEPixelBounds(around, 4), 4);
            EXPECT_LT(
                MeanDifference(small, large.scaled(small.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation)),
                layer->Kind() == ielkText ? 2.5 : 1.5); // small letters follow the system's fonts and hinting
        }
}

TEST(LayerKinds, PointsFollowTheRectangleAndTheRotation)
{
    TIELineLayer line;
    line.SetPoints({ 30, 10 }, { 10, 10 });
    line.PosX += 5;
    line.Rotate = 90;
    EXPECT_EQ(line.Points(), (std::array<TDPoint, 2> { { { 25, 0 }, { 25, 20 } } }));

    TIEAngleLayer angle;
    angle.SetPoints({ 10, 0 }, { 0, 0 }, { 0, 10 });
    EXPECT_EQ(angle.Label(), QStringLiteral("90°"));
    angle.AngleMode = ieamCounterClockwise;
    EXPECT_EQ(angle.SweepAngle(), 270);

    TIEPolylineLayer arc;
    arc.SetPoints({ { { 0, 0 }, { 30, 10 } }, { { iepaMoveTo }, { iepaArcTo, false, 30, 12, 25, 0, true, true } } });
    const QRectF wanted(5, 5, 200, 40);
    arc.SetRect(wanted);
    EXPECT_EQ(arc.Path().boundingRect().toRect(), wanted.toRect());
    arc.Rotate = 33;
    arc.Flip = fdHorizontal;
    const QRect turned = arc.Transform().map(arc.Path()).boundingRect().toRect();
    arc.FixRotation();
    EXPECT_EQ(arc.Rect().toRect(), turned);
}

TEST(LayerKinds, MasksMagnifiersAndFeathering)
{
    TIEView view;
    EXPECT_TRUE(view.CurrentBitmap().Allocate(40, 40, ie24RGB, Red));
    TIEImageLayer& green = AddPlainLayer(view, { 0, 0, 40, 40 }, Green);
    auto& mask = AddLayer<TIEShapeLayer>(view);
    mask.SetRect({ 0, 0, 40, 40 });
    mask.IsMask = true;
    EXPECT_EQ(Merged(view).GetPixels(1, 1), TColor2TRGB(Red));
    EXPECT_EQ(Merged(view).GetPixels(20, 20), TColor2TRGB(Green));
    mask.MaskInverted = true;
    EXPECT_EQ(Merged(view).GetPixels(20, 20), TColor2TRGB(Red));

    mask.MaskEnabled = false;
    green.AlphaEdgeFeathering = 6;
    EXPECT_LT(Merged(view).GetPixels(0, 20).g, 60);
    EXPECT_EQ(Merged(view).GetPixels(20, 20), TColor2TRGB(Green));

    view.LayersClear(false);
    view.CurrentBitmap().FillRect(18, 18, 21, 21, Green);
    auto& glass = AddLayer<TIEImageLayer>(view);
    glass.SetRect({ 5, 5, 30, 30 });
    glass.Magnify = { .Enabled = true, .Rate = 5 };
    EXPECT_EQ(Merged(view).GetPixels(14, 14), TColor2TRGB(Green));
    EXPECT_EQ(Merged(view).GetPixels(6, 6), TColor2TRGB(Red));
}
