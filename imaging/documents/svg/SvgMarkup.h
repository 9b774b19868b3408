// The elements of a written SVG file, each as its text. What wouldn't show gives none.
#pragma once

#include "imaging/drawing/Canvas.h"

class TIEBitmap;
struct TIEDPointsList;

// What every element may carry.
struct TIESVGMarks
{
    QString Name = {}; // its id
    QString Hint = {}; // its title
    double Opacity = 1;
};

struct TIESVGLook
{
    TIEPen Pen;
    TIEBrush Brush = { .Color = clNone };
};

QString IESVGNumber(double number); // two decimals; below 1 two that count
QString IESVGEncodeText(QStringView text);
QString IESVGTitleTag(const QString& hint);
QString IESVGLink(const QString& elements, const QString& url);

QString IESVGLine(const QLineF& line, const TIEPen& pen, const TIESVGMarks& marks);
QString IESVGEllipse(const QRectF& box, const TIESVGLook& look, const TIESVGMarks& marks);
// Polygon, polyline or path, whichever is the simplest for it.
QString IESVGPolygon(const QPainterPath& outline, const TIESVGLook& look, const TIESVGMarks& marks);
QString IESVGPath(const TIEDPointsList& path, const TIESVGLook& look, const TIESVGMarks& marks);
// As TIECanvas::DrawShape draws it, with the border inside the box.
QString IESVGShape(TIEShape shape, const QRectF& box, const QTransform& transform, TIESVGLook look,
    const TIESVGMarks& marks, int modifier = 0, int curving = 0);
// A type of 0 or less is JPEG, or PNG for a bitmap with transparency. Raises EIEException when it can't be saved.
QString IESVGImage(
    const TIEBitmap& bitmap, int fileType, const QRectF& box, const QTransform& transform, const TIESVGMarks& marks);
// A text element for each line, where TIECanvas::AdvancedDrawText puts it. The frame itself isn't written.
QString IESVGText(const QString& text, const TFont& font, const QRectF& box, const TIETextFrame& frame,
    const QTransform& transform, TIESVGMarks marks);
