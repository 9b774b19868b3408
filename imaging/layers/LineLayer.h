// A line between two points, with shapes at its ends and a label. Border and fill are those of the label.
#pragma once

#include "imaging/drawing/Canvas.h"
#include "imaging/layers/FixedPoints.h"

enum TIELineLabelPos : uint8_t {
    ielpHide,
    ielpAtStart, // in a shape of its own
    ielpAtEnd,
    ielpAbove, // along the line, on its left hand
    ielpBelow,
    ielpAutoAbove, // the same, but never upside down
    ielpAutoBelow
};

struct TIELineLayerContent
{
    TColor LineColor = clBlack;
    int LineWidth = 2;
    TIEGPPenStyle LineStyle = iepsSolid;
    double Curve = 0; // by which share of its length its middle bows to the left
    TIELineEndShape StartShape = ieesNone;
    TIELineEndShape EndShape = ieesNone;
    int ShapeSize = 20;
    TColor LineFillColor = clNone; // of these shapes; none: as the label, or else as the line

    QString LabelText;
    TFont Font;
    TIEAlignment LabelAlignment = iejCenter;
    TIELineLabelPos LabelPosition = ielpAutoAbove;
    TIEShape LabelShape = iesRectangle;
    double LabelHorzMargin = 4;
    double LabelVertMargin = 2;
    TIETextOverflow TextOverflow = ietoOverflow; // of a label that is longer than its line
    bool ReadOnly = false;

    TIEFixedPoints<2> Ends;
    bool operator==(const TIELineLayerContent&) const = default;
};

class TIELineLayer : public TIELayerWith<TIELineLayer, TIELineLayerContent>
{
public:
    TIELineLayer();

    std::array<TDPoint, 2> Points() const { return Ends.OnPage(*this); }
    void SetPoints(TDPoint start, TDPoint end) { Ends.Set(*this, { start, end }); } // and with them its rectangle

    // What it is drawn of, on the page.
    struct TParts
    {
        QPainterPath Line; // up to the end shapes
        TIELineEnd Start, End;
        QString Label; // empty: none
        QRectF LabelBox = {};
        double LabelAngle = 0; // clockwise, about the box's middle
        TIETextFrame LabelFrame = {};

        QTransform LabelTransform() const;
    };
    TParts Parts(double zoom = 1) const;
    TIEPen LinePen(double zoom = 1) const;
    TColor EndColor() const; // that fills the shapes
    QRectF ContentBounds(double zoom = 1) const override;

protected:
    void DrawContent(TIECanvas& canvas, const TIELayerScene& scene) const override;

private:
    void PlaceLabel(TParts& parts, const QLineF& chord, QPointF middle, double zoom) const;
};
