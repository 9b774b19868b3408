#pragma once

#include <QBrush>
#include <QPainterPath>

#include <functional>

class QPainter;

// Smooth and in the painter's pixels, as its own fillPath, but in time that follows what the path covers. False when
// `goesOn`, asked now and then, answered false.
bool IEFillPath(QPainter& painter, const QPainterPath& path, const QBrush& brush, const std::function<bool()>& goesOn);

// The painter's own fillPath, of what has no more than some hundred lines across a row.
void IEFillPlainly(QPainter& painter, const QPainterPath& path, const QBrush& brush);
