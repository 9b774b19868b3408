// What tools draw over the picture, visible on every colour.
#pragma once

#include <QPainterPath>

class QPainter;

void IEPaintOutline(QPainter& painter, const QPainterPath& outline, Qt::PenStyle style = Qt::SolidLine);
void IEPaintHint(QPainter& painter, QPointF pointer, const QString& text); // beside the pointer, within the view
