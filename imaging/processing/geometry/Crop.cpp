#include "imaging/processing/geometry/Crop.h"

#include "imaging/bitmap/Mask.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <QTransform>

#include <cmath>
#include <numbers>
#include <utility>
#include <vector>

namespace {

int Side(int first, int last)
{
    return IETrunc(double(last) - first + 1);
}

// Onto a new image that is black, and transparent, where the old one doesn't reach.
TIEBitmap PartOnNothing(const TIEBitmap& bitmap, int left, int top, int width, int height)
{
    TIEBitmap part = IEWorkBitmapLike(bitmap, width, height);
    part.AlphaFillRect(0, 0, width - 1, height - 1, 0);
    if (left > -width && top > -height)
        bitmap.CopyRectTo(part, left, top, 0, 0, width, height);
    return part;
}

void DropOpaqueAlpha(TIEBitmap& bitmap)
{
    if (!bitmap.HasAlphaChannel(true))
        bitmap.RemoveAlphaChannel();
}

QRect BoxAroundTurned(const QRect& rect, double rotation)
{
    const QRectF corners(QPointF(rect.topLeft()), QPointF(rect.bottomRight()));
    const QPointF centre = corners.center();
    const QRectF box = QTransform().rotate(-rotation).mapRect(corners.translated(-centre)).translated(centre);
    return { QPoint(IETrunc(box.left()), IETrunc(box.top())), QPoint(IETrunc(box.right()), IETrunc(box.bottom())) };
}

// Whole sizes come out of sines and cosines a hair too small.
QSize WholeSize(double width, double height)
{
    constexpr double Slack = 1e-6;
    return { IETrunc(width + Slack), IETrunc(height + Slack) };
}

} // namespace

void IECropRect(TIEBitmap& bitmap, const QRect& rect, TColor fillColor)
{
    const int width = Side(rect.left(), rect.right()), height = Side(rect.top(), rect.bottom());
    const int left = IETrunc(-double(rect.left())), top = IETrunc(-double(rect.top()));
    const bool unfilled = fillColor == clNone;
    IECheckMemory(bitmap.Resize(left, top, IETrunc(double(width) - bitmap.Width() - left),
        IETrunc(double(height) - bitmap.Height() - top), unfilled ? clBlack : fillColor,
        unfilled && bitmap.HasAlphaChannel() ? 0 : 255));
}

void IECropRotatedRect(TIEBitmap& bitmap, const QRect& rect, TIEAntialiasMode mode, double rotation)
{
    const int width = Side(rect.left(), rect.right()), height = Side(rect.top(), rect.bottom());
    if (bitmap.IsEmpty() || width < 1 || height < 1 || !std::isfinite(rotation))
        return;
    constexpr int Margin = 4; // pixels that the corners and the filter need beyond it; the same all around
    const QRect box = BoxAroundTurned(rect, rotation).adjusted(-Margin, -Margin, Margin, Margin);
    TIEBitmap turned =
        PartOnNothing(bitmap, box.left(), box.top(), Side(box.left(), box.right()), Side(box.top(), box.bottom()));
    IERotateEx(turned, -rotation, mode, clNone);
    TIEBitmap result =
        PartOnNothing(turned, (turned.Width() - width) / 2, (turned.Height() - height) / 2, width, height);
    DropOpaqueAlpha(result);
    bitmap.SwitchTo(result);
}

void IECropToMask(TIEBitmap& bitmap, const TIEMask& mask, TColor background, TColor fillColor)
{
    if (bitmap.IsEmpty() || mask.IsEmpty())
        return;
    const QRect box = mask.Bounds();
    TIEBitmap result = PartOnNothing(bitmap, box.x(), box.y(), box.width(), box.height());
    const int highest = mask.BitsPerPixel() == 1 ? 1 : 255;
    std::vector<uint8_t> alpha(size_t(box.width()));
    for (int y = 0; y < box.height(); ++y) {
        result.CopyAlphaRow(y, alpha.data());
        for (int x = 0, outsideFrom = 0; x <= box.width(); ++x) {
            const int chosen = x < box.width() ? mask.GetPixel(box.x() + x, box.y() + y) : highest;
            if (x < box.width())
                alpha[size_t(x)] = uint8_t(alpha[size_t(x)] * chosen / highest);
            if (chosen > 0)
                result.FillRect(std::exchange(outsideFrom, x + 1), y, x - 1, y, background);
        }
        result.SetAlphaRow(y, alpha.data());
    }
    if (fillColor == clNone)
        DropOpaqueAlpha(result);
    else
        result.RemoveAlphaChannel(true, fillColor);
    bitmap.SwitchTo(result);
}

QSize IESizeAfterStraightening(QSize size, double angle, double rate, TIECropAlgorithm algorithm)
{
    const double width = size.width(), height = size.height(), radians = angle * std::numbers::pi / 180;
    const double cosine = std::abs(std::cos(radians)), sine = std::abs(std::sin(radians));
    if (algorithm == iecaAngledPhoto) {
        const double shrink = std::max(1.0, cosine + sine * std::max(width / height, height / width));
        return WholeSize(width / shrink, height / shrink);
    }
    if (std::abs(angle) == 45 || std::abs(angle) == 135)
        return WholeSize(std::numbers::sqrt2 * rate * width / (1 + rate), std::numbers::sqrt2 * width / (1 + rate));
    // The page's sides w and h solve: width = w cos + h sin, height = w sin + h cos.
    const double determinant = cosine * cosine - sine * sine;
    return WholeSize((width * cosine - height * sine) / determinant, (height * cosine - width * sine) / determinant);
}
