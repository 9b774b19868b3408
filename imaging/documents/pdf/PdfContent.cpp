#include "imaging/documents/pdf/PdfContent.h"

#include "imaging/documents/pdf/PdfFonts.h"

#include <QColor>
#include <QtMath>

namespace {

constexpr int Fine = 5; // decimals of matrices and colours: with two, slight turns and the darkest levels vanish

} // namespace

TIEPDFContent::TIEPDFContent(TIEPDFBuilder& builder)
    : fBuilder(builder)
    , fStream(*builder.CurrentPage().Content)
{
    Put("\nq");
}

QTransform TIEPDFContent::FromTopLeft() const
{
    return { 1, 0, 0, -1, 0, double(fBuilder.CurrentPage().Size.height()) };
}

void TIEPDFContent::Operator(std::initializer_list<double> operands, const char* name, int decimals)
{
    Put("\n");
    for (const double operand : operands)
        Put(IEPDFNumber(operand, decimals) + ' ');
    Put(name);
}

void TIEPDFContent::Translate(QPointF by)
{
    Put("\n1. 0. 0. 1. " + IEPDFNumber(by.x(), Fine) + ' ' + IEPDFNumber(by.y(), Fine) + " cm");
}

void TIEPDFContent::Scale(double x, double y)
{
    Put('\n' + IEPDFNumber(x, Fine) + " 0. 0. " + IEPDFNumber(y, Fine) + " 0. 0. cm");
}

void TIEPDFContent::Rotate(double degrees)
{
    const double cos = std::cos(qDegreesToRadians(degrees)), sin = std::sin(qDegreesToRadians(degrees));
    if (degrees != 0)
        Operator({ cos, sin, -sin, cos }, "0 0 cm", Fine);
}

void TIEPDFContent::Transform(const QTransform& matrix)
{
    Operator({ matrix.m11(), matrix.m12(), matrix.m21(), matrix.m22(), matrix.dx(), matrix.dy() }, "cm", Fine);
}

void TIEPDFContent::Color(TColor color, const char* name)
{
    const QColor levels = IEQColor(color);
    Operator({ levels.red() / 255.0, levels.green() / 255.0, levels.blue() / 255.0 }, name, Fine);
}

void TIEPDFContent::Fill(TColor color, double opacity)
{
    Color(color, "rg");
    FillOpacity(color == clNone ? 0 : opacity);
}

void TIEPDFContent::FillOpacity(double opacity)
{
    Put("\n/" + fBuilder.OpacityName(false, opacity) + " gs");
}

void TIEPDFContent::Stroke(TColor color, double opacity, double width)
{
    Color(color, "RG");
    Put("\n/" + fBuilder.OpacityName(true, color == clNone || width == 0 ? 0 : opacity) + " gs");
    Operator({ width }, "w");
}

void TIEPDFContent::Curve(QPointF control1, QPointF control2, QPointF end)
{
    Operator({ control1.x(), control1.y(), control2.x(), control2.y(), end.x(), end.y() }, "c");
}

void TIEPDFContent::Path(const QPainterPath& path)
{
    QPointF start;
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element element = path.elementAt(i);
        if (element.isCurveTo()) {
            Curve(element, path.elementAt(i + 1), path.elementAt(i + 2));
            i += 2;
        } else {
            Operator({ element.x, element.y }, element.isMoveTo() ? "m" : "l");
        }
        const bool endsOutline = i + 1 == path.elementCount() || path.elementAt(i + 1).isMoveTo();
        if (element.isMoveTo())
            start = element;
        else if (endsOutline && QPointF(path.elementAt(i)) == start)
            Put("\nh");
    }
}

void TIEPDFContent::Clip(const QPainterPath& path)
{
    Path(path);
    Put(path.isEmpty() ? "\n0 0 0 0 re W n" : path.fillRule() == Qt::WindingFill ? "\nW n" : "\nW* n");
}

void TIEPDFContent::Image(TIEPDFImage image)
{
    Put("\n/" + fBuilder.ImageName(std::move(image)) + " Do");
}

void TIEPDFContent::Text(const QString& text, const QString& fontName, double size, TIEPDFRenderingMode mode)
{
    Put("\nBT\n/" + fBuilder.FontName(fontName) + ' ' + IEPDFNumber(size) + " Tf\n" + QByteArray::number(mode)
        + " Tr\n(" + IEPDFEscape(IEToWinAnsi(text)) + ") Tj\nET");
}
