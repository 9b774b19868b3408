// Places that an effect has on the picture, marked and dragged there.
#pragma once

#include "imaging/processing/effects/kinds/Words.h"

class QPainterPath;

// A lens or a lamp: a middle and a size, which the dialog chooses until the user does.
struct TSpot
{
    int E::*Left, E::*Top, E::*Width, E::*Height;
    bool E::*Auto;
};

void SettleSpot(const TSpot& spot, E& e, const E& before, QSize image, QSize size);
void PaintSpot(QPainter& painter, QPointF middle, double radiusX, double radiusY);
void PaintMark(QPainter& painter, const QPainterPath& path); // white on black, to show on any picture

inline void Place(QPoint to, int& x, int& y)
{
    x = to.x();
    y = to.y();
}
