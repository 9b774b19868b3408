#include "imaging/processing/transitions/PixelEffects.h"

#include "imaging/bitmap/Vectorise.h"
#include "imaging/processing/transitions/Stretch.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

namespace {

constexpr int FullWeight = 256;
constexpr int FractionBits = 16;

IE_VECTORISED void BlendBytes(
    const uint8_t* __restrict from, const uint16_t* weights, size_t count, uint8_t* __restrict to)
{
    for (size_t i = 0; i < count; ++i)
        to[i] = uint8_t(uint16_t(to[i] * (FullWeight - weights[i]) + from[i] * weights[i]) >> 8);
}

// Blends rows of one width toward others, with a weight each for blue, green and red.
class TRowBlend
{
public:
    TRowBlend(int width, std::array<int, 3> weights)
        : fWeights(size_t(width) * sizeof(QRgb))
    {
        for (size_t i = 0; i < fWeights.size(); i += sizeof(QRgb))
            std::copy(weights.begin(), weights.end(), &fWeights[i]);
    }
    void operator()(const QRgb* from, QRgb* to) const
    {
        BlendBytes(
            reinterpret_cast<const uint8_t*>(from), fWeights.data(), fWeights.size(), reinterpret_cast<uint8_t*>(to));
    }

private:
    std::vector<uint16_t> fWeights;
};

void BlendDisplay(const TEffectFrame& frame, std::array<int, 3> weights)
{
    const TRowBlend blend(frame.W, weights);
    ForEffectRows(frame.Image.rect(), [&](int first, int end) {
        for (int y = first; y < end; ++y)
            blend(PixelRow(frame.Image, y), frame.DisplayRow(y));
    });
}

// That part of the start frame, blended toward the new picture.
QImage BlendRect(const TEffectFrame& frame, int percent, const QRect& rect)
{
    if (rect.isEmpty())
        return {};
    QImage part = frame.Start.copy(rect);
    const int weight = MulDiv(FullWeight, percent, 100);
    const TRowBlend blend(part.width(), { weight, weight, weight });
    for (int y = 0; y < part.height(); ++y)
        blend(PixelRow(frame.Image, rect.top() + y) + rect.left(), reinterpret_cast<QRgb*>(part.scanLine(y)));
    return part;
}

IE_VECTORISED void DissolveRow(
    const QRgb* __restrict from, TEffectRandom random, uint32_t place, int progress, int count, QRgb* __restrict to)
{
    for (int x = 0; x < count; ++x) {
        const QRgb taken = from[x], kept = to[x];
        to[x] = random.At(place + uint32_t(x), 100) < progress ? taken : kept;
    }
}

// The pivot counts rows from the bottom.
void RotateBitmap(const TEffectFrame& frame, int cx, int cy, double angle)
{
    constexpr int TileWidth = 128; // a turned row crosses many rows of the source; those of a tile stay in the cache
    const auto sine = int64_t(std::ldexp(std::sin(-angle), FractionBits));
    const auto cosine = int64_t(std::ldexp(std::cos(-angle), FractionBits));
    const int w = frame.W, h = frame.H;
    const QRgb* lastRow = PixelRow(frame.Image, h - 1);
    const int64_t rowPixels = frame.Image.bytesPerLine() / qsizetype(sizeof(QRgb));
    const auto drawRun = [=](QRgb* row, int y, int left, int right) {
        const int u = left + 1 - cx, v = h - cy - y;
        int64_t fx = u * cosine - v * sine, fy = u * sine + v * cosine;
        for (int x = left; x < right; ++x, fx += cosine, fy += sine) {
            const int64_t sx = cx + (fx >> FractionBits), sy = cy + (fy >> FractionBits);
            if (uint64_t(sx) < uint64_t(w) && uint64_t(sy) < uint64_t(h))
                row[x] = lastRow[sx - sy * rowPixels];
        }
    };
    ForEffectRows(frame.Image.rect(), [&](int first, int end) {
        for (int left = 0; left < w; left += TileWidth) {
            for (int y = first; y < end; ++y)
                drawRun(frame.DisplayRow(y), y, left, std::min(left + TileWidth, w));
        }
    });
}

} // namespace

void FadeEffect(const TEffectFrame& frame)
{
    const int weight = MulDiv(FullWeight, frame.Progress, 100);
    BlendDisplay(frame, { weight, weight, weight });
}

void ChannelMixEffect(const TEffectFrame& frame)
{
    constexpr int Third = 33;
    TEffectRandom random(frame.Seed);
    const int first = random.Random(3), second = (first + 1 + random.Random(2)) % 3;
    std::array<int, 3> weights;
    int begin = 0;
    for (int channel : { first, second, 3 - first - second }) {
        weights[channel] = MulDiv(FullWeight, std::clamp(frame.Progress - begin, 0, Third), Third);
        begin += Third;
    }
    BlendDisplay(frame, weights);
}

void DissolveEffect(const TEffectFrame& frame)
{
    const TEffectRandom random(frame.Seed);
    ForEffectRows(frame.Image.rect(), [&](int first, int end) {
        for (int y = first; y < end; ++y)
            DissolveRow(
                PixelRow(frame.Image, y), random, uint32_t(y) * frame.W, frame.Progress, frame.W, frame.DisplayRow(y));
    });
}

void PixelateEffect(const TEffectFrame& frame)
{
    const bool rising = frame.Progress <= 50;
    const int zoom = 180 - MulDiv(rising ? frame.Progress : 100 - frame.Progress, 82, 50);
    const auto middleOf = [&](int size, int extent) -> TStretchSpan {
        const int margin = MulDiv(rising ? extent : size - extent, zoom, 100);
        return { margin, std::max(size - 2 * margin, 2), -2 * margin, size + 4 * margin };
    };
    TStretchSpan columns = middleOf(frame.W, frame.X), rows = middleOf(frame.H, frame.Y);
    QImage source = rising ? frame.Start : frame.Image;
    if (frame.Progress > 40 && frame.Progress < 60) {
        const QRect middle(columns.Source, rows.Source, columns.SourceLength, rows.SourceLength);
        source = BlendRect(frame, 5 * frame.Progress - 200, middle & frame.Image.rect());
        columns.Source = rows.Source = 0;
    }
    StretchToDisplay(frame, source, columns, rows);
}

void PivotEffect(const TEffectFrame& frame, TEdge xEdge, TEdge yEdge)
{
    const double angle = (100 - frame.Progress) * std::numbers::pi / 200;
    RotateBitmap(frame, xEdge == TEdge::Near ? -1 : frame.W, yEdge == TEdge::Near ? -1 : frame.H,
        xEdge == yEdge ? angle : -angle);
}
