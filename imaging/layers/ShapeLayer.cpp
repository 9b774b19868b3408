#include "imaging/layers/ShapeLayer.h"

#include "imaging/drawing/Canvas.h"

TIEShapeLayer::TIEShapeLayer()
    : TIELayerWith(ielkShape)
{
    SetRect({ 0, 0, 100, 100 });
    BorderColor = clBlack;
    BorderWidth = 2;
    FillColor = clWhite;
}

double TIEShapeLayer::PreferredAspectRatio() const
{
    const double own = IEShapePreferredAspectRatio(Shape);
    return own > 0 ? own : OriginalAspectRatio > 0 ? OriginalAspectRatio : 1;
}

void TIEShapeLayer::DrawContent(TIECanvas& canvas, const TIELayerScene&) const
{
    canvas.DrawShape(Shape, Rect(), ShapeModifier, AutoCurving);
}
