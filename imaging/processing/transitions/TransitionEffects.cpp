#include "imaging/processing/transitions/TransitionEffects.h"

#include "imaging/processing/transitions/Moves.h"
#include "imaging/processing/transitions/PixelEffects.h"
#include "imaging/processing/transitions/Shapes.h"
#include "imaging/processing/transitions/Strips.h"

#include <algorithm>

namespace {

using enum TDirection;
using enum TEdge;
using enum TGrowth;
using enum TMotion;
using enum TTurn;

template <auto Effect, auto... Arguments> void Drawing(const TEffectFrame& frame)
{
    Effect(frame, Arguments...);
}

template <TMotion X, TMotion Y> constexpr TEffectProc Moving = Drawing<MoveEffect, X, Y>;

template <auto CreateRegion, auto... Arguments> void Revealing(const TEffectFrame& frame)
{
    CreateRegion(frame, Arguments...).Reveal(frame);
}

} // namespace

constexpr std::array<TTransitionEffect, TransitionStyleCount> TransitionEffects = { {
    { "Expand from right", Moving<GrowFar, Still> },
    { "Expand from left", Moving<GrowNear, Still> },
    { "Slide in from right", Moving<SlideFar, Still> },
    { "Slide in from left", Moving<SlideNear, Still> },
    { "Reveal from left", Moving<RevealNear, Still> },
    { "Reveal from right", Moving<RevealFar, Still> },
    { "Expand in from right", Moving<ContractNear, Still> },
    { "Expand in from left", Moving<ContractFar, Still> },
    { "Expand in to middle", Moving<ContractMiddle, Still> },
    // 10
    { "Expand out from middle", Moving<GrowMiddle, Still> },
    { "Reveal out from middle", Moving<RevealMiddle, Still> },
    { "Reveal in from sides", Moving<RevealSides, Still> },
    { "Expand in from sides", Moving<GrowSides, Still> },
    { "Unroll from left", Drawing<UnrollEffect, Horizontal, Near> },
    { "Unroll from right", Drawing<UnrollEffect, Horizontal, Far> },
    { "Build up from right", Moving<BuildNear, Still> },
    { "Build up from left", Moving<BuildFar, Still> },
    { "Expand from bottom", Moving<Still, GrowFar> },
    { "Expand from top", Moving<Still, GrowNear> },
    // 20
    { "Slide in from bottom", Moving<Still, SlideFar> },
    { "Slide in from top", Moving<Still, SlideNear> },
    { "Reveal from top", Moving<Still, RevealNear> },
    { "Reveal from bottom", Moving<Still, RevealFar> },
    { "Expand in from bottom", Moving<Still, ContractNear> },
    { "Expand in from top", Moving<Still, ContractFar> },
    { "Expand in to middle (horizontal)", Moving<Still, ContractMiddle> },
    { "Expand out from middle (horizontal)", Moving<Still, GrowMiddle> },
    { "Reveal from middle (horizontal)", Moving<Still, RevealMiddle> },
    { "Slide in from top and bottom", Moving<Still, RevealSides> },
    // 30
    { "Expand in from top and bottom", Moving<Still, GrowSides> },
    { "Unroll from top", Drawing<UnrollEffect, Vertical, Near> },
    { "Unroll from bottom", Drawing<UnrollEffect, Vertical, Far> },
    { "Build up from bottom", Moving<Still, BuildNear> },
    { "Build up from top", Moving<Still, BuildFar> },
    { "Expand from bottom right", Moving<GrowFar, GrowFar> },
    { "Expand from top right", Moving<GrowFar, GrowNear> },
    { "Expand from top left", Moving<GrowNear, GrowNear> },
    { "Expand from bottom left", Moving<GrowNear, GrowFar> },
    { "Slide in from bottom right", Moving<SlideFar, SlideFar> },
    // 40
    { "Slide in from top right", Moving<SlideFar, SlideNear> },
    { "Slide in from top left", Moving<SlideNear, SlideNear> },
    { "Slide in from bottom left", Moving<SlideNear, SlideFar> },
    { "Reveal from top left", Moving<RevealNear, RevealNear> },
    { "Reveal from bottom left", Moving<RevealNear, RevealFar> },
    { "Reveal from bottom right", Moving<RevealFar, RevealFar> },
    { "Reveal from top right", Moving<RevealFar, RevealNear> },
    { "Appear and Contract to top left", Moving<ContractNear, ContractNear> },
    { "Appear and Contract to bottom left", Moving<ContractNear, ContractFar> },
    { "Appear and Contract to bottom right", Moving<ContractFar, ContractFar> },
    // 50
    { "Appear and Contract to top right", Moving<ContractFar, ContractNear> },
    { "Appear and Contract to middle", Moving<ContractMiddle, ContractMiddle> },
    { "Expand out from centre", Moving<GrowMiddle, GrowMiddle> },
    { "Reveal out from centre", Moving<RevealMiddle, RevealMiddle> },
    { "Reveal in to centre", Revealing<CreateClosingBoxRegion> },
    { "Quarters Reveal in to middle", Moving<RevealSides, RevealSides> },
    { "Quarters Expand to middle", Moving<GrowSides, GrowSides> },
    { "Quarters Slide in to middle", SlideQuartersEffect },
    { "Curved Reveal from left", Revealing<CreateCurveRegion, Horizontal, Near> },
    { "Curved Reveal from right", Revealing<CreateCurveRegion, Horizontal, Far> },
    // 60
    { "Bars in from right", Revealing<CreateBarRegion, TBarMode::Far, TBarMode::None> },
    { "Bars in from left", Revealing<CreateBarRegion, TBarMode::Near, TBarMode::None> },
    { "Bars left then right", Revealing<CreateBarRegion, TBarMode::NearThenFar, TBarMode::None> },
    { "Bars right then left", Revealing<CreateBarRegion, TBarMode::FarThenNear, TBarMode::None> },
    { "Bars from both sides", Revealing<CreateBarRegion, TBarMode::Both, TBarMode::None> },
    { "Uneven shred from right", Revealing<CreateShredRegion, TShredMode::Far, TShredMode::None> },
    { "Uneven shred from left", Revealing<CreateShredRegion, TShredMode::Near, TShredMode::None> },
    { "Uneven shred out from middle (horizontal)", Revealing<CreateShredRegion, TShredMode::Middle, TShredMode::None> },
    { "Uneven shred in to middle (horizontal)", Revealing<CreateShredRegion, TShredMode::Sides, TShredMode::None> },
    { "Curved Reveal from top", Revealing<CreateCurveRegion, Vertical, Near> },
    // 70
    { "Curved Reveal from bottom", Revealing<CreateCurveRegion, Vertical, Far> },
    { "Bars from bottom", Revealing<CreateBarRegion, TBarMode::None, TBarMode::Far> },
    { "Bars from top", Revealing<CreateBarRegion, TBarMode::None, TBarMode::Near> },
    { "Bars top then bottom", Revealing<CreateBarRegion, TBarMode::None, TBarMode::NearThenFar> },
    { "Bars bottom then top", Revealing<CreateBarRegion, TBarMode::None, TBarMode::FarThenNear> },
    { "Bars from top and bottom", Revealing<CreateBarRegion, TBarMode::None, TBarMode::Both> },
    { "Unven shred from bottom", Revealing<CreateShredRegion, TShredMode::None, TShredMode::Far> },
    { "Uneven shred from top", Revealing<CreateShredRegion, TShredMode::None, TShredMode::Near> },
    { "Uneven shred from horizon", Revealing<CreateShredRegion, TShredMode::None, TShredMode::Middle> },
    { "Uneven shred in to horizon", Revealing<CreateShredRegion, TShredMode::None, TShredMode::Sides> },
    // 80
    { "Curved reveal from top left", Revealing<CreateCornerCurveRegion, Near, Near> },
    { "Curved reveal from top right", Revealing<CreateCornerCurveRegion, Far, Near> },
    { "Curved reveal from bottom left", Revealing<CreateCornerCurveRegion, Near, Far> },
    { "Curved reveal from bottom right", Revealing<CreateCornerCurveRegion, Far, Far> },
    { "Elliptic reveal out from centre", Revealing<CreateEllipseRegion, Outward> },
    { "Elliptic reveal in to centre", Revealing<CreateEllipseRegion, Inward> },
    { "Criss Cross reveal from bottom right", Revealing<CreateBarRegion, TBarMode::Far, TBarMode::Far> },
    { "Criss Cross reveal from top right", Revealing<CreateBarRegion, TBarMode::Far, TBarMode::Near> },
    { "Criss Cross reveal from bottom left", Revealing<CreateBarRegion, TBarMode::Near, TBarMode::Far> },
    { "Criss Cross reveal from top left", Revealing<CreateBarRegion, TBarMode::Near, TBarMode::Near> },
    // 90
    { "Criss Cross reveal bounce from top left",
        Revealing<CreateBarRegion, TBarMode::NearThenFar, TBarMode::NearThenFar> },
    { "Criss Cross reveal bounce from bottom left",
        Revealing<CreateBarRegion, TBarMode::NearThenFar, TBarMode::FarThenNear> },
    { "Criss Cross reveal bounce from top right",
        Revealing<CreateBarRegion, TBarMode::FarThenNear, TBarMode::NearThenFar> },
    { "Criss Cross reveal bounce from bottom right",
        Revealing<CreateBarRegion, TBarMode::FarThenNear, TBarMode::FarThenNear> },
    { "Criss Cross reveal from right top and bottom", Revealing<CreateBarRegion, TBarMode::Far, TBarMode::Both> },
    { "Criss Cross reveal from left top and bottom", Revealing<CreateBarRegion, TBarMode::Near, TBarMode::Both> },
    { "Criss Cross reveal from left right and bottom", Revealing<CreateBarRegion, TBarMode::Both, TBarMode::Far> },
    { "Criss Cross reveal from left right and top", Revealing<CreateBarRegion, TBarMode::Both, TBarMode::Near> },
    { "Criss Cross reveal from top left right and bottom", Revealing<CreateBarRegion, TBarMode::Both, TBarMode::Both> },
    { "Criss Cross reveal from bottom left top right", Revealing<CreateMeetingBarsRegion> },
    // 100
    { "Uneven shred from bottom and right", Revealing<CreateShredRegion, TShredMode::Far, TShredMode::Far> },
    { "Uneven shred from top and right", Revealing<CreateShredRegion, TShredMode::Far, TShredMode::Near> },
    { "Uneven shred from bottom and left", Revealing<CreateShredRegion, TShredMode::Near, TShredMode::Far> },
    { "Uneven shred from top and left", Revealing<CreateShredRegion, TShredMode::Near, TShredMode::Near> },
    { "Uneven shred from horizon and right", Revealing<CreateShredRegion, TShredMode::Far, TShredMode::Middle> },
    { "Uneven shred from horizon and left", Revealing<CreateShredRegion, TShredMode::Near, TShredMode::Middle> },
    { "Uneven shred from bottom and vert middle", Revealing<CreateShredRegion, TShredMode::Middle, TShredMode::Far> },
    { "Uneven shred from top and vert middle", Revealing<CreateShredRegion, TShredMode::Middle, TShredMode::Near> },
    { "Uneven shred from centre", Revealing<CreateShredRegion, TShredMode::Middle, TShredMode::Middle> },
    { "Uneven shred to centre", Revealing<CreateShredRegion, TShredMode::Sides, TShredMode::Sides> },
    // 110
    { "Reveal diagonal from top left", Revealing<CreateDiagonalRegion, Near, Near> },
    { "Reveal diagonal from top right", Revealing<CreateDiagonalRegion, Far, Near> },
    { "Reveal diagonal from bottom left", Revealing<CreateDiagonalRegion, Near, Far> },
    { "Reveal diagonal from bottom right", Revealing<CreateDiagonalRegion, Far, Far> },
    { "Diagonal sweep from top left bottom right anticlockwise", Revealing<CreateCornerSweepRegion, Anticlockwise> },
    { "Diagonal sweep from top left bottom right clockwise", Revealing<CreateCornerSweepRegion, Clockwise> },
    { "Starburst clockwise from center", Revealing<CreateStarburstRegion, Clockwise> },
    { "Starburst anticlockwise from center", Revealing<CreateStarburstRegion, Anticlockwise> },
    { "Triangular shred", Revealing<CreateTriangleGridRegion> },
    { "Fade", FadeEffect },
    // 120
    { "Pivot from top left", Drawing<PivotEffect, Near, Near> },
    { "Pivot from bottom left", Drawing<PivotEffect, Near, Far> },
    { "Pivot from top right", Drawing<PivotEffect, Far, Near> },
    { "Pivot from bottom right", Drawing<PivotEffect, Far, Far> },
    { "Speckle appear from right", Revealing<CreateSpeckleRegion, Horizontal, Far> },
    { "Speckle appear from left", Revealing<CreateSpeckleRegion, Horizontal, Near> },
    { "Speckle appear from bottom", Revealing<CreateSpeckleRegion, Vertical, Far> },
    { "Speckle appear from top", Revealing<CreateSpeckleRegion, Vertical, Near> },
    { "Random squares appear", Revealing<CreateRandomSquaresRegion> },
    { "Push right", Moving<PushNear, Still> },
    // 130
    { "Push left", Moving<PushFar, Still> },
    { "Push and squeeze right", Moving<SqueezeNear, Still> },
    { "Push and squeeze left", Moving<SqueezeFar, Still> },
    { "Push down", Moving<Still, PushNear> },
    { "Push up", Moving<Still, PushFar> },
    { "Push and sqeeze down", Moving<Still, SqueezeNear> },
    { "Push and sqeeze up", Moving<Still, SqueezeFar> },
    { "Blind vertically", Revealing<CreateBlindRegion, Horizontal> },
    { "Blind horizontally", Revealing<CreateBlindRegion, Vertical> },
    { "Uneven blind from left", Revealing<CreateUnevenBlindRegion, Horizontal, Near> },
    // 140
    { "Uneven blind from right", Revealing<CreateUnevenBlindRegion, Horizontal, Far> },
    { "Uneven blind from top", Revealing<CreateUnevenBlindRegion, Vertical, Near> },
    { "Uneven blind from bottom", Revealing<CreateUnevenBlindRegion, Vertical, Far> },
    { "Rectangular shred", Revealing<CreateSquareGridRegion> },
    { "Sweep clockwise", Revealing<CreatePieRegion, Clockwise> },
    { "Sweep anticlockwise", Revealing<CreatePieRegion, Anticlockwise> },
    { "Rectangles apear from left and disapear to right", Revealing<CreateLatticeRegion, Horizontal, Near> },
    { "Rectangles apear from right and disapear to left", Revealing<CreateLatticeRegion, Horizontal, Far> },
    { "Rectangles apear from up and disapear to bottom", Revealing<CreateLatticeRegion, Vertical, Near> },
    { "Rectangles apear from bottom and disapear to up", Revealing<CreateLatticeRegion, Vertical, Far> },
    // 150
    { "Rotational rectangle in center", Revealing<CreateTurningBoxRegion> },
    { "Rotational star in center", Revealing<CreateTurningStarRegion> },
    { "Spiral rectangle", Revealing<CreateSpiralBoxRegion> },
    { "Circular shred", Revealing<CreateCircleGridRegion> },
    { "Reveal V from left", Revealing<CreateWedgeRegion, Horizontal, Near> },
    { "Reveal V from right", Revealing<CreateWedgeRegion, Horizontal, Far> },
    { "Reveal V from top", Revealing<CreateWedgeRegion, Vertical, Near> },
    { "Reveal V from bottom", Revealing<CreateWedgeRegion, Vertical, Far> },
    { "Bow Tie Horizontal", Revealing<CreateBowTieRegion, Horizontal> },
    { "Bow Tie Vertical", Revealing<CreateBowTieRegion, Vertical> },
    // 160
    { "Diagonal Cross In", Revealing<CreateCrossRegion, Inward> },
    { "Diagonal Cross Out", Revealing<CreateCrossRegion, Outward> },
    { "Zigzag Horizontal", Revealing<CreateZigzagRegion, Horizontal> },
    { "Zigzag Vertical", Revealing<CreateZigzagRegion, Vertical> },
    { "Diamond shred", Revealing<CreateDiamondGridRegion> },
    { "Reveal diamond out from centre", Revealing<CreateDiamondRegion, Outward> },
    { "Reveal diamond in to centre", Revealing<CreateDiamondRegion, Inward> },
    { "Diagonal Box Out", Revealing<CreateDiamondRingRegion> },
    { "Pixelate", PixelateEffect },
    { "Dissolve", DissolveEffect },
    // 170
    { "Random Bars Horizontal", Revealing<CreateRandomBarsRegion, Horizontal> },
    { "Random Bars Vertical", Revealing<CreateRandomBarsRegion, Vertical> },
    { "Channel Mix", ChannelMixEffect },
    { "Slide out from right", Moving<UncoverNear, Still> },
    { "Slide out from left", Moving<UncoverFar, Still> },
    { "Slide out from bottom", Moving<Still, UncoverNear> },
    { "Slide out from top", Moving<Still, UncoverFar> },
} };

void CopyFrame(const QImage& source, QImage& display)
{
    uchar* bits = display.bits();
    ForEffectRows(source.rect(), [&](int first, int end) {
        for (int y = first; y < end; ++y)
            std::copy_n(
                PixelRow(source, y), source.width(), reinterpret_cast<QRgb*>(bits + y * display.bytesPerLine()));
    });
}

void DrawTransitionFrame(
    QImage& display, const QImage& start, const QImage& image, int style, int progress, uint32_t seed)
{
    CopyFrame(progress < 100 ? start : image, display);
    if (progress > 0 && progress < 100)
        TransitionEffects.at(style - 1).Routine(TEffectFrame(display, start, image, progress, seed));
}
