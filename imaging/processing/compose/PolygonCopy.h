// Copies polygonal parts between images. Break markers separate the polygons of a list; fewer than three points copy
// nothing. `dest` grows to the right and downwards where it is too small.
#pragma once

#include <QPoint>

#include <span>

class QImage;

// The polygons lie in `source`; the corner of their box lands at `origin`.
void IECopyPolygonFrom(const QImage& source, std::span<const QPoint> points, QPoint origin, QImage& dest);
// The polygons lie in `dest`; what fills their box starts at `origin`.
void IECopyPolygonTo(const QImage& source, std::span<const QPoint> points, QPoint origin, QImage& dest);
