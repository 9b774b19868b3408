// Cogs, flowers, suns: spokes around a hub.
#include "imaging/drawing/shapes/Catalogue.h"

#include <algorithm>

namespace IEShapes {

namespace {

struct TWheel
{
    bool Radial; // the sides of a spoke come from the centre; else they are parallel
    bool RoundTips;
    double OtherRadius; // of every second spoke; 0: none
    double Radius;
    double SpokeDegrees;
    double HubRadius;
    double GapDegrees;
};

int SpokeCount(int modifier)
{
    constexpr int Counts[] = { 3, 4, 5, 6, 8, 9, 10, 12, 15, 18, 20, 24, 30 };
    return modifier < 2 || modifier > 30 ? 12 : *std::ranges::lower_bound(Counts, modifier);
}

TWheel WheelOf(const TRequest& request)
{
    const double pitch = 360.0 / SpokeCount(request.Modifier);
    const TWheel wheels[] = {
        { true, false, 0, 0.5, 40, 0.25, 140 }, // iesCandy
        { false, false, 0.425, 0.5, 4, 0.3, 11 }, // iesSun
        { false, false, 0, 0.5, 40, 0.4, 140 }, // iesBrooch
        { false, false, 0, 0.5, 25, 0.375, 20 }, // iesCog
        { false, true, 0, 0.5, 15, 0.4, 9 }, // iesCog2
        { false, false, 0, 0.5, pitch / 2, 0.375, pitch / 2 }, // iesCustomCog
        { false, false, 0.45, 0.5, 40, 0.05, 5 }, // iesAsterisk
        { false, false, 0, 0.5, pitch - 5, 0.05, 5 }, // iesCustomAsterisk
        { true, true, 0, 0.5, 85, 0.05, 5 }, // iesClover
        { true, true, 0, 0.5, 67, 0.05, 5 }, // iesFlower
        { true, true, 0.5, 0.5, 59, 0.5, 1 }, // iesFlower2
        { true, true, 0.5, 0.5, pitch - 1, 0.5, 1 }, // iesCustomFlower
        { true, true, 0, 0.5, 19, 0.05, 5 }, // iesRadiance
        { true, true, 0, 0.5, pitch - 5, 0.05, 5 }, // iesCustomRadiance
        { true, true, 0.45, 0.5, pitch - 5, 0.05, 5 }, // iesCustomRadiance2
        { true, true, 0.42, 0.5, 29, 0.42, 1 }, // iesSplat
    };
    return wheels[request.Shape - iesCandy];
}

} // namespace

TIEDPointArray Spokes(const TRequest& request)
{
    const TWheel wheel = WheelOf(request);
    const double spoke = wheel.SpokeDegrees, gap = wheel.GapDegrees, hub = wheel.HubRadius;
    const auto towards = [&](TDPoint from, double angle, double length) {
        return Towards(from, angle, length * request.Kx, length * request.Ky);
    };
    // The outer end of the spoke's side that leaves the hub at `angle`.
    const auto tip = [&](double angle, double spokeDirection, bool isSecond) {
        const bool isOther = isSecond && wheel.OtherRadius != 0 && angle < 360 - spoke / 2;
        const double radius = isOther ? wheel.OtherRadius : wheel.Radius;
        return wheel.Radial ? towards(Center, angle, radius)
                            : towards(towards(Center, angle, hub), spokeDirection, radius - hub);
    };

    const int count = 360 / int(spoke + gap);
    const int tipSegments = wheel.RoundTips ? Segments(2, 180) : 1, gapSegments = Segments(2, int(gap));
    TOutline outline(wheel.RoundTips + count * (gapSegments + tipSegments + 2));
    double angle = wheel.RoundTips ? -gap / 2 : spoke / 2;
    const TDPoint first = tip(angle, angle - spoke / 2, false);
    for (int i = 0; i < count; ++i, angle += gap + spoke) {
        const TDPoint end = tip(angle, angle - spoke / 2, i % 2 == 1);
        if (wheel.RoundTips && i > 0)
            outline.IEAppendBulgeArc(tipSegments, end, 1);
        else
            outline.IEAppendPoint(end);
        outline.IEAppendPoint(towards(Center, angle, hub));
        outline.IEAppendArc(gapSegments, 2 * hub * request.Kx, 2 * hub * request.Ky, gap, angle);
        outline.IEAppendPoint(tip(angle + gap, angle + gap + spoke / 2, i % 2 == 0));
    }
    if (wheel.RoundTips)
        outline.IEAppendBulgeArc(tipSegments, first, 1);
    return outline.Finish();
}

} // namespace IEShapes
