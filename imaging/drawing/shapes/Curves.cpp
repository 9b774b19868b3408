// Round shapes and bubbles.
#include "imaging/drawing/shapes/Catalogue.h"

namespace IEShapes {

namespace {

int SectorDegrees(const TRequest& request)
{
    if (request.Shape == iesEllipseSegment)
        return request.Modifier <= 0 ? 45 : std::min(request.Modifier, 360);
    return request.Shape == iesEllipse ? 360 : request.Shape == iesHalfEllipse ? 180 : 90;
}

// From the top edge down to `bottom`, with corners of the diameters e and f; `tail` stands in the bottom edge.
TIEDPointArray RoundedBox(double e, double f, double bottom, std::initializer_list<TDPoint> tail)
{
    const int n = Segments(1, 90);
    TOutline outline(4 * n + 5 + int(tail.size()), n);
    outline.To(e / 2, 0).To(1 - e / 2, 0).Arc(e, f, -90, 90).To(1, bottom - f / 2).Arc(e, f, -90, 0);
    outline.Through(tail).To(e / 2, bottom).Arc(e, f, -90, -90).To(0, f / 2).Arc(e, f, -90, -180);
    return outline.Finish();
}

} // namespace

TIEDPointArray Sector(const TRequest& request)
{
    const int degrees = SectorDegrees(request), n = Segments(2, degrees);
    TOutline outline(n + (degrees < 360 ? 2 : 1), n);
    outline.To(0.5, 0).Arc(1, 1, -degrees, 90);
    if (degrees < 360)
        outline.IEAppendPoint(Center);
    return outline.Finish();
}

TIEDPointArray RoundRect(const TRequest& request)
{
    return RoundedBox(request.Kx / 10, request.Ky / 10, 1, {});
}

TIEDPointArray Bubble(const TRequest& request)
{
    const bool isLong = request.Shape >= iesSpeechBubbleLeftInLong;
    const bool pointsIn = (request.Shape - iesSpeechBubbleLeftInShort) % 2 == 0;
    const double e = isLong ? 0.1 * request.Kx : 0.6, f = (isLong ? 0.1 : 0.6) * request.Ky;
    const double bottom = isLong ? 0.5 : 0.6, base = std::max(e / 2, 0.18);
    return RoundedBox(e, f, bottom, { { base + 0.12, bottom }, { pointsIn ? 0.45 : 0.08, 1 }, { base, bottom } });
}

TIEDPointArray CircularFrame(const TRequest& request)
{
    const double b = request.Kx / 8, innerX = 1 - 2 * b, innerY = 1 - request.Ky / 4;
    const int n = Segments(3, 90);
    TOutline outline(8 * (n + 1), n);
    outline.To(0.5, 0).Arc(1, 1, -90, 90).To(1 - b, 0.5).Arc(innerX, innerY, -90, 0);
    outline.To(0.5, 1).Arc(1, 1, -90, 270).To(b, 0.5).Arc(innerX, innerY, -90, 180);
    outline.To(0.5, 0).Arc(1, 1, 90, 90).To(b, 0.5).Arc(innerX, innerY, 90, 180);
    outline.To(0.5, 1).Arc(1, 1, 90, 270).To(1 - b, 0.5).Arc(innerX, innerY, 90, 0);
    return outline.Finish();
}

TIEDPointArray Cloud(const TRequest& request)
{
    const bool thinks = request.Shape != iesCloud;
    const int n = Segments(1, 180);
    TOutline outline((thinks ? 15 : 8) * n + 1, n);
    outline.To(0.17, 0.4).Bulge(-1, 0.35, 0.16).Bulge(-1.6, 0.63, 0.13).Bulge(-1.4, 0.91, 0.25);
    outline.Bulge(-1, 0.94, 0.6).Bulge(-1.5, 0.65, 0.74).Bulge(-1.5, 0.36, 0.72);
    if (thinks) {
        outline.Bulge(-3, 0.3, 0.75).Bulge(-2, 0.24, 0.82).Bulge(-1.7, 0.19, 0.91);
        outline.IEAppendArc(2 * n, 0.075, 0.075, -300, 30);
        outline.Bulge(-2, 0.19, 0.8).Bulge(-2, 0.23, 0.69);
    }
    return outline.Bulge(thinks ? -3 : -1, 0.22, 0.62).Bulge(-1, 0.17, 0.4).Finish();
}

TIEDPointArray Heart(const TRequest&)
{
    const int n = Segments(2, 180);
    return TOutline(2 * n + 2, n).To(0.1, 0.5).Bulge(-1, 0.5, 0.2).Bulge(-1, 0.9, 0.5).To(0.5, 1).Finish();
}

TIEDPointArray DoubleHeart(const TRequest&)
{
    const int n = Segments(2, 180);
    TOutline outline(4 * n + 5, n);
    outline.To(0.05, 0.25).Bulge(-1, 0.275, 0.125).Bulge(-1, 0.5, 0.25);
    outline.To(0.495, 0.26).Bulge(-2, 0.625, 0.325).Bulge(-1, 0.85, 0.45);
    return outline.To(0.625, 0.825).To(0.402, 0.434).To(0.275, 0.625).Finish();
}

TIEDPointArray Crescent(const TRequest&)
{
    const int n = Segments(2, 180);
    return TOutline(2 * n + 1, n).To(0.5, 0).Arc(1, 1, -180, 90).Arc(0.5, 1, 180, -90).Finish();
}

TIEDPointArray Rainbow(const TRequest&)
{
    const int n = Segments(2, 180);
    return TOutline(2 * n + 2, n).To(0, 1).Arc(1, 1, -180, 180).To(0.75, 1).Arc(0.5, 0.5, 180, 0).Finish();
}

} // namespace IEShapes
