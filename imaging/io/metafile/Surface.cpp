#include "imaging/io/metafile/Surface.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/drawing/FillPath.h"
#include "imaging/drawing/PaintingCost.h"
#include "imaging/io/metafile/Outlines.h"
#include "imaging/io/streams/DecodingBudget.h"

#include <numeric>

namespace {

// For Claim()
constexpr double CostOfCombinedPixel = 4;
constexpr double CostOfDash = 160;

constexpr QPainter::CompositionMode ModeOfMix[16] = { QPainter::RasterOp_ClearDestination,
    QPainter::RasterOp_NotSourceAndNotDestination, QPainter::RasterOp_NotSourceAndDestination,
    QPainter::RasterOp_NotSource, QPainter::RasterOp_SourceAndNotDestination, QPainter::RasterOp_NotDestination,
    QPainter::RasterOp_SourceXorDestination, QPainter::RasterOp_NotSourceOrNotDestination,
    QPainter::RasterOp_SourceAndDestination, QPainter::RasterOp_NotSourceXorDestination,
    QPainter::CompositionMode_Destination, QPainter::RasterOp_NotSourceOrDestination,
    QPainter::CompositionMode_SourceOver, QPainter::RasterOp_SourceOrNotDestination,
    QPainter::RasterOp_SourceOrDestination, QPainter::RasterOp_SetDestination };

double AreaOf(const QRectF& rect)
{
    return rect.width() * rect.height();
}

QImage ClearImage(QSize size, QImage::Format format = QImage::Format_ARGB32_Premultiplied)
{
    QImage image(size, format);
    if (image.isNull())
        throw std::bad_alloc();
    image.fill(0);
    return image;
}

template <typename Painting> QImage Painted(const QRect& box, QImage::Format format, Painting paint)
{
    QImage image = ClearImage(box.size(), format);
    QPainter painter(&image);
    painter.translate(-box.topLeft());
    paint(painter);
    painter.end();
    return image;
}

QRegion RegionOfMask(const QImage& mask, QPoint origin)
{
    std::vector<QRect> runs;
    size_t band = 0; // the first run of the row before
    for (int y = 0; y < mask.height(); ++y) {
        const uchar *row = mask.constScanLine(y), *end = row + mask.width();
        if (y > 0 && std::equal(row, end, mask.constScanLine(y - 1))) {
            for (size_t i = band; i < runs.size(); ++i)
                runs[i].setBottom(origin.y() + y);
            continue;
        }
        band = runs.size();
        for (const uchar* from = row; (from = std::find_if(from, end, std::identity())) != end;) {
            const uchar* to = std::find(from, end, 0);
            runs.emplace_back(origin.x() + int(from - row), origin.y() + y, int(to - from), 1);
            from = to;
        }
    }
    QRegion region;
    region.setRects(runs.data(), int(runs.size()));
    return region;
}

QRgb Ternary(uint8_t rop, QRgb pattern, QRgb source, QRgb destination)
{
    QRgb result = 0xFF000000;
    for (int term = 0; term < 8; ++term)
        if (rop >> term & 1)
            result |= (term & 4 ? pattern : ~pattern) & (term & 2 ? source : ~source)
                & (term & 1 ? destination : ~destination);
    return result;
}

} // namespace

TIEMetaSurface::TIEMetaSurface(QImage& image, bool smooth, TProgressRec& progress)
    : fImage(image)
    , fSmooth(smooth)
    , fProgress(progress)
    , fClip(image.rect())
{
    if (!image.isNull())
        fPainter.begin(&image);
}

bool TIEMetaSurface::Claim(double work) const
{
    return !fProgress.Aborted() && IEClaimWork(work, fProgress);
}

bool TIEMetaSurface::ClaimSaved(size_t before) const
{
    constexpr size_t Most = 50'000; // also for programs that never restore one
    constexpr double CostOfState = 1024;
    return before < Most ? Claim(CostOfState)
                         : fProgress.AbortDamaged(QStringLiteral("it saves its state without end"));
}

