// Projective maps of the plane, after Heckbert, "Fundamentals of texture mapping and image warping" (1989).
#pragma once

#include <QPointF>

#include <array>

using TIEQuadrilateral = std::array<QPointF, 4>; // top left, top right, bottom right, bottom left

// (u, v) goes to ((a u + b v + c) / w, (d u + e v + f) / w), with w = g u + h v + i.
struct TIEHomography
{
    double a, b, c, d, e, f, g, h, i;

    static TIEHomography FromUnitSquare(const TIEQuadrilateral& corners);
    TIEHomography Inverted() const;

    // The same map, for points in other units.
    TIEHomography WithInputDividedBy(double width, double height) const;
    TIEHomography WithOutputTimes(double width, double height) const;

    QPointF Map(double u, double v) const
    {
        const double w = g * u + h * v + i, divisor = w == 0 ? 1 : w;
        return { (a * u + b * v + c) / divisor, (d * u + e * v + f) / divisor };
    }
};
