#include "imaging/drawing/FillPath.h"

#include "imaging/bitmap/QtThreads.h"
#include "imaging/drawing/PaintingCost.h"

#include <QPainter>

#include <algorithm>
#include <cmath>

namespace {

struct TSide
{
    QPointF Top, Bottom;
    float Winding = 1;

    QPointF At(double y) const
    {
        const double part = (y - Top.y()) / (Bottom.y() - Top.y());
        return { std::lerp(Top.x(), Bottom.x(), part), y };
    }
};

// How much of each pixel in some rows lies inside. Each side adds what it changes along a row: the sum up to a pixel
// is the winding there, weighed by the area.
class TCoverage
{
public:
    TCoverage(int width, int rows)
        : fWidth(width)
        , fChanges(size_t(width + 2) * size_t(rows))
    { }

    void Add(TSide side)
    {
        const double width = fWidth;
        const bool goesRight = side.Top.x() < side.Bottom.x();
        for (const double edge : { goesRight ? 0 : width, goesRight ? width : 0 })
            if ((side.Top.x() < edge) != (side.Bottom.x() < edge)) {
                const double part = (edge - side.Top.x()) / (side.Bottom.x() - side.Top.x());
                const QPointF middle(edge, std::lerp(side.Top.y(), side.Bottom.y(), part));
                AddWithin({ side.Top, middle, side.Winding });
                side.Top = middle;
            }
        AddWithin(side);
    }

    // The row is empty again afterwards.
    void TakeRow(int y, Qt::FillRule rule, uchar* coverage)
    {
        float* const changes = Row(y);
        float winding = 0;
        for (int x = 0; x < fWidth; ++x) {
            winding += changes[x];
            float inside = std::abs(winding);
            if (rule == Qt::OddEvenFill)
                inside = std::abs(inside - 2 * std::round(inside / 2));
            coverage[x] = uchar(std::min(inside, 1.0F) * 255 + 0.5F);
        }
        std::fill_n(changes, fWidth + 2, 0.0F);
    }

private:
    float* Row(int y) { return fChanges.data() + size_t(fWidth + 2) * size_t(y); }

    void AddWithin(const TSide& side)
    {
        const double width = fWidth, height = side.Bottom.y() - side.Top.y();
        if (height <= 0)
            return;
        const double slope = (side.Bottom.x() - side.Top.x()) / height;
        double y = side.Top.y(), x = side.Top.x();
        for (int row = int(y); y < side.Bottom.y(); ++row) {
            const double next = std::min(row + 1.0, side.Bottom.y());
            const double nextX = side.Top.x() + slope * (next - side.Top.y());
            AddToRow(Row(row), std::clamp(std::min(x, nextX), 0.0, width), std::clamp(std::max(x, nextX), 0.0, width),
                float(next - y) * side.Winding);
            y = next;
            x = nextX;
        }
    }

    // A side that runs from `left` to `right` within the row, over a part of its height.
    static void AddToRow(float* changes, double left, double right, float height)
    {
        // The area to the right of the side, of all that lies before x.
        const auto areaUpTo = [=](double x) {
            if (x >= right)
                return x - (left + right) / 2;
            return x <= left ? 0 : (x - left) * (x - left) / (2 * (right - left));
        };
        const int first = int(left), last = int(right);
        double before = 0, area = 0;
        for (int x = first; x <= last; ++x) {
            const double upTo = areaUpTo(x + 1);
            changes[x] += float(upTo - before - area) * height;
            area = upTo - before;
            before = upTo;
        }
        changes[last + 1] += float(1 - area) * height;
    }

    const int fWidth;
    std::vector<float> fChanges;
};

// The straight pieces of a curve.
template <typename Visit> void ForEachPiece(QPointF from, QPointF first, QPointF second, QPointF to, const Visit& visit)
{
    constexpr double Tolerance = 1.0 / 16; // pixels that the pieces may lie beside the curve
    constexpr double MostPieces = 1000;
    const QPointF start = from - 2 * first + second, end = first - 2 * second + to;
    const double bend = std::max(start.manhattanLength(), end.manhattanLength());
    const int pieces = int(std::min(std::sqrt(0.75 * bend / Tolerance), MostPieces)) + 1;
    QPointF last = from;
    for (int i = 1; i <= pieces; ++i) {
        const double t = double(i) / pieces, u = 1 - t;
        const QPointF next =
            i == pieces ? to : u * u * u * from + 3 * u * u * t * first + 3 * u * t * t * second + t * t * t * to;
        visit(std::exchange(last, next), next);
    }
}

// Those that change something in a box at 0, 0.
class TSides
{
public:
    explicit TSides(QSizeF box)
        : fBox(box)
    { }

    void AddLine(QPointF from, QPointF to)
    {
        const bool isSeen = std::min(from.x(), to.x()) < fBox.width() && std::max(from.y(), to.y()) > 0
            && std::min(from.y(), to.y()) < fBox.height();
        if (isSeen && from.y() != to.y())
            fSides.push_back(from.y() < to.y() ? TSide { from, to, 1 } : TSide { to, from, -1 });
    }

    void AddCurve(QPointF from, QPointF first, QPointF second, QPointF to)
    {
        const QRectF bounds = QPolygonF({ from, first, second, to }).boundingRect();
        if (bounds.right() <= 0 || !bounds.intersects(QRectF({}, fBox))) // only where it begins and ends counts
            return AddLine(from, to);
        ForEachPiece(from, first, second, to, [&](QPointF last, QPointF next) { AddLine(last, next); });
    }

