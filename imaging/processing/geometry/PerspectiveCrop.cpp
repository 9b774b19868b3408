#include "imaging/processing/geometry/Crop.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/Bilinear.h"

#include <cmath>

namespace {

double Length(QPointF line)
{
    return std::hypot(line.x(), line.y());
}

// Twice the signed area.
double Triangle(QPointF a, QPointF b, QPointF c)
{
    return (b.x() - a.x()) * (c.y() - a.y()) - (b.y() - a.y()) * (c.x() - a.x());
}

// Width by height of the rectangle itself, seen by a camera that looks at `centre`. After Zhang and He, "Whiteboard
// scanning and image enhancement" (2003).
double TrueRatio(const TIEQuadrilateral& corners, QPointF centre)
{
    const QPointF p0 = corners[0] - centre, p1 = corners[1] - centre, p2 = corners[2] - centre,
                  p3 = corners[3] - centre;
    const double k2 = Triangle(p3, p1, p0) / Triangle(p2, p1, p0), k3 = Triangle(p3, p1, p2) / Triangle(p0, p1, p2);
    if (k2 != 1 && k3 != 1) {
        const QPointF across = k2 * p2 - p3, down = k3 * p0 - p3;
        const double focalSquared = -QPointF::dotProduct(across, down) / ((k2 - 1) * (k3 - 1));
        const double squared = ((k2 - 1) * (k2 - 1) + QPointF::dotProduct(across, across) / focalSquared)
            / ((k3 - 1) * (k3 - 1) + QPointF::dotProduct(down, down) / focalSquared);
        if (squared > 0 && std::isfinite(squared))
            return std::sqrt(squared);
    }
    return Length(p2 - p3) / Length(p0 - p3);
}

QSize RectifiedSize(const TIEQuadrilateral& corners, QPointF centre)
{
    constexpr double Slack = 1e-9; // a side divided by the ratio of the sides is the other side
    const auto& [p0, p1, p2, p3] = corners;
    const double width = std::max(Length(p1 - p0), Length(p2 - p3));
    const double height = std::max(Length(p0 - p3), Length(p1 - p2));
    const double ratio = TrueRatio(corners, centre);
    if (height == 0 || !(ratio > 0) || !std::isfinite(ratio) || Triangle(p1, p2, p3) == 0)
        return {};
    return width / height >= ratio ? QSize(IETrunc(width), IETrunc(width / ratio + Slack))
                                   : QSize(IETrunc(ratio * height + Slack), IETrunc(height));
}

} // namespace

void IEPerspectiveCrop(TIEBitmap& bitmap, const TIEQuadrilateral& corners)
{
    if (bitmap.IsEmpty() || !bitmap.CheckFormat_Exception(IEPerspectiveCropFormats, 6060102))
        return;
    const int width = bitmap.Width(), height = bitmap.Height();
    const QSize size = RectifiedSize(corners, QPointF(width, height) / 2);
    if (size.isEmpty())
        return;
    const auto map = TIEHomography::FromUnitSquare(corners).WithInputDividedBy(size.width(), size.height());
    const auto fraction = [](double place) { return place - int(place) + (place < 0); };
    IESampleImage(bitmap, size.width(), size.height(), {}, [=](int y, TIEPlace* places) {
        for (int x = 0; x < size.width(); ++x) {
            const QPointF from = map.Map(x, y);
            if (from.x() > -1 && from.x() < width && from.y() > -1 && from.y() < height)
                places[x] = { int(from.x()), int(from.y()), fraction(from.x()), fraction(from.y()) };
            else
                places[x].X = -1;
        }
    }).SwitchTo(bitmap);
}
