#include "imaging/processing/distort/Morph.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>

namespace {

constexpr double LengthExponent = 0.75, DistanceOffset = 0.001;

double Length(QPointF line)
{
    return std::sqrt(QPointF::dotProduct(line, line));
}

struct TFeature
{
    QPointF Start, Direction, UnitNormal;
    double Size;

    explicit TFeature(const QLineF& line)
        : Start(line.p1())
        , Direction(line.p2() - line.p1())
        , Size(Length(Direction))
    {
        if (Size > 0)
            UnitNormal = QPointF(-Direction.y(), Direction.x()) / Size;
    }
};

// A line where it is in the image, and where it has got to in this frame.
struct TFeaturePair
{
    TFeature Own, Moved;
    double Strength = std::pow(Moved.Size, LengthExponent);
};

std::vector<TFeaturePair> FeaturesAt(std::span<const QLine> own, std::span<const QLine> other, double share)
{
    const auto between = [share](QPointF from, QPointF to) { return from + (to - from) * share; };
    std::vector<TFeaturePair> pairs;
    for (size_t i = 0; i < std::min(own.size(), other.size()); ++i) {
        const TFeaturePair pair { TFeature(own[i]),
            TFeature({ between(own[i].p1(), other[i].p1()), between(own[i].p2(), other[i].p2()) }) };
        if (pair.Own.Size > 0 && pair.Moved.Size > 0)
            pairs.push_back(pair);
    }
    return pairs;
}

QPointF SourceOf(QPointF pixel, const std::vector<TFeaturePair>& pairs)
{
    QPointF shift;
    double weights = 0;
    for (const auto& [own, moved, strength] : pairs) {
        const QPointF fromStart = pixel - moved.Start;
        const double along = QPointF::dotProduct(fromStart, moved.Direction) / (moved.Size * moved.Size);
        const double aside = QPointF::dotProduct(fromStart, moved.UnitNormal);
        const double distance = along <= 0 ? Length(fromStart)
            : along >= 1                   ? Length(fromStart - moved.Direction)
                                           : std::abs(aside);
        const double root = strength / (DistanceOffset + distance), weight = root * root;
        shift += (own.Start + along * own.Direction + aside * own.UnitNormal - pixel) * weight;
        weights += weight;
    }
    return weights > 0 ? pixel + shift * (1 / weights) : pixel;
}

} // namespace

void IEMorphWarp(const TIEBitmap& bitmap, std::span<const QLine> ownLines, std::span<const QLine> otherLines,
    std::vector<TIEBitmap>& frames, int framesCount)
{
    if (!bitmap.CheckFormat_Exception(ie24RGB, 6060099))
        return;
    const auto nearest = [](double place, int size) { return std::clamp(IETrunc(place + 0.5), 0, size - 1); };
    for (int step = 1; step < framesCount; ++step) {
        const std::vector<TFeaturePair> pairs = FeaturesAt(ownLines, otherLines, double(step) / framesCount);
        TIEBitmap frame = IEWorkBitmapLike(bitmap, bitmap.Width(), bitmap.Height());
        IEForRows(TIEArea::Of(frame), {}, [&](int y) {
            for (int x = 0; x < frame.Width(); ++x) {
                const QPointF from = SourceOf(QPointF(x, y), pairs);
                frame.Scanline<TRGB>(y)[x] =
                    bitmap.Scanline<TRGB>(nearest(from.y(), bitmap.Height()))[nearest(from.x(), bitmap.Width())];
            }
        });
        frames.push_back(std::move(frame));
    }
}
