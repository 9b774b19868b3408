#include "controls/imageview/ViewGeometry.h"

#include <algorithm>
#include <cmath>

namespace {

// They hold for whatever is asked: nothing shown gets lost, no pixel fills the window while a key is held, and nothing
// grows beyond what coordinates can count.
constexpr double SmallestSide = 1;
constexpr double LargestPixel = 256;
constexpr double LargestSide = 1 << 28;

} // namespace

QPoint IESamePlace(QPoint place, QPoint most, QPoint otherMost)
{
    const auto along = [](int at, int all, int other) {
        return all > 0 ? int((int64_t(at) * other + all / 2) / all) : other / 2;
    };
    return { along(place.x(), most.x(), otherMost.x()), along(place.y(), most.y(), otherMost.y()) };
}

QSize IEShownSize(QSize image, double scale)
{
    if (image.isEmpty())
        return { 0, 0 }; // QSize() would be -1 by -1, which rectangles take for turned around
    const auto shown = [scale](int side) { return std::max(1, int(std::lround(side * scale))); };
    return { shown(image.width()), shown(image.height()) };
}

void TIEViewGeometry::SetImageSize(QSize size)
{
    if (size == fImage)
        return;
    const QPoint place = fPlace, most = MaxPlace();
    fImage = size;
    Adapt();
    ScrollTo(IESamePlace(place, most, MaxPlace()));
}

void TIEViewGeometry::SetViewSize(QSize size)
{
    if (size == fView)
        return;
    const auto middle = [this] { return QPointF(fView.width(), fView.height()) / 2; };
    const QPointF kept = KeptAt(middle());
    fView = size;
    Adapt();
    CenterOn(kept);
    fAim = { middle(), kept };
}

void TIEViewGeometry::SetMode(TMode mode)
{
    const QPointF middle = ToImage(QPointF(fView.width(), fView.height()) / 2);
    fMode = mode;
    Adapt();
    CenterOn(middle);
}

void TIEViewGeometry::Adapt()
{
    if (fMode == Free || fImage.isEmpty() || fView.isEmpty())
        return;
    fZoom = FittedZoom(fMode == Fill);
}

double TIEViewGeometry::FittedZoom(bool enlarge) const
{
    const double fitted =
        100 * std::min(double(fView.width()) / fImage.width(), double(fView.height()) / fImage.height());
    return enlarge ? fitted : std::min(100.0, fitted);
}

void TIEViewGeometry::ZoomAt(QPointF point, double percent)
{
    const QPointF kept = KeptAt(point);
    fMode = Free;
    fZoom = std::isfinite(percent) ? percent : 100;
    if (!fImage.isEmpty()) {
        const int longest = std::max(fImage.width(), fImage.height());
        fZoom = std::clamp(fZoom, 100 * SmallestSide / longest, 100 * std::min(LargestPixel, LargestSide / longest));
    }
    ScrollTo((kept * Scale() - point).toPoint());
    fAim = { point, kept };
}

void TIEViewGeometry::CenterOn(QPointF imagePoint)
{
    ScrollTo((imagePoint * Scale() - QPointF(fView.width(), fView.height()) / 2).toPoint());
}

void TIEViewGeometry::ScrollTo(QPoint place)
{
    fAim.reset();
    const QPoint most = MaxPlace();
    fPlace = { std::clamp(place.x(), 0, most.x()), std::clamp(place.y(), 0, most.y()) };
}

QPointF TIEViewGeometry::KeptAt(QPointF point) const
{
    return fAim && fAim->Point == point ? fAim->Image : ToImage(point);
}

QPoint TIEViewGeometry::MaxPlace() const
{
    const QSize over = ShownSize() - fView;
    return { std::max(0, over.width()), std::max(0, over.height()) };
}

QRect TIEViewGeometry::ShownRect() const
{
    const QSize size = ShownSize();
    return { QPoint(std::max(0, (fView.width() - size.width()) / 2), std::max(0, (fView.height() - size.height()) / 2))
            - fPlace,
        size };
}

QPointF TIEViewGeometry::ToImage(QPointF point) const
{
    return (point - ShownRect().topLeft()) / Scale();
}

QPointF TIEViewGeometry::FromImage(QPointF point) const
{
    return point * Scale() + ShownRect().topLeft();
}
