#include "imaging/processing/transitions/Strips.h"

#include <algorithm>

namespace {

using enum TDirection;

int ShorterSide(const TEffectFrame& frame)
{
    return std::min(frame.W, frame.H);
}

// What lies between two distances from an edge.
QRect Strip(const TEffectAxis& axis, TEdge edge, int from, int to, int across, int thickness)
{
    return edge == TEdge::Near ? axis.Rect(from, to, across, across + thickness)
                               : axis.Rect(axis.Length - to, axis.Length - from, across, across + thickness);
}

// Every other bar grows, then those between them; `extent` runs to twice the length. With Both all grow at once.
void AddBars(TComplexRegion& region, const TEffectAxis& axis, TBarMode mode, int extent, int thickness)
{
    using enum TBarMode;
    if (mode == None)
        return;
    const TEdge evenEdge = mode == Near || mode == NearThenFar ? TEdge::Near : TEdge::Far;
    const TEdge oddEdge = mode == Far || mode == NearThenFar ? TEdge::Far : TEdge::Near;
    const int oddExtent = mode == Both ? extent : extent - axis.Length;
    for (int across = 0; across < axis.Breadth; across += 2 * thickness) {
        region.AddRect(Strip(axis, evenEdge, 0, extent, across, thickness));
        region.AddRect(Strip(axis, oddEdge, 0, oddExtent, across + thickness, thickness));
    }
}

// How far ahead of the progress a ragged edge may run.
int Raggedness(const TEffectAxis& axis)
{
    return axis.Extent < axis.Length ? axis.Length / 10 : 0;
}

void AddShreds(TComplexRegion& region, const TEffectAxis& axis, TShredMode mode, int pitch, TEffectRandom& random)
{
    using enum TShredMode;
    if (mode == None)
        return;
    const int jitter = Raggedness(axis), thickness = pitch + axis.Breadth % pitch, middle = axis.Length / 2;
    for (int across = 0; across < axis.Breadth; across += pitch) {
        const int length = axis.Extent - jitter + random.Random(2 * jitter), half = length / 2;
        const auto add = [&](TEdge edge, int from, int to) {
            region.AddRect(Strip(axis, edge, from, to, across, thickness));
        };
        if (mode == Middle) {
            add(TEdge::Near, middle - half, middle + half);
        } else if (mode == Sides) {
            add(TEdge::Near, 0, half);
            add(TEdge::Far, 0, half);
        } else {
            add(mode == Near ? TEdge::Near : TEdge::Far, 0, length);
        }
    }
}

// Calls `add` with the middle of each cell that begins within `size`.
template <typename TAdd> void ForEachCell(QSize size, QSize halfCell, const TAdd& add)
{
    for (int x = 0; x < size.width(); x += 2 * halfCell.width()) {
        for (int y = 0; y < size.height(); y += 2 * halfCell.height())
            add(x + halfCell.width(), y + halfCell.height());
    }
}

// `add` gets the middle of a square cell and a radius that grows to `reach` percent of half its side.
template <typename TAdd> TComplexRegion GridRegion(const TEffectFrame& frame, int reach, const TAdd& add)
{
    TComplexRegion region(frame);
    const int half = ShorterSide(frame) / 10 + 1, radius = MulDiv(reach * half, frame.Progress, 100 * 100);
    ForEachCell({ frame.W, frame.H }, { half, half }, [&](int x, int y) { add(region, x, y, radius); });
    return region;
}

} // namespace

TComplexRegion CreateBarRegion(const TEffectFrame& frame, TBarMode xMode, TBarMode yMode)
{
    TComplexRegion region(frame);
    const int thickness = ShorterSide(frame) / 50 + 1;
    const int rounds = xMode == TBarMode::Both || yMode == TBarMode::Both ? 1 : 2;
    AddBars(region, frame.Axis(Horizontal), xMode, rounds * frame.X, thickness);
    AddBars(region, frame.Axis(Vertical), yMode, rounds * frame.Y, thickness);
    return region;
}

TComplexRegion CreateMeetingBarsRegion(const TEffectFrame& frame)
{
    TComplexRegion region = CreateBarRegion(frame, TBarMode::Far, TBarMode::Far);
    region.Intersect(CreateBarRegion(frame, TBarMode::Near, TBarMode::Near));
    return region;
}

TComplexRegion CreateShredRegion(const TEffectFrame& frame, TShredMode xMode, TShredMode yMode)
{
    TComplexRegion region(frame);
    TEffectRandom random = TEffectRandom::OfFrame(frame);
    const int pitch = ShorterSide(frame) / 200 + 1;
    AddShreds(region, frame.Axis(Horizontal), xMode, pitch, random);
    AddShreds(region, frame.Axis(Vertical), yMode, pitch, random);
    return region;
}

