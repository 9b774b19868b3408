// The operators that paint a page (PDF Reference 1.4, chapters 4 and 5). Here Y grows upwards.
#pragma once

#include "imaging/documents/pdf/PdfBuilder.h"

#include <QTransform>

// Adds to the builder's current page. What it changes of the graphics state ends with it.
class TIEPDFContent
{
public:
    explicit TIEPDFContent(TIEPDFBuilder& builder);
    ~TIEPDFContent() { Put("\nQ"); }
    TIEPDFContent(const TIEPDFContent&) = delete;
    TIEPDFContent& operator=(const TIEPDFContent&) = delete;

    QTransform FromTopLeft() const; // from the builder's places to these
    void Put(const QByteArray& text) { fStream.AddContent(text); }
    void Operator(std::initializer_list<double> operands, const char* name, int decimals = 2);

    void Translate(QPointF by);
    void Scale(double x, double y);
    void Rotate(double degrees);
    void Transform(const QTransform& matrix);

    void Fill(TColor color, double opacity);
    void FillOpacity(double opacity);
    void Stroke(TColor color, double opacity, double width);
    void LineCap(TIEPDFEndingCap cap) { Operator({ double(cap) }, "J", 0); }

    void Curve(QPointF control1, QPointF control2, QPointF end);
    void Path(const QPainterPath& path);
    void Clip(const QPainterPath& path);
    void Image(TIEPDFImage image); // fills the square from (0, 0) to (1, 1)
    void Text(const QString& text, const QString& fontName, double size, TIEPDFRenderingMode mode); // at (0, 0)

private:
    void Color(TColor color, const char* name);

    TIEPDFBuilder& fBuilder;
    TIEPDFStreamObject& fStream;
};
