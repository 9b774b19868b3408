// From lists of points to painter paths.
#include "imaging/drawing/Points.h"

#include <QTransform>
#include <QtMath>

#include <algorithm>

namespace {

template <typename Add> void ForEachOutline(std::span<const TDPoint> points, bool closed, Add add)
{
    for (auto first = points.begin(); first != points.end();) {
        const auto end = std::find_if(first, points.end(), IEIsBreakPoint);
        if (end != first)
            add(std::span(first, end), closed || (end != points.end() && *end == IEClosingBreak));
        first = end == points.end() ? end : end + 1;
    }
}

// From end points to the centre, as in SVG 1.1, appendix F.6.5; worked out where the ellipse is the unit circle.
void AddArc(QPainterPath& path, QPointF to, const TIEPointFormat& arc)
{
    bool invertible = false;
    QTransform fromCircle = QTransform().rotate(arc.CurveX2).scale(std::abs(arc.CurveX1), std::abs(arc.CurveY1));
    const QTransform toCircle = fromCircle.inverted(&invertible);
    QPointF start = toCircle.map(path.currentPosition()), end = toCircle.map(to);
    double half = QLineF(start, end).length() / 2;
    if (!invertible || !std::isnormal(half)) {
        path.lineTo(to);
        return;
    }
    if (half > 1) { // the radii grow until the arc reaches
        fromCircle.scale(half, half);
        start /= half;
        end /= half;
        half = 1;
    }
    const QPointF right = QPointF(start.y() - end.y(), end.x() - start.x()) / (2 * half);
    const QPointF center =
        (start + end) / 2 + right * std::sqrt(1 - half * half) * (arc.ArcLarge == arc.ArcSweepCW ? -1 : 1);
    const double small = 2 * std::asin(half);
    const double sweep = (arc.ArcLarge ? 2 * M_PI - small : small) * (arc.ArcSweepCW ? 1 : -1);

    const int pieces = std::max(1, int(std::ceil(std::abs(sweep) / M_PI_2 - 1e-9)));
    const double step = sweep / pieces, handle = 4.0 / 3 * std::tan(step / 4);
    const auto onCircle = [&](double angle, double along) {
        const double cos = std::cos(angle), sin = std::sin(angle);
        return fromCircle.map(center + QPointF(cos - along * sin, sin + along * cos));
    };
    double angle = std::atan2(start.y() - center.y(), start.x() - center.x());
    for (int i = 1; i <= pieces; ++i, angle += step)
        path.cubicTo(
            onCircle(angle, handle), onCircle(angle + step, -handle), i == pieces ? to : onCircle(angle + step, 0));
}

} // namespace

QPainterPath IEPathOf(std::span<const TDPoint> points, bool closed)
{
    QPainterPath path;
    ForEachOutline(points, closed, [&](std::span<const TDPoint> outline, bool close) {
        path.moveTo(outline.front().ToQPointF());
        for (const TDPoint point : outline.subspan(1))
            path.lineTo(point.ToQPointF());
        if (close)
            path.closeSubpath();
    });
    return path;
}

QPainterPath IEPathOf(std::span<const TDPoint> points, std::span<const TIEPointFormat> formats)
{
    QPainterPath path;
    bool begins = true;
    for (size_t i = 0; i < points.size(); ++i) {
        if (IEIsBreakPoint(points[i])) {
            if (points[i] == IEClosingBreak)
                path.closeSubpath();
            begins = true;
            continue;
        }
        const QPointF to = points[i].ToQPointF();
        const TIEPointFormat format = i < formats.size() ? formats[i] : TIEPointFormat();
        switch (std::exchange(begins, false) ? iepaMoveTo : format.Action) {
        case iepaMoveTo:
            path.moveTo(to);
            break;
        case iepaLineTo:
            path.lineTo(to);
            break;
        case iepaBezierCurveTo:
            path.cubicTo({ format.CurveX1, format.CurveY1 }, { format.CurveX2, format.CurveY2 }, to);
            break;
        case iepaQuadraticCurveTo:
            path.quadTo({ format.CurveX1, format.CurveY1 }, to);
            break;
        case iepaArcTo:
            AddArc(path, to, format);
            break;
        }
        if (format.ClosePath)
            path.closeSubpath();
    }
    return path;
}

QPainterPath IECurvedPathOf(std::span<const TDPoint> points, bool closed, int percent)
{
    if (percent <= 0)
        return IEPathOf(points, closed);
    const double reach = std::min(percent, 100) / 200.0;
    QPainterPath path;
    ForEachOutline(points, closed, [&](std::span<const TDPoint> outline, bool close) {
        if (close && outline.size() > 1 && outline.front() == outline.back())
            outline = outline.first(outline.size() - 1);
        const size_t count = outline.size();
        for (size_t i = 0; i < count; ++i) {
            const QPointF corner = outline[i].ToQPointF();
            const double cut = !close && (i == 0 || i == count - 1) ? 0 : reach;
            const auto towards = [&](size_t other) {
                return corner + (outline[other % count].ToQPointF() - corner) * cut;
            };
            if (i == 0)
                path.moveTo(towards(count - 1));
            else
                path.lineTo(towards(i - 1));
            path.quadTo(corner, towards(i + 1));
        }
        if (close)
            path.closeSubpath();
    });
    return path;
}
