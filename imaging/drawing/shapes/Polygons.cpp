// Shapes of straight lines. Arrows point up or to the top left.
#include "imaging/drawing/shapes/Catalogue.h"

#include <algorithm>

namespace IEShapes {

namespace {

constexpr TDPoint Rectangle[] = { { 0, 0 }, { 1, 0 }, { 1, 1 }, { 0, 1 }, { 0, 0 } };
constexpr TDPoint Triangle[] = { { 0.5, 0 }, { 1, 1 }, { 0, 1 }, { 0.5, 0 } };
constexpr TDPoint Corner[] = { { 0, 0 }, { 1, 0 }, { 0, 1 }, { 0, 0 } };
constexpr TDPoint Diamond[] = { { 0.5, 0 }, { 1, 0.5 }, { 0.5, 1 }, { 0, 0.5 }, { 0.5, 0 } };
constexpr TDPoint Star5[] = { { 0.5, 0 }, { 0.62, 0.38 }, { 1, 0.38 }, { 0.7, 0.62 }, { 0.81, 1 }, { 0.5, 0.77 },
    { 0.19, 1 }, { 0.31, 0.62 }, { 0, 0.38 }, { 0.39, 0.38 }, { 0.5, 0 } };
constexpr TDPoint Star6[] = { { 0.5, 0 }, { 0.625, 0.25 }, { 0.9, 0.25 }, { 0.75, 0.5 }, { 0.9, 0.75 }, { 0.625, 0.75 },
    { 0.5, 1 }, { 0.375, 0.75 }, { 0.1, 0.75 }, { 0.25, 0.5 }, { 0.1, 0.25 }, { 0.375, 0.25 }, { 0.5, 0 } };
constexpr TDPoint Arrow[] = { { 0.33, 1 }, { 0.33, 0.4 }, { 0, 0.4 }, { 0.5, 0 }, { 1, 0.4 }, { 0.67, 0.4 },
    { 0.67, 1 } };
constexpr TDPoint FatArrow[] = { { 0.16, 1 }, { 0.16, 0.4 }, { 0, 0.4 }, { 0.5, 0 }, { 1, 0.4 }, { 0.84, 0.4 },
    { 0.84, 1 } };
constexpr TDPoint DoubleArrow[] = { { 0.5, 0 }, { 0, 0.3 }, { 0.33, 0.3 }, { 0.33, 0.7 }, { 0, 0.7 }, { 0.5, 1 },
    { 1, 0.7 }, { 0.67, 0.7 }, { 0.67, 0.3 }, { 1, 0.3 } };
constexpr TDPoint DiagonalArrow[] = { { 0, 0 }, { 0.4, 0 }, { 0.3, 0.1 }, { 1, 0.8 }, { 0.8, 1 }, { 0.1, 0.3 },
    { 0, 0.4 }, { 0, 0 } };
constexpr TDPoint ShootingArrow[] = { { 0.85, 1 }, { 0.8, 0.95 }, { 0.8, 0.85 }, { 0.775, 0.825 }, { 0.775, 0.925 },
    { 0.725, 0.875 }, { 0.725, 0.775 }, { 0.7, 0.75 }, { 0.7, 0.85 }, { 0.65, 0.8 }, { 0.65, 0.7 }, { 0.15, 0.2 },
    { 0.15, 0.3 }, { 0, 0.15 }, { 0, 0 }, { 0.15, 0 }, { 0.3, 0.15 }, { 0.2, 0.15 }, { 0.7, 0.65 }, { 0.8, 0.65 },
    { 0.85, 0.7 }, { 0.75, 0.7 }, { 0.775, 0.725 }, { 0.875, 0.725 }, { 0.925, 0.775 }, { 0.825, 0.775 }, { 0.85, 0.8 },
    { 0.95, 0.8 }, { 1, 0.85 }, { 0.85, 0.85 }, { 0.85, 1 } };
constexpr TDPoint UprightLightning[] = { { 0.08, 0 }, { 1, 0 }, { 0.71, 0.29 }, { 1, 0.29 }, { 0.74, 0.59 },
    { 0.95, 0.59 }, { 0.5, 1 }, { 0.5, 0.57 }, { 0.24, 0.57 }, { 0.34, 0.29 }, { 0.16, 0.29 } };
constexpr TDPoint Lightning[] = { { 1, 0.19 }, { 0.61, 0.01 }, { 0.41, 0.29 }, { 0.49, 0.31 }, { 0.23, 0.55 },
    { 0.33, 0.6 }, { 0, 1 }, { 0.51, 0.69 }, { 0.46, 0.65 }, { 0.78, 0.45 }, { 0.66, 0.39 }, { 1, 0.19 } };
constexpr TDPoint Explosion[] = { { 0.33, 0 }, { 0.5, 0.26 }, { 0.62, 0.11 }, { 0.67, 0.28 }, { 0.99, 0.1 },
    { 0.78, 0.35 }, { 1, 0.39 }, { 0.84, 0.54 }, { 0.99, 0.66 }, { 0.75, 0.64 }, { 0.78, 0.81 }, { 0.65, 0.71 },
    { 0.61, 1 }, { 0.51, 0.69 }, { 0.38, 0.89 }, { 0.35, 0.66 }, { 0.17, 0.83 }, { 0.22, 0.59 }, { 0, 0.61 },
    { 0.19, 0.48 }, { 0.04, 0.37 }, { 0.22, 0.34 }, { 0.16, 0.2 }, { 0.35, 0.25 }, { 0.33, 0.01 } };
constexpr TDPoint Cross[] = { { 0.33, 0 }, { 0.67, 0 }, { 0.67, 0.33 }, { 1, 0.33 }, { 1, 0.67 }, { 0.67, 0.67 },
    { 0.67, 1 }, { 0.33, 1 }, { 0.33, 0.67 }, { 0, 0.67 }, { 0, 0.33 }, { 0.33, 0.33 }, { 0.33, 0 } };
constexpr TDPoint Shield[] = { { 0, 0 }, { 0.25, 0.125 }, { 0.5, 0 }, { 0.75, 0.125 }, { 1, 0 }, { 0.875, 0.25 },
    { 1, 0.5 }, { 0.875, 0.75 }, { 1, 1 }, { 0.75, 0.875 }, { 0.5, 1 }, { 0.25, 0.875 }, { 0, 1 }, { 0.125, 0.75 },
    { 0, 0.5 }, { 0.125, 0.25 } };
constexpr TDPoint Badge[] = { { 0.25, 0 }, { 0.75, 0 }, { 1, 0.25 }, { 0.5, 1 }, { 0, 0.25 }, { 0.25, 0 } };
// Negative values keep their distance from the nearer border.
constexpr TDPoint NamePlate[] = { { 0, 0 }, { -0.24, 0 }, { -0.24, -0.12 }, { -0.76, -0.12 }, { -0.76, 0 }, { 1, 0 },
    { 1, -0.24 }, { -0.88, -0.24 }, { -0.88, -0.76 }, { 1, -0.76 }, { 1, 1 }, { -0.76, 1 }, { -0.76, -0.88 },
    { -0.24, -0.88 }, { -0.24, 1 }, { 0, 1 }, { 0, -0.76 }, { -0.12, -0.76 }, { -0.12, -0.24 }, { 0, -0.24 },
    { 0, 0 } };
constexpr TDPoint Envelope[] = { { 0, 0 }, { 0, 1 }, { 1, 1 }, { 1, 0 }, { 0, 0 }, { 0.5, 0.6 }, { 1, 0 }, { 1, 0.005 },
    { 0.5, 0.605 }, { 0, 0.005 } };
constexpr TDPoint Tag[] = { { 0.5, 0 }, { 1, 0.2 }, { 1, 1 }, { 0, 1 }, { 0, 0.2 }, { 0.5, 0 } };
constexpr TDPoint Chevron[] = { { 0.5, 0 }, { 1, 0.77617 }, { 0.900115, 1 }, { 0.5, 0.402091 }, { 0.099885, 1 },
    { 0, 0.77617 } };
constexpr TDPoint SimpleArrow[] = { { 0.5, 0 }, { 1, 0.5 }, { 0.787836, 0.712164 }, { 0.65, 0.5742 }, { 0.65, 1 },
    { 0.35, 1 }, { 0.35, 0.5742 }, { 0.212164, 0.712164 }, { 0, 0.5 } };
constexpr TDPoint SimpleDiagonalArrow[] = { { 0, 0 }, { 1, 0 }, { 1, 0.3 }, { 0.512164, 0.3 }, { 1, 0.787836 },
    { 0.787836, 1 }, { 0.3, 0.512164 }, { 0.3, 1 }, { 0, 1 } };

struct TFamily
{
    TIEShape First; // its variants follow it in the catalogue
    std::span<const TDPoint> Points;
};

constexpr TFamily Families[] = { { iesRectangle, Rectangle }, { iesTriangle, Triangle }, { iesCorner, Corner },
    { iesDiamond, Diamond }, { iesStar5, Star5 }, { iesStar6, Star6 }, { iesArrowLeft, Arrow },
    { iesArrowLeftRight, DoubleArrow }, { iesArrowNW, DiagonalArrow }, { iesFatArrowLeft, FatArrow },
    { iesShootingArrowNW, ShootingArrow }, { iesLightningLeft, Lightning }, { iesExplosion, Explosion },
    { iesCross, Cross }, { iesShield, Shield }, { iesBadge, Badge }, { iesNamePlate, NamePlate },
    { iesEnvelope, Envelope }, { iesTagLeft, Tag }, { iesChevronLeft, Chevron }, { iesSimpleArrowLeft, SimpleArrow },
    { iesSimpleArrowNW, SimpleDiagonalArrow } };

int CornerCount(const TRequest& request)
{
    if (request.Shape < iesCustomShape)
        return 5 + request.Shape - iesPentagon;
    if (request.Modifier <= 3)
        return request.Shape == iesCustomExplosion ? 12 : 10;
    return std::min(request.Modifier, 50);
}

double ExplosionRadius(int index)
{
    constexpr double Jitter[30] = { 0.82, 0.74, 0.62, 0.99, 0.52, 0.43, 0.99, 0.46, 0.98, 0.7, 0.56, 0.76, 0.95, 0.59,
        0.35, 0.98, 0.84, 0.44, 0.72, 0.79, 0.17, 0.96, 0.07, 0.84, 0.35, 0.58, 0.39, 0.55, 0.27, 0.62 };
    const double jitter = Jitter[index % 30];
    return 0.5 * (index % 4 == 3 ? 1 - jitter / 20 : 0.85 - jitter / 10);
}

} // namespace

TIEDPointArray Polygon(const TRequest& request)
{
    std::span<const TDPoint> points =
        (std::ranges::upper_bound(Families, request.Shape, {}, &TFamily::First) - 1)->Points;
    if (points.data() == Lightning && request.Modifier == 1)
        points = UprightLightning;
    return { points.begin(), points.end() };
}

TIEDPointArray Regular(const TRequest& request)
{
    const int corners = CornerCount(request);
    TOutline outline(corners);
    for (int i = 0; i < corners; ++i)
        outline.IEAppendPoint(Towards(Center, i * 360.0 / corners + 90, 0.5, 0.5));
    return outline.Finish();
}

TIEDPointArray Star(const TRequest& request)
{
    const bool explodes = request.Shape == iesCustomExplosion;
    const int tips = CornerCount(request), count = 2 * tips + explodes;
    TOutline outline(count);
    for (int i = 0; i < count; ++i) {
        const double radius = i % 2 == 0 ? 0.25 : explodes ? ExplosionRadius(i) : 0.5;
        outline.IEAppendPoint(Towards(Center, i * 180.0 / tips + 270, radius, radius));
    }
    return outline.Finish();
}

TIEDPointArray Frame(const TRequest& request)
{
    const double thickness = 1.0 / (request.Shape == iesNarrowFrame ? 32 : request.Shape == iesFatFrame ? 8 : 16);
    const double a = thickness * request.Ky, b = thickness * request.Kx;
    return { { 0, 0 }, { 1, 0 }, { 1 - b, a }, { 1 - b, 1 - a }, { 1, 1 }, { 0, 1 }, { b, 1 - a }, { b, a }, { 0, 0 },
        { 0, 1 }, { b, 1 - a }, { 1 - b, 1 - a }, { 1, 1 }, { 1, 0 }, { 1 - b, a }, { b, a } };
}

} // namespace IEShapes
