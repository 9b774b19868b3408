#include "imaging/documents/svg/SvgRendering.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/documents/svg/SvgImage.h"
#include "imaging/documents/svg/SvgText.h"
#include "imaging/drawing/FillPath.h"
#include "imaging/drawing/PaintingCost.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/processing/resample/Resample.h"

#include <numeric>

namespace {

constexpr double Farthest = 4e6; // pixels
constexpr double MostDashes = 1e4; // of one path

// For IEClaimWork
constexpr double CostOfDash = 256;
constexpr double CostOfStrokedPiece = 1000;

QColor ColorOf(const TIESVGColor& color, double opacity)
{
    return IEQColor(color.Color, IERound(color.Opacity * opacity * 255));
}

// The part of the page that it covers; empty when there is nothing to be seen.
QRectF SeenOf(const TIESVGElement& element, const QRectF& bounds, const TIESVGCanvas& canvas)
{
    const QRectF pixels = element.Transform.mapRect(bounds);
    return IESVGIsWithinReach(pixels) ? pixels & QRectF(canvas.Area()) : QRectF();
}

// As far as the budget goes.
void Fill(const TIESVGElement& element, const QPainterPath& pixels, const QColor& color, TIESVGCanvas& canvas,
    double lineWidth = 1e9)
{
    if (IEClaimWork(IECostOfFill(pixels, canvas.Area(), lineWidth), element.Context.Progress))
        IEFillPath(canvas.PainterFor(pixels.controlPointRect()), pixels, color,
            [&progress = element.Context.Progress] { return progress.Report(progress.Val); });
}

void SetDashes(QPainterPathStroker& stroker, const TIESVGElement& element, const QPainterPath& path, double scale)
{
    const std::vector<double> lengths = IESVGReadNumbers(element.Style[iespDashArray]);
    const double period = std::accumulate(lengths.begin(), lengths.end(), 0.0) * scale;
    if (period <= 0 || std::ranges::min(lengths) < 0)
        return;
    const double dashes = (path.length() / period + 1) * double(lengths.size());
    if (dashes > MostDashes || !IEClaimWork(dashes * CostOfDash, element.Context.Progress))
        return;
    constexpr double Dot = 1e-3; // a dash without length still has its caps
    QList<double> pattern; // in widths of the line; an odd list is taken twice
    for (size_t i = 0; i < lengths.size() * (1 + lengths.size() % 2); ++i)
        pattern += std::max(lengths[i % lengths.size()] * scale / stroker.width(), Dot);
    stroker.setDashPattern(pattern);
    stroker.setDashOffset(
        std::fmod(IESVGReadLength(element.Style[iespDashOffset], 0) * scale, 2 * period) / stroker.width());
}

// Straight pieces in place of curves, which the stroker follows only roughly where they bend sharply.
QPainterPath Flattened(const QPainterPath& outline, double scale)
{
    constexpr double Fineness = 8; // the pieces keep within half a unit of the curve
    QPainterPath path;
    for (const QPolygonF& piece : outline.toSubpathPolygons(QTransform::fromScale(scale * Fineness, scale * Fineness)))
        path.addPolygon(QTransform::fromScale(1 / Fineness, 1 / Fineness).map(piece));
    return path;
}

// The painter's own thin lines are coarse, and the stroker's tolerances suit pixels: it works in their scale.
void Stroke(const TIESVGElement& element, const QPainterPath& outline, const QColor& color, TIESVGCanvas& canvas)
{
    const double width = element.StrokeWidth(), scale = IESVGStrokeFactor(element.Transform);
    const double miterLimit = std::clamp(IESVGReadLength(element.Style[iespMiterLimit], 0, 4), 1.0, 100.0);
    const double reach = width * std::max(miterLimit, 2.0) / 2;
    if (width <= 0
        || SeenOf(element, outline.controlPointRect().adjusted(-reach, -reach, reach, reach), canvas).isEmpty())
        return;
    if (!IESVGIsWithinReach(QTransform::fromScale(scale, scale).mapRect(outline.controlPointRect()))
        || width * scale > Farthest)
        return;
    const QPainterPath path = Flattened(outline, scale);
    if (!IEClaimWork(path.elementCount() * CostOfStrokedPiece, element.Context.Progress))
        return;
    const QStringView cap = element.Style[iespLineCap], join = element.Style[iespLineJoin];
    QPainterPathStroker stroker;
    stroker.setWidth(width * scale);
    stroker.setCapStyle(cap == u"round" ? Qt::RoundCap : cap == u"square" ? Qt::SquareCap : Qt::FlatCap);
    stroker.setJoinStyle(join == u"round" ? Qt::RoundJoin : join == u"bevel" ? Qt::BevelJoin : Qt::SvgMiterJoin);
    stroker.setMiterLimit(miterLimit);
    SetDashes(stroker, element, path, scale);
    QPainterPath pixels = stroker.createStroke(path);
    pixels = (QTransform::fromScale(1 / scale, 1 / scale) * element.Transform).map(pixels);
    Fill(element, pixels, color, canvas, width * scale);
}

void DrawOutline(const TIESVGElement& element, QPainterPath outline, TIESVGCanvas& canvas)
{
    if (outline.isEmpty())
        return;
    const TIESVGPaint paint = element.Paint();
    outline.setFillRule(
        element.Style[iespFillRule] == u"evenodd" && !element.Piece ? Qt::OddEvenFill : Qt::WindingFill);
    if (const QColor fill = ColorOf(paint.Fill, element.Style.Opacity);
        fill.alpha() > 0 && !SeenOf(element, outline.controlPointRect(), canvas).isEmpty())
        Fill(element, element.Transform.map(outline), fill, canvas);
    if (const QColor stroke = ColorOf(paint.Stroke, element.Style.Opacity); stroke.alpha() > 0)
        Stroke(element, outline, stroke, canvas);
}

void DrawImage(const TIESVGElement& element, TIESVGCanvas& canvas)
{
    std::optional<TIESVGImage> image = IESVGReadImage(element);
    const QRectF seen = image ? SeenOf(element, image->Place, canvas) : QRectF();
    if (seen.isEmpty() || !IEClaimWork(seen.width() * seen.height() * IECostOfDrawnPixel, element.Context.Progress))
        return;
    TIEBitmap& bitmap = image->Picture;
    const QSizeF covered = image->Place.size() * IESVGStrokeFactor(element.Transform);
    const QSize size = covered.boundedTo(QSizeF(bitmap.Width(), bitmap.Height())).toSize().expandedTo({ 1, 1 });
    IEResampleBitmapInPlace(bitmap, rfFastLinear, size.width(), size.height()); // the painter would skip pixels
    if (!IEClaimDecoded(size.width(), size.height(), 32, element.Context.Progress))
        return;
    const QImage picture = bitmap.ToQImage().convertToFormat(QImage::Format_ARGB32_Premultiplied);
    QPainter& painter = canvas.PainterFor(seen);
    painter.save();
    painter.setTransform(element.Transform);
    if (!image->Box.contains(image->Place))
        painter.setClipRect(image->Box);
    painter.setOpacity(element.Style.Opacity * image->Opacity);
    painter.drawImage(image->Place, picture);
    painter.restore();
}

bool PaintsSeveral(const TIESVGElement& element)
{
    const TIESVGTagType type = element.Node.Type;
    if (!IESVGIsDrawable(type))
        return IESVGIsContainer(type) || type == iestUse || type == iestSymbol;
    const TIESVGPaint paint = element.Paint();
    return type != iestImage && paint.Fill.Color != clNone && paint.Stroke.Color != clNone;
}

} // namespace

