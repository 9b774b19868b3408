#include "controls/curves/HistogramPainter.h"

#include <QPainter>

void PaintHistogram(QPainter& painter, const QRectF& rect, const TIECurveHistograms& histograms,
    TIECurveChannel channel, bool cutPeaks, bool enabled)
{
    constexpr QRgb Colors[] = { 0xC0C0C0, 0xFFBEBE, 0xBEDCBE, 0xBEDCFF };
    const auto& counts = histograms[channel];
    std::array<int, 256> sorted = counts;
    std::ranges::sort(sorted, std::greater());
    constexpr size_t Peaks = 8;
    const int most = cutPeaks && sorted[Peaks] > 0
        ? sorted[Peaks] + std::min(sorted[0] - sorted[Peaks], sorted[Peaks] / 2)
        : sorted[0];
    if (most == 0)
        return;
    QPolygonF hill({ rect.bottomRight(), rect.bottomLeft() });
    for (size_t level = 0; level < counts.size(); ++level)
        hill << QPointF(rect.left() + rect.width() * double(level) / 255,
            rect.bottom() - rect.height() * std::min(counts[level], most) / most);
    QColor color(Colors[enabled ? channel : ieccRGB]);
    painter.setPen(color);
    color.setAlpha(128);
    painter.setBrush(color);
    painter.drawPolygon(hill);
}
