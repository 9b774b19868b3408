#include "imaging/processing/distort/Lens.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>
#include <vector>

namespace {

// Snell's law on one axis: the ray meets the glass at the angle atan(p / z), and is bent by the difference between
// that and the angle inside, over the depth z.
double Refracted(double p, double z, double index)
{
    const double tanOutside = p / std::abs(z);
    const double tanInside = p / std::sqrt(index * index * (p * p + z * z) - p * p);
    return p - (tanOutside - tanInside) / (1 + tanOutside * tanInside) * z;
}

// A result of this size, with an alpha plane where the source has one.
TIEBitmap ResultFor(const TIEBitmap& source, int width, int height)
{
    TIEBitmap result = IEWorkBitmapLike(source, width, height);
    if (source.AlphaChannelOpt())
        result.AlphaChannel();
    return result;
}

void SyncAlpha(TIEBitmap& bitmap)
{
    if (TIEBitmap* alpha = bitmap.AlphaChannelOpt())
        alpha->SyncFull();
}

// One channel of a row, `Step` bytes from pixel to pixel.
template <int Step>
void StretchRow(const TIEBitmap& source, TIEBitmap& result, int y, int channel, TIERadialPolynomial p,
    const std::vector<double>& distances)
{
    const int width = source.Width(), height = source.Height();
    const double cx = (width - 1) / 2.0, cy = (height - 1) / 2.0, dy = std::abs(y - cy);
    const uint8_t* in = source.Scanline(0) + channel;
    const size_t rowLen = source.RowLen();
    uint8_t* out = result.Scanline(y) + channel;
    const auto copy = [&](int x, int64_t fromX, int64_t fromY) {
        const bool inside = uint64_t(fromX) < uint64_t(width) && uint64_t(fromY) < uint64_t(height);
        out[size_t(x) * Step] = inside ? in[size_t(fromY) * rowLen + size_t(fromX) * Step] : 0;
    };
    for (int x = 0; x <= cx; ++x) { // the same for all four corners
        const double r = distances[size_t(x)], factor = p.A * r * r * r + p.B * r * r + p.C * r + p.D;
        const int64_t fromX = IERound(cx - (cx - x) * factor), above = IERound(cy - dy * factor);
        const int64_t fromY = y <= cy ? above : height - 1 - above;
        copy(x, fromX, fromY);
        copy(width - 1 - x, width - 1 - fromX, fromY);
    }
}

} // namespace

QPointF IELensRefract(double refraction, double rx, double ry, double px, double py)
{
    const double depth = std::min(rx, ry) * std::sqrt(1 - px * px / (rx * rx) - py * py / (ry * ry));
    const double z = refraction > 0 ? depth : -depth;
    return { Refracted(px, z, refraction), Refracted(py, z, refraction) };
}

void IELens(
    TIEBitmap& bitmap, int cx, int cy, int width, int height, double refraction, const TIEProgressEvent& onProgress)
{
    if (bitmap.IsEmpty() || !bitmap.CheckFormat_Exception(ie24RGB) || !(std::abs(refraction) >= 1))
        return;
    const int lastX = bitmap.Width() - 1, lastY = bitmap.Height() - 1;
    const auto within = [](double place, int last) { return std::clamp(IETrunc(place), 0, last); };
    const TIEArea box { within(double(cx) - width / 2, lastX), within(double(cy) - height / 2, lastY),
        within(double(cx) + width / 2, lastX), within(double(cy) + height / 2, lastY) };
    if (box.IsEmpty())
        return;
    const double rx = box.Width() / 2.0, ry = box.Height() / 2.0;
    const TIEBitmap* alpha = bitmap.AlphaChannelOpt();
    TIEBitmap result = ResultFor(bitmap, box.Width(), box.Height());
    const auto copy = [&](int x, int y, double seenX, double seenY) {
        const int fromX = box.x1 + within(rx + seenX, lastX - box.x1);
        const int fromY = box.y1 + within(ry - seenY, lastY - box.y1);
        result.Scanline<TRGB>(y)[x] = bitmap.Scanline<TRGB>(fromY)[fromX];
        if (alpha)
            result.AlphaChannelOpt()->Scanline(y)[x] = alpha->Scanline(fromY)[fromX];
    };
    IEForRows(TIEArea::Of(result), onProgress, [&](int y) {
        const double py = ry - y - 0.5;
        for (int left = 0, right = box.Width() - 1; left <= right; ++left, --right) { // the lens is symmetric
            const double px = left - rx + 0.5;
            const bool inside = py * py < ry * ry - ry * ry * px * px / (rx * rx);
            const QPointF seen = inside ? IELensRefract(refraction, rx, ry, px, py) : QPointF(px, py);
            copy(left, y, seen.x(), seen.y());
            copy(right, y, -seen.x(), seen.y());
        }
    });
    result.CopyRectTo(bitmap, 0, 0, box.x1, box.y1, box.Width(), box.Height());
    SyncAlpha(bitmap);
}

void IERadialStretch(TIEBitmap& bitmap, const TIERadialPolynomial& red, const TIERadialPolynomial& green,
    const TIERadialPolynomial& blue, const TIEProgressEvent& onProgress)
{
    if (bitmap.IsEmpty() || !bitmap.CheckFormat_Exception(ie24RGB, 6060100))
        return;
    TIEBitmap result = ResultFor(bitmap, bitmap.Width(), bitmap.Height());
    const double unit = std::min(bitmap.Width(), bitmap.Height()) / 2.0;
    IEForRows(TIEArea::Of(result), onProgress, [&](int y) {
        const double cx = (bitmap.Width() - 1) / 2.0, dy = y - (bitmap.Height() - 1) / 2.0;
        std::vector<double> distances(size_t(bitmap.Width() / 2 + 1));
        for (size_t x = 0; x < distances.size(); ++x)
            distances[x] = std::hypot(cx - double(x), dy) / unit;
        StretchRow<3>(bitmap, result, y, 0, blue, distances);
        StretchRow<3>(bitmap, result, y, 1, green, distances);
        StretchRow<3>(bitmap, result, y, 2, red, distances);
        if (const TIEBitmap* alpha = bitmap.AlphaChannelOpt())
            StretchRow<1>(*alpha, *result.AlphaChannelOpt(), y, 0, blue, distances);
    });
    SyncAlpha(result);
    bitmap.SwitchTo(result);
}
