#include "imaging/processing/transitions/Moves.h"

#include "imaging/processing/transitions/Stretch.h"

#include <algorithm>
#include <vector>

namespace {

constexpr int RollShade = 64; // levels by which the edges of a roll are darker

struct TPiece
{
    TStretchSpan Span;
    bool OfStart = false;
};

TPiece New(int source, int sourceLength, int dest, int destLength)
{
    return { { source, sourceLength, dest, destLength } };
}

TPiece Old(int source, int sourceLength, int dest, int destLength)
{
    return { { source, sourceLength, dest, destLength }, true };
}

TPiece InPlace(int first, int length)
{
    return New(first, length, first, length);
}

std::vector<TPiece> PiecesOf(TMotion motion, int size, int done)
{
    using enum TMotion;
    const int rest = size - done, half = done / 2, middle = size / 2, strip = std::min(rest, size / 10);
    // clang-format off
    switch (motion) {
    case Still:          return { InPlace(0, size) };
    case GrowNear:       return { New(0, size, 0, done) };
    case GrowFar:        return { New(0, size, rest, done) };
    case GrowMiddle:     return { New(0, size, rest / 2, done) };
    case GrowSides:      return { New(0, middle, 0, half), New(middle, middle, size - half, half) };
    case SlideNear:      return { New(0, size, -rest, size) };
    case SlideFar:       return { New(0, size, rest, size) };
    case RevealNear:     return { InPlace(0, done) };
    case RevealFar:      return { InPlace(rest, done) };
    case RevealMiddle:   return { InPlace(rest / 2, done) };
    case RevealSides:    return { InPlace(0, half), InPlace(size - half, half) };
    case ContractNear:   return { New(0, done, 0, size + rest) };
    case ContractFar:    return { New(rest, done, -rest, size + rest) };
    case ContractMiddle: return { New(rest / 2, done, -rest, size + 2 * rest) };
    case BuildNear:      return { InPlace(0, done), New(done, strip, done, rest) };
    case BuildFar:       return { InPlace(rest, done), New(rest - strip, strip, 0, rest) };
    case PushNear:       return { Old(0, rest, done, rest), New(rest, done, 0, done) };
    case PushFar:        return { Old(done, rest, 0, rest), New(0, done, rest, done) };
    case SqueezeNear:    return { Old(0, size, done, rest), New(rest, done, 0, done) };
    case SqueezeFar:     return { Old(0, size, 0, rest), New(0, done, rest, done) };
    case UncoverNear:    return { Old(0, rest, done, rest), InPlace(0, done) };
    case UncoverFar:     return { Old(done, rest, 0, rest), InPlace(rest, done) };
    }
    // clang-format on
    return {};
}

// Over the whole breadth.
void DrawAlong(const TEffectFrame& frame, const TEffectAxis& axis, const TStretchSpan& along)
{
    const TStretchSpan across = InPlace(0, axis.Breadth).Span;
    if (axis.Direction == TDirection::Horizontal)
        StretchToDisplay(frame, frame.Image, along, across);
    else
        StretchToDisplay(frame, frame.Image, across, along);
}

// From -depth up to about 0 in the middle and down again, in whole steps.
std::vector<int> SteppedShades(int depth, int count)
{
    const int half = count / 2, period = std::max(half / depth, 1), step = std::max(depth / half, 1);
    std::vector<int> shades;
    for (int number = 1, shade = -depth; number <= count; ++number) {
        shades.push_back(shade);
        if (number % period == 0)
            shade += number < half ? step : -step;
    }
    return shades;
}

QRgb Shaded(QRgb pixel, int shade)
{
    const auto level = [shade](int value) { return std::clamp(value + shade, 0, 255); };
    return qRgba(level(qRed(pixel)), level(qGreen(pixel)), level(qBlue(pixel)), qAlpha(pixel));
}

void ShadeColumns(const TEffectFrame& frame, int depth, int left, int count)
{
    const int half = count / 2;
    std::vector<int> shades = SteppedShades(depth, count);
    if (half < depth) {
        for (int k = 0; k < count; ++k)
            shades[k] = -depth + depth / half * std::min(k, 2 * half - k);
    }
    for (int y = 0; y < frame.H; ++y) {
        QRgb* band = frame.DisplayRow(y) + left;
        std::transform(band, band + count, shades.begin(), band, Shaded);
    }
}

void ShadeRows(const TEffectFrame& frame, int depth, int top, int count)
{
    int y = top + count;
    for (int shade : SteppedShades(depth, count)) {
        QRgb* row = frame.DisplayRow(--y);
        std::transform(row, row + frame.W, row, [shade](QRgb pixel) { return Shaded(pixel, shade); });
    }
}

int RollWidth(const TEffectAxis& axis)
{
    const int full = axis.Length / 10, rest = axis.Length - axis.Extent;
    return axis.Extent < full ? axis.Extent : std::min(full, rest / 2);
}

} // namespace

void MoveEffect(const TEffectFrame& frame, TMotion horizontal, TMotion vertical)
{
    for (const TPiece& columns : PiecesOf(horizontal, frame.W, frame.X)) {
        for (const TPiece& rows : PiecesOf(vertical, frame.H, frame.Y))
            StretchToDisplay(
                frame, columns.OfStart || rows.OfStart ? frame.Start : frame.Image, columns.Span, rows.Span);
    }
}

void UnrollEffect(const TEffectFrame& frame, TDirection direction, TEdge edge)
{
    const TEffectAxis axis = frame.Axis(direction);
    const int width = RollWidth(axis), rest = axis.Length - axis.Extent;
    const bool near = edge == TEdge::Near;
    const int roll = near ? axis.Extent : rest - width;
    DrawAlong(frame, axis, { near ? roll + width : roll - width - 1, width, roll, width, true });
    DrawAlong(frame, axis, InPlace(near ? 0 : rest, axis.Extent).Span);
    if (width > 1)
        (direction == TDirection::Horizontal ? ShadeColumns : ShadeRows)(frame, RollShade, roll, width);
}

void SlideQuartersEffect(const TEffectFrame& frame)
{
    const int a = frame.X / 2, b = frame.Y / 2, m = frame.W / 2, n = frame.H / 2;
    const auto quarter = [&](QPoint from, QPoint to) {
        StretchToDisplay(frame, frame.Image, { from.x(), m, to.x(), m }, { from.y(), n, to.y(), n });
    };
    quarter({ 0, 0 }, { a - m, 0 });
    quarter({ m, 0 }, { m, b - n });
    quarter({ m, n }, { frame.W - a, n });
    quarter({ 0, n }, { 0, frame.H - b });
}
