// A view with layers of all kinds, none of whose properties is the default.
#pragma once

#include "imaging/layers/AngleLayer.h"
#include "imaging/layers/LineLayer.h"
#include "imaging/layers/PolylineLayer.h"
#include "imaging/layers/ShapeLayer.h"
#include "imaging/layers/TextLayer.h"
#include "imaging/view/View.h"
#include "tests/support/Pictures.h"

#include <gtest/gtest.h>

template <typename Layer> Layer& AddLayer(TIEView& view)
{
    return static_cast<Layer&>(view.Layer(view.LayersAdd(std::make_unique<Layer>())));
}

inline TIEImageLayer& AddPlainLayer(TIEView& view, const QRect& rect, TColor color)
{
    auto& layer = AddLayer<TIEImageLayer>(view);
    EXPECT_TRUE(layer.Bitmap()->Allocate(rect.width(), rect.height(), ie24RGB, color));
    layer.SetRect({ rect.topLeft(), QSizeF(0, 0) });
    return layer;
}

inline void AddAllKindsOfLayers(TIEView& view)
{
    EXPECT_TRUE(view.CurrentBitmap().Allocate(200, 150, ie24RGB, 0xE0F0F0));

    auto& image = AddLayer<TIEImageLayer>(view);
    *image.Bitmap() = NoisyPicture(20, 16, ie24RGB, true);
    image.SetRect({ 10, 10, 50, 40 });
    image.Rotate = 10;
    image.Flip = fdVertical;
    image.Operation = ielMul;
    image.BorderColor = 0x008000;
    image.BorderWidth = 1;
    image.UserData = "data";

    auto& shape = AddLayer<TIEShapeLayer>(view);
    shape.SetRect({ 70, 8, 55, 50 });
    shape.Shape = iesCustomStar;
    shape.ShapeModifier = 7;
    shape.FillColor = 0x00FFFF;
    shape.FillColor2 = 0x0000FF;
    shape.FillGradient = gpgVertical;
    shape.SoftShadow = { true, 2, 3, 2, 70, { 60, 0, 0 } };
    shape.Name = QStringLiteral("Stern 星 \U0001F31F");

    auto& line = AddLayer<TIELineLayer>(view);
    line.SetPoints({ 185.5, 20 }, { 135, 60 });
    line.StartShape = ieesCircle;
    line.EndShape = ieesArrow;
    line.ShapeSize = 10;
    line.Curve = 0.125;
    line.RulerMode = iermLabel;
    line.RulerUnits = ieuMillimeters;
    line.Font.Height = -9;

    auto& polyline = AddLayer<TIEPolylineLayer>(view);
    polyline.SetPoints({ { { 10, 80 }, { 60, 80 }, { 60, 120 }, { 10, 120 } },
        { { iepaMoveTo }, { iepaQuadraticCurveTo, false, 35, 60 }, { iepaArcTo, false, 10, 20, 0, 0, false, false },
            { iepaLineTo, true } } });
    polyline.FillColor = 0xFF8040;
    polyline.InnerGlow.Enabled = true;
    polyline.Opacity = 0.75;

    auto& text = AddLayer<TIETextLayer>(view);
    text.SetRect({ 68, 75, 70, 60 });
    text.Text = QStringLiteral("Two lines of text");
    text.Font = { .Height = -20, .Color = 0x800000, .Style = fsItalic };
    text.BorderShape = iesSpeechBubbleLeftInShort;
    text.TextOverflow = ietoShrink;
    text.Alignment = iejCenter;
    text.Layout = ielCenter;
    text.BorderColor = clBlack;
    text.BorderWidth = 1;
    text.FillColor = clWhite;
    text.SetRotation(-8);

    auto& angle = AddLayer<TIEAngleLayer>(view);
    angle.SetPoints({ 195, 140 }, { 140, 140 }, { 160, 85 });
    angle.Font.Height = -10;
    angle.FillColor = 0x80FF80;
    view.LayersChanged();
}

inline TIEBitmap Merged(const TIEView& view)
{
    TIEBitmap merged;
    view.LayersSaveMergedTo(merged);
    return merged;
}

// In the levels of a channel, over all pixels.
inline double MeanDifference(const QImage& a, const QImage& b)
{
    double sum = 0;
    for (int y = 0; y < a.height(); ++y)
        for (int x = 0; x < a.width(); ++x)
            for (const int shift : { 0, 8, 16 })
                sum += std::abs(uint8_t(a.pixel(x, y) >> shift) - uint8_t(b.pixel(x, y) >> shift));
    return sum / (3.0 * a.width() * a.height());
}
