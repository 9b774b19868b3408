// People and things, of lines and pieces of ellipses.
#include "imaging/drawing/shapes/Catalogue.h"

namespace IEShapes {

TIEDPointArray Female(const TRequest&)
{
    const int n = Segments(3, 180);
    TOutline outline(3 * n + 21, n);
    outline.To(0, 0.55).To(0.14, 0.29).Bulge(-4, 0.27, 0.24).To(0.45, 0.24).Arc(0.55, 0.24, -350, -99);
    outline.To(0.73, 0.24).Bulge(-4, 0.86, 0.29);
    outline.Through({ { 1, 0.55 }, { 0.88, 0.56 }, { 0.74, 0.33 }, { 0.71, 0.33 }, { 0.89, 0.68 }, { 0.71, 0.68 },
        { 0.71, 1 }, { 0.52, 1 }, { 0.52, 0.68 }, { 0.48, 0.68 }, { 0.48, 1 }, { 0.29, 1 }, { 0.29, 0.68 },
        { 0.11, 0.68 }, { 0.29, 0.33 }, { 0.26, 0.33 }, { 0.12, 0.56 } });
    return outline.Finish();
}

TIEDPointArray Male(const TRequest&)
{
    const int n = Segments(3, 180);
    TOutline outline(3 * n + 17, n);
    outline.To(0, 0.6).To(0, 0.33).Bulge(-3, 0.17, 0.24).To(0.47, 0.24).Arc(0.66, 0.24, -350, -95);
    outline.To(0.83, 0.24).Bulge(-3, 1, 0.33);
    outline.Through({ { 1, 0.6 }, { 0.83, 0.6 }, { 0.83, 0.33 }, { 0.77, 0.33 }, { 0.77, 1 }, { 0.53, 1 },
        { 0.53, 0.64 }, { 0.47, 0.64 }, { 0.47, 1 }, { 0.23, 1 }, { 0.23, 0.33 }, { 0.17, 0.33 }, { 0.17, 0.6 } });
    return outline.Finish();
}

TIEDPointArray Music(const TRequest&)
{
    const int n = Segments(3, 280);
    TOutline outline(2 * n + 6, n);
    outline.To(0.99, 0.01).To(0.99, 0.68).Arc(0.41, 0.28, -300, 0).To(0.88, 0.2);
    outline.To(0.43, 0.3).To(0.43, 0.86).Arc(0.41, 0.28, -300, 0).To(0.32, 0.15);
    return outline.Finish();
}

TIEDPointArray Pin(const TRequest&)
{
    const int n = Segments(3, 360);
    return TOutline(n + 2, n).To(0.35, 0.65).Arc(0.65, 0.65, 357, 223.5).To(0, 1).Finish();
}

TIEDPointArray Drop(const TRequest&)
{
    const int n = Segments(3, 180);
    return TOutline(n + 2, n).To(0.15, 0.4).Arc(0.9, 0.6, 260, 140).To(0.5, 0).Finish();
}

TIEDPointArray Crown(const TRequest& request)
{
    const int n = Segments(3, 180);
    const double ballX = 0.1 * request.Kx, ballY = 0.1 * request.Ky;
    TOutline outline(11 * n + 1, n);
    outline.To(0.16, 1).Bulge(4.5, 0.06, 0.39).Arc(ballX, ballY, -350, 295);
    outline.Bulge(1.25, 0.28, 0.36).Arc(ballX, ballY, -350, 285);
    outline.Bulge(1.5, 0.48, 0.23).Arc(2 * ballX, 2 * ballY, -350, 265);
    outline.Bulge(1.5, 0.72, 0.36).Arc(ballX, ballY, -350, 255);
    outline.Bulge(1.25, 0.94, 0.39).Arc(ballX, ballY, -350, 245);
    return outline.Bulge(4.5, 0.84, 1).Finish();
}

TIEDPointArray ShoppingTag(const TRequest& request)
{
    const int n = Segments(3, 90);
    TOutline outline(6 * n + 5, n);
    outline.To(0, 0.5).Bulge(-3.5, 0.175, 0).To(1, 0).To(1, 1).To(0.175, 1).Bulge(-3.5, 0, 0.5).To(0.175, 0.5);
    outline.IEAppendArc(4 * n, 0.1 * request.Kx, 0.1 * request.Ky, -359.5, 180);
    return outline.Finish();
}

TIEDPointArray Magnifier(const TRequest& request)
{
    const int n = Segments(3, 360);
    TIEDPointArray sign;
    if (request.Shape == iesZoomIn) {
        sign = Polygon({ iesCross });
        IEFitPoints(sign, { QPointF(0.346, 0.16), QPointF(0.696, 0.51) });
    } else if (request.Shape == iesZoomOut) {
        sign = Polygon({ iesRectangle });
        IEFitPoints(sign, { QPointF(0.3655, 0.25), QPointF(0.6855, 0.41) });
    }
    const bool hasLens = request.Shape == iesMagnifyingGlass, isPlain = request.Shape == iesPan;
    TOutline outline(n + 4 + (hasLens ? n + 1 : 0) + !isPlain + int(sign.size()), n);
    outline.To(0, 0.89).To(0.27, 0.51).Arc(0.62, 0.62, -330, 215).To(0.122222, 1).To(0, 0.89);
    if (hasLens)
        outline.To(0.4124, 0.47).Arc(0.35, 0.35, 360, 230);
    if (!isPlain)
        outline.IEAppendPoint(IEClosingBreak);
    for (const TDPoint point : sign)
        outline.IEAppendPoint(point);
    return outline.Finish();
}

} // namespace IEShapes
