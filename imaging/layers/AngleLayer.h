// Two legs that meet at the second of three points, drawn with the border's pen, and the angle between them.
#pragma once

#include "imaging/layers/FixedPoints.h"

// From the first leg to the second.
enum TIEAngleMode : uint8_t { ieamSmaller, ieamClockwise, ieamCounterClockwise };

struct TIEAngleLayerContent
{
    TFont Font;
    QString LabelText = QStringLiteral("%s°"); // "%s" stands for the angle
    int LabelDecimalPlaces = 1;
    TIEAngleMode AngleMode = ieamSmaller;

    TIEFixedPoints<3> Corners;
    bool operator==(const TIEAngleLayerContent&) const = default;
};

class TIEAngleLayer : public TIELayerWith<TIEAngleLayer, TIEAngleLayerContent>
{
public:
    TIEAngleLayer();

    std::array<TDPoint, 3> Points() const { return Corners.OnPage(*this); }
    void SetPoints(TDPoint first, TDPoint vertex, TDPoint last) { Corners.Set(*this, { first, vertex, last }); }
    double SweepAngle() const; // degrees, 0 to 360
    QString Label() const;

    // What it is drawn of, on the page.
    struct TParts
    {
        QPainterPath Legs, Arc;
        QPainterPath Wedge; // inside the arc, for the fill
        QRectF LabelBox;
    };
    TParts Parts(double zoom = 1) const;
    TIEPen BorderPen(double zoom = 1) const override;
    QRectF ContentBounds(double zoom = 1) const override;

protected:
    void DrawContent(TIECanvas& canvas, const TIELayerScene& scene) const override;

private:
    double SignedSweep() const; // counter-clockwise
};