    std::vector<TSide> FromTheTop()
    {
        std::ranges::sort(fSides, {}, [](const TSide& side) { return side.Top.y(); });
        return std::move(fSides);
    }

private:
    const QSizeF fBox;
    std::vector<TSide> fSides;
};

// In the order of their tops.
std::vector<TSide> SidesOf(const QPainterPath& path, const QRect& box)
{
    const auto at = [&](int i) { return QPointF(path.elementAt(i)) - box.topLeft(); };
    TSides sides(box.size());
    QPointF start, last;
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPointF from = last;
        if (path.elementAt(i).isCurveTo()) { // with two more
            last = at(i + 2);
            sides.AddCurve(from, at(i), at(i + 1), last);
            i += 2;
        } else if (last = at(i); path.elementAt(i).isMoveTo()) {
            sides.AddLine(from, start);
            start = last;
        } else {
            sides.AddLine(from, last);
        }
    }
    sides.AddLine(last, start);
    return sides.FromTheTop();
}

// With many lines across a row, the painter's own way takes the square of their number.
bool IsDense(const QPainterPath& path, const QRect& box)
{
    constexpr double Many = 100;
    return IEOutlineLength(path) > Many * box.height();
}

// The painter goes through a high path again for each few rows, and is quick only past pieces that lie beside them.
QPainterPath InShortPieces(const QPainterPath& path)
{
    constexpr double Longest = 16;
    QPainterPath pieces;
    pieces.setFillRule(path.fillRule());
    const auto addLine = [&](QPointF from, QPointF to) {
        const int count = int((to - from).manhattanLength() / Longest) + 1;
        for (int k = 1; k < count; ++k)
            pieces.lineTo(from + (to - from) * k / count);
        pieces.lineTo(to);
    };
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element element = path.elementAt(i);
        if (element.isMoveTo()) {
            pieces.moveTo(element);
        } else if (element.isCurveTo()) { // with two more
            ForEachPiece(pieces.currentPosition(), element, path.elementAt(i + 1), path.elementAt(i + 2), addLine);
            i += 2;
        } else {
            addLine(pieces.currentPosition(), element);
        }
    }
    return pieces;
}

} // namespace

bool IEFillPath(QPainter& painter, const QPainterPath& path, const QBrush& brush, const std::function<bool()>& goesOn)
{
    const QRect box = path.controlPointRect().toAlignedRect() & painter.viewport();
    if (!goesOn())
        return false;
    if (box.isEmpty())
        return true;
    if (!IsDense(path, box)) {
        constexpr int High = 64;
        IEFillPlainly(painter, box.height() < High ? path : InShortPieces(path), brush);
        return true;
    }
    constexpr int PixelsAtOnce = 1 << 20;
    const int rowsAtOnce = std::clamp(PixelsAtOnce / box.width(), 1, box.height());
    TCoverage coverage(box.width(), rowsAtOnce);
    QImage mask(box.width(), rowsAtOnce, QImage::Format_Alpha8);
    QImage colors(mask.size(), QImage::Format_ARGB32_Premultiplied);
    if (mask.isNull() || colors.isNull())
        throw std::bad_alloc();

    const std::vector<TSide> sides = SidesOf(path, box);
    std::vector<TSide> open; // those that have begun
    for (int top = 0, next = 0; top < box.height(); top += rowsAtOnce) {
        const int end = std::min(top + rowsAtOnce, box.height());
        while (next < std::ssize(sides) && sides[size_t(next)].Top.y() < end)
            open.push_back(sides[size_t(next++)]);
        for (const TSide& side : open) {
            TSide part = { side.Top.y() < top ? side.At(top) : side.Top,
                side.Bottom.y() > end ? side.At(end) : side.Bottom, side.Winding };
            part.Top.ry() -= top;
            part.Bottom.ry() -= top;
            coverage.Add(part);
        }
        std::erase_if(open, [end](const TSide& side) { return side.Bottom.y() <= end; });
        if (!goesOn())
            return false;
        for (int y = 0; y < end - top; ++y)
            coverage.TakeRow(y, path.fillRule(), mask.scanLine(y));
        colors.fill(0);
        QPainter colored(&colors);
        colored.translate(-box.left(), -box.top() - top);
        colored.fillRect(box, brush);
        colored.resetTransform();
        colored.setCompositionMode(QPainter::CompositionMode_DestinationIn);
        colored.drawImage(0, 0, mask);
        colored.end();
        painter.drawImage(QPoint(box.left(), box.top() + top), colors, { 0, 0, box.width(), end - top });
    }
    return true;
}

void IEFillPlainly(QPainter& painter, const QPainterPath& path, const QBrush& brush)
{
    constexpr double LongestUnshared = 90; // Qt shares what has as many pieces
    const auto fill = [&] { painter.fillPath(path, brush); };
    const bool replacesColors = brush.style() == Qt::SolidPattern && brush.isOpaque() && painter.opacity() == 1
        && painter.compositionMode() == QPainter::CompositionMode_SourceOver;
    if (replacesColors || IEOutlineLength(path) < LongestUnshared)
        fill();
    else
        IEWorkUnshared(fill);
}