// What is to be filled for the path, once paid; empty when there is nothing.
QPainterPath TIEMetaSurface::Affordable(const QPainterPath& path, double lineWidth) const
{
    if (!Claim(path.elementCount() * IECostOfPoint) || !IEIsWithinReach(path))
        return {};
    const QRectF bounds = path.controlPointRect(), seen = bounds & QRectF(Rect());
    if (seen.isEmpty())
        return {};
    constexpr int Margin = 256;
    const QRectF near = Rect().adjusted(-Margin, -Margin, Margin, Margin);
    const bool isCut = !near.contains(bounds);
    if (isCut && !Claim(path.elementCount() * std::sqrt(bounds.width() + bounds.height()))) // curves become lines
        return {};
    const QPainterPath cut = isCut ? IECutPath(path, near) : path;
    return Claim(IECostOfFill(cut, Rect(), lineWidth)) ? cut : QPainterPath();
}

QRegion TIEMetaSurface::RegionOf(const QPainterPath& path) const
{
    constexpr int CornersOfRect = 5;
    if (path.elementCount() == CornersOfRect && IEIsWithinReach(path) && IEIsRectilinear(path))
        return IESnappedPath(path, 0, {}).controlPointRect().toRect() & Rect();
    const QPainterPath outline = Affordable(path);
    const QRect box = outline.controlPointRect().toAlignedRect() & Rect();
    if (box.isEmpty() || !Claim(AreaOf(box) * IECostOfDrawnPixel))
        return {};
    const auto fill = [&](QPainter& painter) { painter.fillPath(outline, Qt::black); };
    return RegionOfMask(Painted(box, QImage::Format_Alpha8, fill), box.topLeft());
}

QPainterPath TIEMetaSurface::FloodArea(QPoint start, const std::function<bool(QRgb)>& isInside) const
{
    if (!Rect().contains(start) || !Claim(AreaOf(Rect())))
        return {};
    QImage reached = ClearImage(fImage.size(), QImage::Format_Alpha8);
    const auto isOpen = [&](int x, int y) {
        return Rect().contains(x, y) && !reached.constScanLine(y)[x]
            && isInside(reinterpret_cast<const QRgb*>(fImage.constScanLine(y))[x]);
    };
    for (std::vector<QPoint> seeds = { start }; !seeds.empty();) {
        const int y = seeds.back().y();
        int x = seeds.back().x();
        seeds.pop_back();
        while (isOpen(x, y) && isOpen(x - 1, y))
            --x;
        for (const int first = x; isOpen(x, y); ++x) {
            reached.scanLine(y)[x] = 1;
            for (const int next : { y - 1, y + 1 })
                if (isOpen(x, next) && (x == first || !isOpen(x - 1, next)))
                    seeds.emplace_back(x, next);
        }
    }
    const QRegion region = RegionOfMask(reached, {});
    QPainterPath area;
    if (Claim(region.rectCount() * CostOfDash * 2))
        area.addRegion(region);
    return area;
}

void TIEMetaSurface::SetClip(const QRegion& clip)
{
    if (!fPainter.isActive() || !Claim(clip.rectCount()) || clip == fClip
        || !Claim(clip.rectCount() * IECostOfPoint + Rect().height()))
        return;
    fClip = clip;
    fPainter.setClipRegion(clip);
}

void TIEMetaSurface::Paint(const QPainterPath& path, const QBrush& brush, int mix, bool smooth, double lineWidth)
{
    if (brush.style() == Qt::NoBrush || !IEIsWithinReach(path))
        return;
    fPainted |= path.controlPointRect();
    const QPainterPath outline = Affordable(path, lineWidth);
    if (outline.isEmpty() || fClip.isEmpty())
        return;
    constexpr double TimesSlower = 5;
    const bool isPlain = brush.style() == Qt::SolidPattern && mix == IEMixCopy;
    if (!isPlain && !Claim(IECostOfFill(outline, Rect(), lineWidth) * TimesSlower))
        return;
    const bool isSmooth = smooth && fSmooth && mix == IEMixCopy; // bits can't be blended
    fPainter.setRenderHint(QPainter::Antialiasing, isSmooth);
    fPainter.setCompositionMode(ModeOfMix[mix & 15]);
    if (isSmooth)
        IEFillPath(fPainter, outline, brush, [this] { return fProgress.Report(fProgress.Val); });
    else
        IEFillPlainly(fPainter, outline, brush);
    fPainter.setCompositionMode(QPainter::CompositionMode_SourceOver);
}

