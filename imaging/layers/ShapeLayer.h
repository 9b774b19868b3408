// A shape of the catalogue that fills the layer's rectangle; its border lies inside.
#pragma once

#include "imaging/drawing/Shapes.h"
#include "imaging/layers/Layer.h"

struct TIEShapeLayerContent
{
    TIEShape Shape = iesEllipse;
    int ShapeModifier = 0;
    int AutoCurving = 0; // percent by which corners are rounded
    bool operator==(const TIEShapeLayerContent&) const = default;
};

class TIEShapeLayer : public TIELayerWith<TIEShapeLayer, TIEShapeLayerContent>
{
public:
    TIEShapeLayer();
    double PreferredAspectRatio() const override;

protected:
    void DrawContent(TIECanvas& canvas, const TIELayerScene& scene) const override;
};
