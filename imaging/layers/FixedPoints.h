#pragma once

#include "imaging/drawing/Points.h"
#include "imaging/layers/Layer.h"

#include <array>

// The points of a line or an angle. They follow their layer's rectangle, flip and rotation.
template <size_t Count> class TIEFixedPoints
{
public:
    using TPoints = std::array<TDPoint, Count>;

    TPoints OnPage(const TIELayer& layer, double zoom = 1) const
    {
        TPoints points = fPoints;
        IETransformPoints(points, IEFitTransform(IEPointsBounds(points), layer.Rect()) * layer.Transform(zoom));
        return points;
    }

    void Set(TIELayer& layer, const TPoints& points)
    {
        fPoints = points;
        layer.SetRect(IEPointsBounds(points));
        layer.Rotate = 0;
        layer.Flip = fdNone;
    }

    bool operator==(const TIEFixedPoints&) const = default;

private:
    TPoints fPoints;
};