TComplexRegion CreateSpeckleRegion(const TEffectFrame& frame, TDirection direction, TEdge edge)
{
    TComplexRegion region(frame);
    TEffectRandom random = TEffectRandom::OfFrame(frame);
    const TEffectAxis axis = frame.Axis(direction);
    const int zone = Raggedness(axis), cell = std::max(zone / 20, 2), denseCells = 3 * zone / (4 * cell);
    region.AddRect(Strip(axis, edge, 0, axis.Extent, 0, axis.Breadth));
    for (int across = 0; across < axis.Breadth; across += cell / 2) {
        for (int k = zone / cell; k >= 1; --k) {
            if (random.Random(k) <= (k <= denseCells ? 1 : 0))
                region.AddRect(Strip(axis, edge, axis.Extent + (k - 1) * cell, axis.Extent + k * cell, across, cell));
        }
    }
    return region;
}

TComplexRegion CreateBlindRegion(const TEffectFrame& frame, TDirection direction)
{
    TComplexRegion region(frame);
    const TEffectAxis axis = frame.Axis(direction);
    const int half = axis.Length / 40 + 1, open = MulDiv(half, frame.Progress, 100);
    for (int slat = 0; slat < axis.Length; slat += 2 * half)
        region.AddRect(axis.Rect(slat + half - open, slat + half + open, 0, axis.Breadth));
    return region;
}

TComplexRegion CreateUnevenBlindRegion(const TEffectFrame& frame, TDirection direction, TEdge edge)
{
    TComplexRegion region(frame);
    const TEffectAxis axis = frame.Axis(direction);
    const int open = MulDiv(axis.Extent, frame.Progress, 100);
    for (int slat = 0; open > 0 && slat < axis.Length; slat += axis.Extent)
        region.AddRect(Strip(axis, edge, slat, slat + open, 0, axis.Breadth));
    return region;
}

TComplexRegion CreateLatticeRegion(const TEffectFrame& frame, TDirection direction, TEdge edge)
{
    const TEffectAxis axis = frame.Axis(direction);
    const int half = axis.Breadth / 20, open = MulDiv(half, frame.Progress, 100);
    if (axis.Extent == 0 || half == 0)
        return TComplexRegion(frame);
    TComplexRegion region = CreateUnevenBlindRegion(frame, direction, edge);
    for (int band = -half; band < axis.Breadth; band += 3 * half)
        region.AddRect(axis.Rect(0, axis.Length, band - open, band + open));
    return region;
}

TComplexRegion CreateRandomSquaresRegion(const TEffectFrame& frame)
{
    TComplexRegion region(frame);
    TEffectRandom random(frame.Seed);
    const int half = ShorterSide(frame) / 50 + 1;
    ForEachCell({ frame.W, frame.H }, { half, half }, [&](int x, int y) {
        if (random.Random(100) < frame.Progress)
            region.AddRect(x - half, y - half, x + half, y + half);
    });
    return region;
}

TComplexRegion CreateRandomBarsRegion(const TEffectFrame& frame, TDirection direction)
{
    TComplexRegion region(frame);
    TEffectRandom random(frame.Seed);
    const TEffectAxis axis = frame.Axis(direction);
    for (int across = 0; across < axis.Breadth; ++across) {
        if (random.Random(100) < frame.Progress)
            region.AddRect(axis.Rect(0, axis.Length, across, across + 1));
    }
    return region;
}

TComplexRegion CreateSquareGridRegion(const TEffectFrame& frame)
{
    return GridRegion(
        frame, 100, [](TComplexRegion& region, int x, int y, int r) { region.AddRect(x - r, y - r, x + r, y + r); });
}

TComplexRegion CreateCircleGridRegion(const TEffectFrame& frame)
{
    return GridRegion(frame, 150, [](TComplexRegion& region, int x, int y, int r) {
        region.AddRoundRect({ x - r, y - r, 2 * r, 2 * r }, { 2 * r, 2 * r });
    });
}

TComplexRegion CreateDiamondGridRegion(const TEffectFrame& frame)
{
    return GridRegion(frame, 200, [](TComplexRegion& region, int x, int y, int r) {
        region.AddPolygon({ { x - r, y }, { x, y - r }, { x + r, y }, { x, y + r } });
    });
}

TComplexRegion CreateTriangleGridRegion(const TEffectFrame& frame)
{
    TComplexRegion region(frame);
    const QSize half(frame.W / 10 + 1, frame.H / 10 + 1);
    const int w = MulDiv(half.width(), frame.Progress, 50), h = MulDiv(half.height(), frame.Progress, 50);
    // A row below the picture fills the gaps between the tips of the last one.
    ForEachCell({ frame.W, frame.H + half.height() }, half, [&](int x, int y) {
        region.AddPolygon({ { x - w, y - h }, { x, y + h }, { x + w, y - h } });
    });
    return region;
}
