#include "imaging/processing/geometry/Homography.h"

TIEHomography TIEHomography::FromUnitSquare(const TIEQuadrilateral& corners)
{
    const auto& [p0, p1, p2, p3] = corners;
    const auto cross = [](QPointF p, QPointF q) { return p.x() * q.y() - p.y() * q.x(); };
    const QPointF skew = p0 - p1 + p2 - p3;
    double g = 0, h = 0;
    if (skew.x() != 0 || skew.y() != 0) {
        const double determinant = cross(p1 - p2, p3 - p2);
        g = cross(skew, p3 - p2) / determinant;
        h = cross(p1 - p2, skew) / determinant;
    }
    const QPointF across = p1 - p0 + g * p1, down = p3 - p0 + h * p3;
    return { across.x(), down.x(), p0.x(), across.y(), down.y(), p0.y(), g, h, 1 };
}

// The adjugate will do, since a common factor cancels.
TIEHomography TIEHomography::Inverted() const
{
    return { e * i - f * h, c * h - b * i, b * f - c * e, f * g - d * i, a * i - c * g, c * d - a * f, d * h - e * g,
        b * g - a * h, a * e - b * d };
}

TIEHomography TIEHomography::WithInputDividedBy(double width, double height) const
{
    return { a / width, b / height, c, d / width, e / height, f, g / width, h / height, i };
}

TIEHomography TIEHomography::WithOutputTimes(double width, double height) const
{
    return { a * width, b * width, c * width, d * height, e * height, f * height, g, h, i };
}
