#include "imaging/drawing/Canvas.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/drawing/FillPath.h"
#include "imaging/drawing/PaintOnBitmap.h"

#include <QPainter>
#include <QPainterPathStroker>

namespace {

constexpr double Farthest = 1e9; // in pixels; what reaches beyond comes from a damaged file
constexpr double MostDashes = 1e4; // along the larger side of a path
constexpr int Scribble = 100; // lines

// As the painter's own drawPath, which takes seconds for some hundred lines that cross.
void DrawScribble(QPainter& painter, const QPainterPath& path, const QPen& pen, const QBrush& brush)
{
    const auto fill = [&painter, toPixels = painter.transform()](const QPainterPath& area, QBrush own) {
        own.setTransform(own.transform() * toPixels);
        IEFillPath(painter, toPixels.map(area), own, [] { return true; });
    };
    painter.resetTransform();
    if (brush.style() != Qt::NoBrush)
        fill(path, brush);
    if (pen.style() == Qt::NoPen)
        return;
    QPainterPath lines = QPainterPathStroker(pen).createStroke(path);
    lines.setFillRule(Qt::WindingFill);
    fill(lines, pen.brush());
}

} // namespace

TIECanvas::TIECanvas(TIEBitmap& bitmap, bool antiAlias, bool writeAlpha, const QRect& clip)
    : AntiAlias(antiAlias)
    , fBitmap(&bitmap)
    , fWriteAlpha(writeAlpha)
    , fClip(clip)
{ }

TIECanvas::TIECanvas(QPainter& painter, bool antiAlias)
    : AntiAlias(antiAlias)
    , fPainter(&painter)
{ }

void TIECanvas::Paint(const QRectF& bounds, const std::function<void(QPainter&)>& draw)
{
    const auto prepared = [&](QPainter& painter) {
        painter.setTransform(Transform, true);
        painter.setRenderHints(
            QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform, AntiAlias);
        if (fCompositingMode == iecmSourceCopy)
            painter.setCompositionMode(QPainter::CompositionMode_Source);
        draw(painter);
    };
    const QRectF pixels = (fPainter ? Transform * fPainter->transform() : Transform).mapRect(bounds);
    if (!(pixels.topLeft().manhattanLength() + pixels.bottomRight().manhattanLength() < Farthest))
        return;
    if (fPainter) {
        fPainter->save();
        prepared(*fPainter);
        fPainter->restore();
    } else if (fBitmap) {
        const QRect area = pixels.toAlignedRect().adjusted(-1, -1, 1, 1);
        IEPaintOnBitmap(*fBitmap, fClip.isNull() ? area : area & fClip, fWriteAlpha, prepared);
    }
}

void TIECanvas::DrawPath(const QPainterPath& path, const TIEPen& pen, const TIEBrush& brush)
{
    if (path.isEmpty())
        return;
    const QRectF box = brush.Gradient == gpgNone ? path.controlPointRect() : path.boundingRect();
    QPen stroke = pen.ToQPen();
    if (pen.IsVisible() && std::max(box.width(), box.height()) > MostDashes * pen.Width)
        stroke.setStyle(Qt::SolidLine);
    const double reach = pen.Reach();
    Paint(box.adjusted(-reach, -reach, reach, reach), [&](QPainter& painter) {
        if (path.elementCount() > Scribble && AntiAlias && fCompositingMode == iecmSourceOver)
            return DrawScribble(painter, path, stroke, brush.ToQBrush(box));
        painter.setPen(stroke);
        painter.setBrush(brush.ToQBrush(box));
        painter.drawPath(path);
    });
}

void TIECanvas::DrawPath(QPainterPath path)
{
    path.setFillRule(Brush.FillMode == iefmFillModeWinding ? Qt::WindingFill : Qt::OddEvenFill);
    DrawPath(path, Pen, Brush);
}

void TIECanvas::Rectangle(const QRectF& box)
{
    RoundRect(box, 0, 0);
}

void TIECanvas::RoundRect(const QRectF& box, double cornerWidth, double cornerHeight)
{
    QPainterPath path;
    path.addRoundedRect(box, cornerWidth / 2, cornerHeight / 2);
    DrawPath(path);
}

void TIECanvas::Ellipse(const QRectF& box)
{
    DrawPath(IEShapePath(iesEllipse, box));
}

void TIECanvas::DrawLinesPath(std::span<const TDPoint> points, std::span<const TIEPointFormat> formats)
{
    DrawPath(IEPathOf(points, formats));
}

void TIECanvas::DrawShape(TIEShape shape, const QRectF& box, int modifier, int curving)
{
    const TIEPen pen = IEPenInsideShape(Pen, shape, box);
    const double inset = pen.IsVisible() ? pen.Width / 2 : 0;
    DrawPath(IEShapePath(shape, box.adjusted(inset, inset, -inset, -inset), modifier, curving), pen, Brush);
}

void TIECanvas::DrawLineEnd(const TIELineEnd& end)
{
    TIEPen pen = Pen;
    pen.Style = iepsSolid;
    DrawPath(end.Path(), pen, end.Closed ? Brush : TIEBrush { .Color = clNone });
}

void TIECanvas::StrokePath(const QPainterPath& path)
{
    DrawPath(path, Pen, { .Color = clNone });
}

void TIECanvas::DrawLine(QPointF from, QPointF to)
{
    QPainterPath path(from);
    path.lineTo(to);
    StrokePath(path);
}

void TIECanvas::FillRect(const QRectF& box)
{
    Paint(box, [&](QPainter& painter) { painter.fillRect(box, Brush.ToQBrush(box)); });
}

void TIECanvas::GradientFillRect(const QRectF& box, TColor from, TColor to, TIEGDIPlusGradient direction)
{
    const TIEBrush brush = std::exchange(Brush, { .Color = from, .Gradient = direction, .Color2 = to });
    FillRect(box);
    Brush = brush;
}

void TIECanvas::DrawImage(const QImage& image, const QRectF& box, int transparency)
{
    Paint(box, [&](QPainter& painter) {
        painter.setOpacity(painter.opacity() * transparency / 255);
        painter.drawImage(box, image);
    });
}

TIEPen IEPenInsideShape(TIEPen pen, TIEShape shape, const QRectF& box)
{
    pen.Width = std::min({ pen.Width, box.width() / 2, box.height() / 2 });
    if (shape != iesRectangle) // a sharp corner would reach out of the box
        pen.LineJoin = ieljRound;
    return pen;
}

void IEDrawAlphaRect(TIEBitmap& bitmap, const QRect& rect, TColor color, int alpha)
{
    TIECanvas canvas(bitmap, false, false);
    canvas.Brush = { .Color = color, .Transparency = alpha };
    canvas.FillRect(rect);
}
