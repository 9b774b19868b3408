// An element as the walk hands it on, and the geometry of the basic shapes: SVG 1.1, chapter 9.
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/documents/svg/SvgStyle.h"
#include "imaging/drawing/Shapes.h"
#include "imaging/layers/PolylineLayer.h"

// What all elements of one reading share.
struct TIESVGContext
{
    const TIESVGDocument& Document;
    const TIESVGStyleSheet& Sheet;
    TProgressRec& Progress; // with a budget
    QString Folder; // of the file
    int Nesting = 0; // how many drawings this one is a picture in
};

// What an element takes from those around it.
struct TIESVGSurroundings
{
    TIESVGStyle Style = {};
    QTransform Transform = {}; // to pixels
    QSizeF Reference = { 0, 0 }; // of percentages
    QSizeF ForcedSize = { 0, 0 }; // by a use element; a side of 0 is free
    QStringView Link = {};
};

struct TIESVGTextPiece
{
    QString Text;
    QPointF Start; // on the base line
    double Width = 0;
    TIESVGStyle Style;
};

// With its own style and transform. The readers below answer in its own coordinates.
struct TIESVGElement : TIESVGSurroundings
{
    const TIESVGContext& Context;
    const TIESVGNode& Node;
    const TIESVGTextPiece* Piece = nullptr; // of a text

    double Horizontal(QStringView attribute, double fallback = 0) const;
    double Vertical(QStringView attribute, double fallback = 0) const;
    double StrokeWidth() const; // 0, or at least a pixel
    TIESVGPaint Paint() const { return Context.Sheet.PaintOf(Style); }
    QString Title() const; // or else its description
};

struct TIESVGShape
{
    TIEShape Shape = iesRectangle; // corners with a radius of up to 3 don't make it iesRoundRect
    QRectF Box;
    QSizeF CornerRadii = { 0, 0 };
};

QRectF IESVGReadBox(const TIESVGElement& element); // x, y, width and height; 0 where absent
TIESVGShape IESVGReadShape(const TIESVGElement& element); // rect, circle, ellipse
QLineF IESVGReadLine(const TIESVGElement& element);
// These raise EIEException when there are no points, or faulty ones.
TIEDPointsList IESVGReadPath(const TIESVGElement& element);
TIEDPointsList IESVGReadPoly(const TIESVGElement& element, bool& closed); // polygon, polyline
QPainterPath IESVGReadOutline(const TIESVGElement& element); // of any of them
