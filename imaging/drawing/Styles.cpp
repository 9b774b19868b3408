#include "imaging/drawing/Styles.h"

#include "imaging/bitmap/Rounding.h"
#include "platform/ColorText.h"

#include <QFontMetricsF>
#include <QPen>

namespace {

constexpr double MiterLimit = 4; // length of a corner by the width of the pen, as in SVG
constexpr double PixelsPerPoint = 96.0 / 72;
constexpr int LargestFont = 16000;

enum TSpread : uint8_t { Straight, ThereAndBack, Circles };

struct TGradientWay // in the unit square
{
    TSpread Spread;
    QPointF From, To;
};

constexpr TGradientWay GradientWays[] = { // from gpgHorizontal on
    { Straight, { 0, 0 }, { 1, 0 } }, { Straight, { 0, 0 }, { 0, 1 } }, { ThereAndBack, { 0, 0 }, { 1, 0 } },
    { ThereAndBack, { 0, 0 }, { 0, 1 } }, { Straight, { 0, 0 }, { 1, 1 } }, { Straight, { 1, 0 }, { 0, 1 } },
    { ThereAndBack, { 0, 0 }, { 1, 1 } }, { ThereAndBack, { 1, 0 }, { 0, 1 } }, { Circles, { 0, 0.5 }, { 1, 0.5 } },
    { Circles, { 1, 0.5 }, { 0, 0.5 } }, { Circles, { 0.5, 0 }, { 0.5, 1 } }, { Circles, { 0.5, 1 }, { 0.5, 0 } },
    { Circles, { 0, 0 }, { 1, 1 } }, { Circles, { 1, 0 }, { 0, 1 } }, { Circles, { 0, 1 }, { 1, 0 } },
    { Circles, { 1, 1 }, { 0, 0 } }
};

QBrush GradientBrush(const TGradientWay& way, const QColor& from, const QColor& to)
{
    QGradient gradient = QLinearGradient(way.From, way.To);
    if (way.Spread == Circles)
        gradient = QRadialGradient(way.From, QLineF(way.From, way.To).length());
    gradient.setStops({ { 0, from }, { 1, to } });
    if (way.Spread == ThereAndBack)
        gradient.setStops({ { 0, from }, { 0.5, to }, { 1, from } });
    return gradient;
}

} // namespace

QColor IEQColor(TColor color, int transparency)
{
    const TRGB rgb = TColor2TRGB(IEResolveColor(color));
    return { rgb.r, rgb.g, rgb.b, color == clNone ? 0 : IELimit255(transparency) };
}

double TIEPen::Reach() const
{
    return !IsVisible() ? 0 : LineJoin == ieljMiter || LineJoin == ieljMiterClipped ? Width * MiterLimit : Width;
}

QPen TIEPen::ToQPen() const
{
    constexpr Qt::PenStyle Styles[] = { Qt::SolidLine, Qt::DashLine, Qt::DotLine, Qt::DashDotLine, Qt::DashDotDotLine };
    constexpr Qt::PenJoinStyle Joins[] = { Qt::SvgMiterJoin, Qt::BevelJoin, Qt::RoundJoin, Qt::MiterJoin };
    constexpr Qt::PenCapStyle Caps[] = { Qt::FlatCap, Qt::SquareCap, Qt::RoundCap };
    if (!IsVisible())
        return Qt::NoPen;
    QPen pen(IEQColor(Color, Transparency), Width, Styles[Style], Caps[LineCap], Joins[LineJoin]);
    pen.setMiterLimit(LineJoin == ieljMiter ? MiterLimit : MiterLimit / 2);
    return pen;
}

QBrush TIEBrush::ToQBrush(const QRectF& filled) const
{
    if (Color == clNone)
        return {};
    if (Gradient == gpgNone || Color2 == clNone || filled.isEmpty())
        return IEQColor(Color, Transparency);
    QBrush brush =
        GradientBrush(GradientWays[Gradient - 1], IEQColor(Color, Transparency), IEQColor(Color2, Transparency2));
    brush.setTransform({ filled.width(), 0, 0, filled.height(), filled.x(), filled.y() });
    return brush;
}

int TFont::Size() const
{
    return IERound(std::abs(Height / PixelsPerPoint));
}

void TFont::SetSize(int points)
{
    Height = IERound(-PixelsPerPoint * points);
}

QFont TFont::ToQFont() const
{
    QFont font(Name);
    font.setBold(Style & fsBold);
    font.setItalic(Style & fsItalic);
    font.setUnderline(Style & fsUnderline);
    font.setStrikeOut(Style & fsStrikeOut);
    font.setHintingPreference(QFont::PreferNoHinting); // so that a text has the same shape at every scale
    font.setStyleStrategy(QFont::NoSubpixelAntialias);
    double pixels = Height == 0 ? -TFont().Height : std::abs(double(Height));
    if (Height > 0) {
        font.setPixelSize(100);
        pixels *= 100 / QFontMetricsF(font).height();
    }
    font.setPixelSize(std::clamp(IERound(pixels), 1, LargestFont));
    return font;
}
