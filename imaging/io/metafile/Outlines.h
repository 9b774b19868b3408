// Geometry of paths in pixels, for the surface.
#pragma once

#include <QPainterPath>

bool IEIsWithinReach(const QPainterPath& path); // all its coordinates are numbers that can be worked with
bool IEIsRectilinear(const QPainterPath& path); // of level and upright lines only

QPainterPath IERectPath(const QRectF& rect);
// Every point on the nearest corner of a pixel, plus `offset`; points on the far edges of `size` stay inside.
QPainterPath IESnappedPath(QPainterPath path, double offset, QSize size);
// Fills the same pixels within `box`, and has no point outside.
QPainterPath IECutPath(const QPainterPath& path, const QRectF& box);
