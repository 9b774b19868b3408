#include "imaging/processing/alpha/FrameShadow.h"

#include "imaging/processing/filters/GaussianBlur.h"
#include "imaging/processing/pixels/ColorRows.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>

namespace {

void Tint(QImage& image, int x, int y, TRGB color, double share)
{
    const QRgb pixel = image.pixel(x, y);
    const auto mix = [share](int channel, int to) { return int(channel + share * (to - channel)); };
    image.setPixel(x, y, qRgb(mix(qRed(pixel), color.r), mix(qGreen(pixel), color.g), mix(qBlue(pixel), color.b)));
}

// The line `index` of a band of `lines`; the corners are inclusive.
void DarkenLine(QImage& image, int x1, int y1, int x2, int y2, int index, int lines)
{
    const double u = (lines - index) / (lines / 3.0);
    const double kept = std::exp(-0.1 - u * u / 6);
    for (int y = std::max(y1, 0); y <= std::min(y2, image.height() - 1); ++y)
        for (int x = std::max(x1, 0); x <= std::min(x2, image.width() - 1); ++x)
            Tint(image, x, y, {}, 1 - kept);
}

} // namespace

void IEDrawShadowBandRight(QImage& image, int x1, int y1, int x2, int y2)
{
    const int lines = x2 - x1 + 1;
    for (int i = 0; i < lines; ++i)
        DarkenLine(image, x1 + i, y1 + lines, x1 + i, y2 + i - lines + 3, i, lines);
}

void IEDrawShadowBandBottom(QImage& image, int x1, int y1, int x2, int y2)
{
    const int lines = y2 - y1 + 1;
    for (int i = 0; i < lines; ++i)
        DarkenLine(image, x1 + lines, y1 + i, x2 + i - lines + 1, y1 + i, i, lines);
}

void IEDrawSoftRectShadow(
    QImage& image, int left, int top, int right, int bottom, int radius, int dx, int dy, TColor color)
{
    const QRect inner(left, top, right - left, bottom - top);
    const QRect outer(QPoint(left - radius, top - radius), QPoint(right + radius, bottom + radius));
    const QRect seen = outer & image.rect();
    if (radius < 0 || right < left || bottom < top || seen.isEmpty())
        return;
    // A zoomed picture is far larger than its window: only what the blur can carry into sight is made.
    const int reach = 3 * radius + 1;
    const QRect made = outer & seen.adjusted(-reach, -reach, reach, reach);
    TIEBitmap mask = IEWorkBitmap(made.width(), made.height(), ie8g);
    mask.FillRect(left - made.x(), top - made.y(), right + dx - made.x(), bottom + dy - made.y(), clWhite);
    IEGaussianBlurRect8(mask, 0, 0, mask.Width() - 1, mask.Height() - 1, radius / 2.0);
    const TRGB tint = IEResolvedRGB(color);
    for (int y = seen.top(); y <= seen.bottom(); ++y)
        for (int x = seen.left(); x <= seen.right(); ++x) {
            if (!inner.isEmpty() && inner.contains(x, y))
                x = inner.right();
            else
                Tint(image, x, y, tint, mask.Scanline(y - made.y())[x - made.x()] / 255.0);
        }
}
