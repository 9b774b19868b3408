// What the player shows where there is no picture.
#pragma once

#include <QColor>
#include <QImage>

enum TBackgroundMode : uint8_t { bmNone, bmTiled, bmStretched, bmCentered };

struct TPlayerBackground
{
    QColor Color;
    QImage Picture;
    TBackgroundMode Mode = bmTiled;

    void Paint(QPainter& painter, const QRect& area) const;
};