void TIEMetaSurface::Fill(const QPainterPath& path, const QBrush& brush, int mix)
{
    Paint(path, brush, mix, true);
}

// Areas that touch would show a seam where both cover a part of a pixel.
void TIEMetaSurface::FillSharp(const QPainterPath& path, const QBrush& brush, int mix)
{
    if (!IEIsWithinReach(path) || !IEIsRectilinear(path))
        return Fill(path, brush, mix);
    const QPainterPath snapped = IESnappedPath(path, 0, {});
    const QRectF bounds = snapped.controlPointRect();
    const bool wouldVanish = bounds.isEmpty() && mix == IEMixCopy;
    Fill(wouldVanish ? path : snapped, brush, mix);
}

QPainterPath TIEMetaSurface::Widened(const QPainterPath& path, const QPen& pen) const
{
    constexpr double Widest = 1e5, MostDashes = 1e4;
    if (!IEIsWithinReach(path) || !(pen.widthF() < Widest) || !Claim(path.elementCount() * IECostOfPoint * 8))
        return {};
    QPainterPathStroker stroker(pen);
    if (const QList<double> pattern = pen.dashPattern(); !pattern.isEmpty()) {
        const double period = std::accumulate(pattern.begin(), pattern.end(), 0.0) * pen.widthF();
        const double dashes = (IEOutlineLength(path) / period + path.elementCount()) * double(pattern.size());
        if (!(dashes < MostDashes) || !Claim(dashes * CostOfDash))
            stroker.setDashPattern(Qt::SolidLine);
    }
    return stroker.createStroke(path);
}

void TIEMetaSurface::Stroke(const QPainterPath& path, const QPen& pen, int mix)
{
    constexpr double WidestSharpLine = 4;
    if (pen.style() == Qt::NoPen || !IEIsWithinReach(path))
        return;
    if (pen.widthF() > WidestSharpLine || !IEIsRectilinear(path))
        return Paint(Widened(path, pen), pen.brush(), mix, true, pen.widthF());
    QPen whole = pen;
    whole.setWidth(IERound(pen.widthF()));
    const QPainterPath snapped = IESnappedPath(path, whole.width() % 2 * 0.5, Rect().size());
    Paint(Widened(snapped, whole), pen.brush(), mix, true, whole.widthF());
}

void TIEMetaSurface::Shade(const TIEMetaVertex& a, const TIEMetaVertex& b, const TIEMetaVertex& c)
{
    QPainterPath triangle;
    triangle.addPolygon(QPolygonF({ a.Place, b.Place, c.Place }));
    const QRect box = Affordable(triangle).controlPointRect().toAlignedRect() & Rect();
    const QPointF u = b.Place - a.Place, v = c.Place - a.Place;
    bool hasArea = false;
    const QTransform weights = QTransform(u.x(), u.y(), v.x(), v.y(), a.Place.x(), a.Place.y()).inverted(&hasArea);
    if (box.isEmpty() || !hasArea || !Claim(AreaOf(box) * CostOfCombinedPixel))
        return;
    QImage colors = ClearImage(box.size(), QImage::Format_RGB32);
    const QRgb first = a.Color.rgb(), second = b.Color.rgb(), third = c.Color.rgb();
    for (int y = 0; y < box.height(); ++y) {
        QRgb* const row = reinterpret_cast<QRgb*>(colors.scanLine(y));
        for (int x = 0; x < box.width(); ++x) {
            const QPointF w = weights.map(QPointF(box.x() + x + 0.5, box.y() + y + 0.5));
            const auto mixed = [&](int (*part)(QRgb)) {
                return std::clamp(
                    IERound(part(first) * (1 - w.x() - w.y()) + part(second) * w.x() + part(third) * w.y()), 0, 255);
            };
            row[x] = qRgb(mixed(qRed), mixed(qGreen), mixed(qBlue));
        }
    }
    QBrush brush(colors);
    brush.setTransform(QTransform::fromTranslate(box.x(), box.y()));
    Paint(triangle, brush, IEMixCopy, false);
}

