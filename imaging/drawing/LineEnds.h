// Arrow heads and the other things that a line can end in.
#pragma once

#include "imaging/drawing/Points.h"

// The ordinals are stored in files.
enum TIELineEndShape : uint8_t {
    ieesNone,
    ieesArrow,
    ieesCircle,
    ieesDiamond,
    ieesArrow2, // two strokes
    ieesReverseArrow,
    ieesBar,
    ieesDot,
    ieesArrowBar,
    ieesDecorative
};

struct TIELineEnd
{
    // For a line that comes from `from` and ends at `end`. Circle and diamond lie around the end, the rest before it.
    TIELineEnd(TIELineEndShape shape, QPointF from, QPointF end, double size);

    TIEDPointArray Points; // of the shapes with corners
    QRectF Ellipse; // of the round ones
    bool Closed = true;
    QPointF LineStop; // where the line meets the shape

    QPainterPath Path() const;
};

QString IELineEndShapeToStr(TIELineEndShape shape);
