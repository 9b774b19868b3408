#include "imaging/processing/compose/Projection.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/geometry/Homography.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>
#include <numbers>

namespace {

constexpr int PerspectiveProcedure = 6060165;

// How strongly a pixel of the source shows.
struct TOpacity
{
    int Lowest, Highest, Transparency, SourceHeight;
    bool Upright, Merged;

    int Of(int alpha, int sourceRow) const
    {
        if (Lowest < 0 || Highest < 0)
            return std::min(alpha, Transparency);
        const auto share = [&](int of, int rows) { return int(int64_t(of) * rows / SourceHeight); };
        const int ramp = Merged ? (Upright ? 255 - share(255, sourceRow) : share(255, sourceRow))
                                : share(alpha, Upright ? SourceHeight - sourceRow : sourceRow);
        const int opacity = std::min({ ramp, alpha, Transparency });
        return IELimit255(opacity < Lowest ? Lowest : std::min(opacity, Highest));
    }
};

TRGB Blended(TRGB under, TRGB over, int weight)
{
    const auto mix = [weight](int from, int to) { return uint8_t(from + ((to - from) * weight >> 8)); };
    return { mix(under.b, over.b), mix(under.g, over.g), mix(under.r, over.r) };
}

QPoint Projected(const TIECardPose& pose, int sideX, int sideY)
{
    const double aboutY = pose.RotateY * std::numbers::pi / 180, aboutX = pose.RotateX * std::numbers::pi / 180;
    const double x = sideX * (pose.Width / 2.0) + pose.TranslateX, y = sideY * (pose.Height / 2.0) + pose.TranslateY;
    const double turnedX = std::cos(aboutY) * x, away = -std::sin(aboutY) * x;
    const double turnedY = std::cos(aboutX) * y - std::sin(aboutX) * away;
    const double distance = pose.Depth + std::sin(aboutX) * y + std::cos(aboutX) * away;
    const double scale = pose.Depth / distance;
    return { IETrunc(pose.CenterDestX + turnedX * scale - pose.TranslateX),
        IETrunc(pose.CenterDestY + turnedY * scale - pose.TranslateY) };
}

TIEQuadCoords Reflection(const TIEQuadCoords& q)
{
    const double left = std::abs(double(q.y3) - q.y0), right = std::abs(double(q.y2) - q.y1);
    return { q.x0, IETrunc(q.y3 + left), q.x1, IETrunc(q.y2 + right), q.x2, IETrunc(q.y1 + right), q.x3,
        IETrunc(q.y0 + left) };
}

} // namespace

void IEPerspectiveDraw(const TIEBitmap& source, TIEBitmap& dest, const TIEQuadCoords& quad, int alphaMin, int alphaMax,
    bool mergeAlpha, int transparency)
{
    if (source.IsEmpty() || dest.IsEmpty() || !source.CheckFormat_Exception(ie24RGB, PerspectiveProcedure)
        || !dest.CheckFormat_Exception(ie24RGB, PerspectiveProcedure))
        return;
    const auto [minX, maxX] = std::minmax({ quad.x0, quad.x1, quad.x2, quad.x3 });
    const auto [minY, maxY] = std::minmax({ quad.y0, quad.y1, quad.y2, quad.y3 });
    if (maxX < 0 || maxY < 0 || quad.x0 == quad.x1 || quad.y0 == quad.y2 || transparency <= 0)
        return;
    const TIEArea box = { std::max(minX, 0), std::max(minY, 0), std::min(maxX, dest.Width() - 1) + 1,
        std::min(maxY, dest.Height() - 1) + 1 };
    const int width = source.Width(), height = source.Height();
    const TIEQuadrilateral corners = { QPointF(quad.x0, quad.y0), QPointF(quad.x1, quad.y1), QPointF(quad.x2, quad.y2),
        QPointF(quad.x3, quad.y3) };
    const TIEHomography map = TIEHomography::FromUnitSquare(corners).Inverted().WithOutputTimes(width, height);
    const TOpacity opacity { alphaMin, alphaMax, std::min(transparency, 255), height, quad.y0 < quad.y3, mergeAlpha };
    const TIEBitmap* sourceAlpha = source.AlphaChannelOpt();
    if (!mergeAlpha)
        dest.AlphaChannel().SetFull(false);
    IEForRows(box, {}, [=, &source, &dest](int y) {
        TRGB* row = dest.Scanline<TRGB>(y);
        uint8_t* alpha = mergeAlpha ? nullptr : dest.AlphaChannelOpt()->Scanline(y);
        for (int x = box.x1; x < box.x2; ++x) {
            const QPointF from = map.Map(x, y) + QPointF(0.5, 0.5);
            if (!(from.x() >= 0 && from.x() < width && from.y() >= 0 && from.y() < height))
                continue;
            const int fromX = int(from.x()), fromY = int(from.y());
            const TRGB color = source.Scanline<TRGB>(fromY)[fromX];
            const int weight = opacity.Of(sourceAlpha ? sourceAlpha->Scanline(fromY)[fromX] : 255, fromY);
            row[x] = alpha ? color : Blended(row[x], color, weight);
            if (alpha)
                alpha[x] = uint8_t(weight);
        }
    });
}

void IEProjectDraw(const TIEBitmap& source, TIEBitmap& dest, const TIECardPose& pose, int specularAlphaMin,
    int specularAlphaMax, TIEQuadCoords& quad, TIEProjectMode mode, bool mergeAlpha, int transparency)
{
    if (mode != iepmDraw) {
        const QPoint a = Projected(pose, -1, -1), b = Projected(pose, 1, -1), c = Projected(pose, 1, 1),
                     d = Projected(pose, -1, 1);
        quad = { a.x(), a.y(), b.x(), b.y(), c.x(), c.y(), d.x(), d.y() };
    }
    if (mode == iepmCompute || source.IsEmpty() || dest.IsEmpty())
        return;
    TIEBitmap copy;
    if (source.PixelFormat() != ie24RGB || &source == &dest) {
        copy = source;
        IECheckMemory(copy.SetPixelFormat(ie24RGB));
    }
    const TIEBitmap& card = copy.IsEmpty() ? source : copy;
    IECheckMemory(dest.SetPixelFormat(ie24RGB));
    IEPerspectiveDraw(card, dest, quad, -1, -1, mergeAlpha, transparency);
    if (specularAlphaMin >= 0 && specularAlphaMax >= 0)
        IEPerspectiveDraw(card, dest, Reflection(quad), specularAlphaMin, specularAlphaMax, mergeAlpha, transparency);
}
