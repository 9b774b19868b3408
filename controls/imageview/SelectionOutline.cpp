#include "controls/imageview/SelectionOutline.h"

#include "imaging/bitmap/Mask.h"
#include "platform/ColorText.h"

#include <QPainter>
#include <QPainterPath>

namespace {

constexpr int Dash = 4, Period = 2 * Dash;
constexpr QRgb Dimmed = 0x80000000;

// Which of the screen's pixels from `start` on to the right show a chosen one.
void SampleRow(const TIEMask& mask, const QTransform& toMask, QPoint start, std::vector<uint8_t>& chosen)
{
    constexpr int Shift = 24;
    const auto fixed = [](double value) { return int64_t(std::floor(std::clamp(value, -1e9, 1e9) * (1 << Shift))); };
    const QPointF first = toMask.map(start + QPointF(0.5, 0.5));
    const int64_t dx = fixed(std::clamp(toMask.m11(), -1e6, 1e6)), dy = fixed(std::clamp(toMask.m12(), -1e6, 1e6));
    const auto width = uint64_t(mask.Width()), height = uint64_t(mask.Height());
    const bool bits = mask.BitsPerPixel() == 1;
    const uint8_t* const rows = mask.Scanline(0);
    const size_t rowLen = mask.RowLen();
    int64_t fromX = fixed(first.x()), fromY = fixed(first.y());
    for (uint8_t& value : chosen) {
        const auto x = uint64_t(fromX >> Shift), y = uint64_t(fromY >> Shift);
        value = x < width && y < height && (bits ? rows[y * rowLen + x / 8] & 0x80 >> x % 8 : rows[y * rowLen + x]);
        fromX += dx;
        fromY += dy;
    }
}

} // namespace

QColor IEScreenColor(TColor color)
{
    const TRGB rgb = TColor2TRGB(IEResolveColor(color));
    return { rgb.r, rgb.g, rgb.b };
}

void TIESelectionOutline::SetStyle(const TIESelectionStyle& style)
{
    fStyle = style;
    Forget();
}

// The line is made of the chosen pixels that have a neighbour which is not.
void TIESelectionOutline::Trace(const TIEMask& mask, const QRect& page)
{
    const QRect box = fToScreen.mapRect(QRectF(mask.Bounds())).toAlignedRect();
    fArea = box & QRect(QPoint(), fView);
    fLine.clear();
    if (fOverlay.size() != fArea.size())
        fOverlay = QImage(fArea.size(), QImage::Format_ARGB32_Premultiplied);
    if (fOverlay.isNull())
        return;
    const QTransform toMask = fToScreen.inverted();
    const auto width = size_t(fArea.width());
    const QRgb outer = fStyle.MarkOuter && page.intersects(fArea) ? Dimmed : 0;
    std::vector<uint8_t> above(width + 2), own(above), below(above), edge(width);
    SampleRow(mask, toMask, fArea.topLeft() - QPoint(1, 1), own);
    SampleRow(mask, toMask, fArea.topLeft() - QPoint(1, 0), below);
    for (int y = 0; y < fArea.height(); ++y) {
        above.swap(own);
        own.swap(below);
        SampleRow(mask, toMask, fArea.topLeft() + QPoint(-1, y + 1), below);
        const uint8_t *up = above.data() + 1, *row = own.data() + 1, *down = below.data() + 1;
        std::transform(row, row + width, reinterpret_cast<QRgb*>(fOverlay.scanLine(y)),
            [outer](uint8_t chosen) { return chosen ? 0 : outer; });
        uint8_t* const onEdge = edge.data();
        for (ptrdiff_t x = 0; x < ptrdiff_t(width); ++x)
            onEdge[x] = uint8_t(row[x] & ~(up[x] & down[x] & row[x - 1] & row[x + 1]));
        for (auto at = edge.begin(); (at = std::find(at, edge.end(), 1)) != edge.end(); ++at)
            fLine.emplace_back(int(at - edge.begin()), y);
    }
    if (fLine.empty() && box == fArea) // too thin for this zoom, yet it must not go unnoticed
        for (const QPoint corner : { QPoint(), fOverlay.rect().bottomRight() })
            fLine.push_back(corner);
}

void TIESelectionOutline::Paint(
    QPainter& painter, const TIEMask& mask, const QTransform& toScreen, QSize view, const QRect& page)
{
    if (fView != view || fToScreen != toScreen) {
        fView = view;
        fToScreen = toScreen;
        Trace(mask, page);
    }
    if (fStyle.MarkOuter)
        for (const QRect& outside : QRegion(page & QRect(QPoint(), view)) - fArea)
            painter.fillRect(outside, QColor::fromRgba(Dimmed));
    const QRgb colors[] = { IEScreenColor(fStyle.Color1).rgb(), IEScreenColor(fStyle.Color2).rgb() };
    auto* const pixels = reinterpret_cast<QRgb*>(fOverlay.bits());
    const int width = fOverlay.width();
    for (const QPoint at : fLine)
        pixels[ptrdiff_t(at.y()) * width + at.x()] = colors[(at.x() + at.y() + fPhase % Period) / Dash % 2];
    painter.drawImage(fArea.topLeft(), fOverlay);
}

QImage TIESelectionOutline::Stripes() const
{
    QImage stripes(Period, Period, QImage::Format_RGB32);
    for (int y = 0; y < Period; ++y)
        for (int x = 0; x < Period; ++x)
            stripes.setPixelColor(x, y, IEScreenColor((x + y) / Dash % 2 ? fStyle.Color2 : fStyle.Color1));
    return stripes;
}

void TIESelectionOutline::PaintLine(QPainter& painter, const QPainterPath& path) const
{
    painter.strokePath(path, QPen(QBrush(Stripes()), 0));
}

void TIESelectionOutline::DimAround(QPainter& painter, const QPainterPath& path, const QRectF& page) const
{
    if (!fStyle.MarkOuter)
        return;
    QPainterPath around = path;
    around.addRect(page);
    painter.fillPath(around, QColor::fromRgba(Dimmed));
}
