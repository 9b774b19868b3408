#include "imaging/processing/tone/ColorCurve.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/AlphaPlane.h"

namespace {

using TPoints = TIEColorCurves::TPoints;

QPoint WithinLevels(QPoint point)
{
    return { IELimit255(point.x()), IELimit255(point.y()) };
}

// 0 at both ends; the inner ones solve a tridiagonal system.
std::vector<float> SecondDerivatives(const TPoints& points)
{
    const size_t count = points.size();
    const auto width = [&](size_t i) { return float(points[i + 1].x() - points[i].x()); };
    const auto slope = [&](size_t i) { return float(points[i + 1].y() - points[i].y()) / width(i); };
    std::vector<float> diagonal(count), right(count), second(count);
    for (size_t i = 1; i + 1 < count; ++i) {
        diagonal[i] = 2 * (width(i - 1) + width(i));
        right[i] = 6 * (slope(i) - slope(i - 1));
        if (i > 1) {
            right[i] -= right[i - 1] * width(i - 1) / diagonal[i - 1];
            diagonal[i] -= width(i - 1) * width(i - 1) / diagonal[i - 1];
        }
    }
    for (size_t i = count - 2; i >= 1; --i)
        second[i] = (right[i] - width(i) * second[i + 1]) / diagonal[i];
    return second;
}

TIELevelTable SplineTable(const TPoints& points)
{
    constexpr double RoundingSlack = 1e-4; // else a straight line would lose a level here and there
    const std::vector<float> second = SecondDerivatives(points);
    return IEMakeLevelTable([&](int level) {
        const int x = std::clamp(level, points.front().x(), points.back().x());
        size_t k = 0;
        while (points[k + 1].x() < x)
            ++k;
        const auto width = float(points[k + 1].x() - points[k].x());
        const float t = float(x - points[k].x()) / width, s = 1 - t;
        const float bend = width * width * ((t * t * t - t) * second[k + 1] + (s * s * s - s) * second[k]) / 6;
        return IETrunc(bend + t * float(points[k + 1].y()) + s * float(points[k].y()) + RoundingSlack);
    });
}

} // namespace

void TIEColorCurves::SetPoints(size_t channel, TPoints points)
{
    fLut[channel] = SplineTable(points);
    fPoints[channel] = std::move(points);
}

bool TIEColorCurves::CurveSpecified() const
{
    return std::any_of(fPoints.begin(), fPoints.end(),
        [](const TPoints& points) { return points.size() > 2 || points[0].y() != 0 || points[1].y() != 255; });
}

void TIEColorCurves::ResetChannelCurve(TIECurveChannel channel)
{
    SetPoints(channel, { { 0, 0 }, { 255, 255 } });
}

void TIEColorCurves::ResetAllCurves()
{
    for (const TIECurveChannel channel : { ieccRGB, ieccRed, ieccGreen, ieccBlue })
        ResetChannelCurve(channel);
}

int TIEColorCurves::AddCurvePoint(TIECurveChannel channel, QPoint point)
{
    TPoints points = fPoints[channel];
    if (points.size() >= MostPoints)
        return -1;
    point = WithinLevels(point);
    const auto place = std::find_if(points.begin(), points.end(), [&](QPoint p) { return p.x() >= point.x(); });
    const auto index = int(place - points.begin());
    if (place != points.end() && place->x() == point.x())
        *place = point;
    else
        points.insert(place, point);
    SetPoints(channel, std::move(points));
    return index;
}

bool TIEColorCurves::DeleteCurvePoint(TIECurveChannel channel, int index)
{
    if (index <= 0 || index >= GetCurvePointCount(channel) - 1)
        return false;
    TPoints points = fPoints[channel];
    points.erase(points.begin() + index);
    SetPoints(channel, std::move(points));
    return true;
}

void TIEColorCurves::MoveCurvePoint(TIECurveChannel channel, int index, QPoint to)
{
    TPoints points = fPoints[channel];
    const auto i = size_t(index);
    if (i >= points.size())
        return;
    to = WithinLevels(to);
    const bool inOrder =
        (i == 0 || points[i - 1].x() < to.x()) && (i + 1 == points.size() || to.x() < points[i + 1].x());
    points[i] = { inOrder ? to.x() : points[i].x(), to.y() };
    SetPoints(channel, std::move(points));
}

int TIEColorCurves::FindCurvePoint(TIECurveChannel channel, QPoint near, int reach) const
{
    const TPoints& points = fPoints[channel];
    const auto found = std::find_if(points.begin(), points.end(),
        [&](QPoint p) { return std::abs(p.x() - near.x()) <= reach && std::abs(p.y() - near.y()) <= reach; });
    return found == points.end() ? -1 : int(found - points.begin());
}

void TIEColorCurves::ApplyCurve(TIEBitmap& bitmap) const
{
    const auto combined = [this](TIECurveChannel channel) {
        return IEMakeLevelTable([&](int level) { return fLut[ieccRGB][fLut[channel][size_t(level)]]; });
    };
    const TIELevelTable red = combined(ieccRed), green = combined(ieccGreen), blue = combined(ieccBlue);
    if (IEColorFormats.Contains(bitmap.PixelFormat()))
        IEMapLevels(bitmap, TIEArea::Of(bitmap), red, green, blue, {});
    if (bitmap.PixelFormat() != ie48RGB)
        return;
    const auto deep = [](const TIELevelTable& table, int level) {
        return uint16_t(table[IELimit255(IERound(level / 256.0))] * 256);
    };
    IEForRows(TIEArea::Of(bitmap), {}, [&](int y) {
        for (TRGB48& pixel : std::span(bitmap.Scanline<TRGB48>(y), size_t(bitmap.Width())))
            pixel = { deep(red, pixel.r), deep(green, pixel.g), deep(blue, pixel.b) };
    });
}

TIECurveHistograms IECurveHistograms(const TIEBitmap& bitmap)
{
    TIECurveHistograms counts = {};
    const TIEVisible visible(bitmap);
    const auto count = [&]<typename Pixel>(Pixel, int shift) {
        for (int y = 0; y < bitmap.Height(); ++y)
            visible.ForRuns(y, 0, bitmap.Width(), [&](int first, int end) {
                for (const Pixel& pixel : std::span(bitmap.Scanline<Pixel>(y) + first, size_t(end - first))) {
                    const size_t red = pixel.r >> shift, green = pixel.g >> shift, blue = pixel.b >> shift;
                    ++counts[ieccRGB][(red + green + blue) / 3];
                    ++counts[ieccRed][red];
                    ++counts[ieccGreen][green];
                    ++counts[ieccBlue][blue];
                }
            });
    };
    if (bitmap.PixelFormat() == ie24RGB)
        count(TRGB(), 0);
    else if (bitmap.PixelFormat() == ie32RGB)
        count(TRGBA(), 0);
    else if (bitmap.PixelFormat() == ie48RGB)
        count(TRGB48(), 8);
    return counts;
}