bool TIESVGCanvas::OpenSheet(const TIESVGElement& element)
{
    constexpr size_t MostSheets = 8;
    constexpr int LeastLeft = 4; // times what one takes
    if (!PaintsSeveral(element))
        return false;
    if (fOpen == fSheets.size()) {
        const double bytes = 4.0 * Area().width() * Area().height();
        TIEDecodingBudget& budget = *element.Context.Progress.Budget;
        if (fOpen == MostSheets || double(budget.Left()) < LeastLeft * bytes || !budget.Take(bytes))
            return false;
        QImage image(Area().size(), QImage::Format_ARGB32_Premultiplied);
        if (image.isNull())
            return false;
        image.fill(0);
        TSheet& sheet = fSheets.emplace_back();
        sheet.Image = std::move(image);
        sheet.Painter.begin(&sheet.Image);
        sheet.Painter.setRenderHints(fPage.renderHints());
    }
    ++fOpen;
    return true;
}

void TIESVGCanvas::CloseSheet(double opacity, const TProgressRec& progress)
{
    TSheet& sheet = fSheets[--fOpen];
    const QRect used = std::exchange(sheet.Used, {});
    if (used.isEmpty() || !IEClaimWork(IECostOfDrawnPixel * used.width() * used.height(), progress))
        return;
    QPainter& below = PainterFor(used);
    below.setOpacity(opacity);
    below.drawImage(used.topLeft(), sheet.Image, used);
    below.setOpacity(1);
    sheet.Painter.setCompositionMode(QPainter::CompositionMode_Clear);
    sheet.Painter.fillRect(used, Qt::black);
    sheet.Painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
}

QPainter& TIESVGCanvas::PainterFor(const QRectF& pixels)
{
    if (fOpen == 0)
        return fPage;
    TSheet& sheet = fSheets[fOpen - 1];
    sheet.Used |= (pixels.adjusted(-1, -1, 1, 1) & QRectF(Area())).toAlignedRect();
    return sheet.Painter;
}

void IESVGRenderTag(const TIESVGElement& element, TIESVGCanvas& canvas)
{
    if (element.Node.Type == iestImage)
        DrawImage(element, canvas);
    else
        DrawOutline(element, element.Piece ? IESVGTextOutline(*element.Piece) : IESVGReadOutline(element), canvas);
}

bool IESVGIsWithinReach(const QRectF& pixels)
{
    return pixels.topLeft().manhattanLength() + pixels.bottomRight().manhattanLength() < Farthest;
}