// Puts an upright picture on whole pixels, so that strips meet, and reduces a large one: the painter would skip pixels.
// Answers what it covers, once paid.
QRect TIEMetaSurface::Settle(QImage& source, QTransform& place, bool reduce)
{
    const QPainterPath outline = place.map(IERectPath(source.rect()));
    if (source.isNull() || !place.isInvertible() || !IEIsWithinReach(outline))
        return {};
    fPainted |= outline.controlPointRect();
    const double width = source.width(), height = source.height();
    if (place.type() <= QTransform::TxScale) {
        const auto span = [](double from, double length) {
            const double whole = std::floor(from + length + 0.5) - std::floor(from + 0.5);
            return whole != 0 ? whole : std::copysign(1.0, length);
        };
        place = QTransform(span(place.dx(), place.m11() * width) / width, 0, 0,
            span(place.dy(), place.m22() * height) / height, std::floor(place.dx() + 0.5),
            std::floor(place.dy() + 0.5));
    }
    const QRect box = place.mapRect(QRectF(source.rect())).toAlignedRect() & fClip.boundingRect();
    if (box.isEmpty() || !Claim((AreaOf(box) + width * height) * IECostOfDrawnPixel))
        return {};
    const QSize covered(
        IERound(std::hypot(place.m11(), place.m12()) * width), IERound(std::hypot(place.m21(), place.m22()) * height));
    const QSize size = covered.boundedTo(source.size()).expandedTo({ 1, 1 });
    if (reduce && size != source.size()) {
        source = source.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        place.scale(width / size.width(), height / size.height());
    }
    return box;
}

void TIEMetaSurface::Draw(QImage source, QTransform place, double opacity)
{
    if (Settle(source, place, true).isEmpty())
        return;
    fPainter.setRenderHint(QPainter::Antialiasing, false);
    fPainter.setRenderHint(QPainter::SmoothPixmapTransform, fSmooth);
    fPainter.setTransform(place);
    fPainter.setOpacity(opacity);
    fPainter.drawImage(0, 0, source);
    fPainter.setOpacity(1);
    fPainter.resetTransform();
}

void TIEMetaSurface::Combine(QImage source, QTransform place, const QBrush& pattern, uint8_t rop)
{
    if (rop == IERopCopy)
        return Draw(std::move(source), place);
    constexpr uint8_t And = 0x88, Or = 0xEE; // with any other, colours between those of the source would be wrong
    const QRect box = Settle(source, place, rop == And || rop == Or);
    if (box.isEmpty() || !Claim(AreaOf(box) * CostOfCombinedPixel))
        return;
    constexpr int RowsAtOnce = 128;
    for (int top = box.top(); top <= box.bottom(); top += RowsAtOnce) {
        const QRect band = box & QRect(box.left(), top, box.width(), RowsAtOnce);
        const QImage patterns =
            Painted(band, QImage::Format_RGB32, [&](QPainter& painter) { painter.fillRect(band, pattern); });
        const QImage sources = Painted(band, QImage::Format_ARGB32_Premultiplied, [&](QPainter& painter) {
            painter.setTransform(place, true);
            painter.drawImage(0, 0, source);
        });
        for (const QRect& part : fClip& band)
            for (int y = part.top(); y <= part.bottom(); ++y) {
                const auto* const p = reinterpret_cast<const QRgb*>(patterns.constScanLine(y - top));
                const auto* const s = reinterpret_cast<const QRgb*>(sources.constScanLine(y - top));
                QRgb* const d = reinterpret_cast<QRgb*>(fImage.scanLine(y)) + band.left();
                for (int x = part.left() - band.left(); x <= part.right() - band.left(); ++x)
                    if (qAlpha(s[x]) > 127)
                        d[x] = Ternary(rop, p[x], s[x], d[x]);
            }
    }
}
