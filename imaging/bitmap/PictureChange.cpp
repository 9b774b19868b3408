#include "imaging/bitmap/PictureChange.h"

#include <cmath>

namespace {

bool TurnsOrMirrors(const QTransform& move)
{
    return move.type() >= QTransform::TxRotate || move.m11() < 0 || move.m22() < 0;
}

bool IsNear(const QRectF& a, const QRectF& b)
{
    constexpr double Rounding = 0.5;
    const auto isNear = [](double one, double other) { return std::abs(one - other) < Rounding; };
    return isNear(a.left(), b.left()) && isNear(a.top(), b.top()) && isNear(a.right(), b.right())
        && isNear(a.bottom(), b.bottom());
}

} // namespace

bool TIEPictureChange::KeepsPlaces() const
{
    return Move && Move->isIdentity() && Before == After && (Before.isEmpty() || Left == QRectF({}, Before));
}

void TIEPictureChange::Moved(const QTransform& move, QSize from, QSize to)
{
    if (Before.isEmpty()) {
        Before = from;
        Left = QRectF({}, from);
    } else if (After != from) {
        Move.reset();
    }
    After = to;
    Left = move.mapRect(Left) & QRectF({}, to);
    const bool keepsAll = qFuzzyCompare(std::abs(move.determinant()), 1)
        && (move.type() < QTransform::TxRotate || (qFuzzyIsNull(move.m11()) && qFuzzyIsNull(move.m22())))
        && move.mapRect(QRectF({}, from)).toAlignedRect() == QRect({}, to);
    Pixels |= !keepsAll;
    Turns *= move;
    if (Move)
        *Move *= move;
    IsTurned = Move ? TurnsOrMirrors(*Move) : IsTurned || TurnsOrMirrors(move);
}

bool TIEPictureChange::ShowsTheWhole() const
{
    return Move && (KeepsPlaces() || (!TurnsOrMirrors(*Move) && ShowsAll() && IsNear(Left, QRectF({}, After))));
}

bool TIEPictureChange::ShowsAll() const
{
    return Move && (KeepsPlaces() || IsNear(Left, Move->mapRect(QRectF({}, Before))));
}

std::optional<QRectF> TIEPictureChange::Now(const QRectF& area) const
{
    if (!Move || KeepsPlaces())
        return Move ? std::optional(area) : std::nullopt;
    const QRectF now = Move->mapRect(area);
    if (!Left.contains(now.center()))
        return {};
    return area.isEmpty() ? now : now & Left;
}

void TIEPictureChange::ChangedPart(const QRectF& area)
{
    Pixels = true;
    if (Move)
        Parts |= Move->inverted().mapRect(area);
}

void TIEPictureChange::Replaced()
{
    Pixels = IsTurned = IsAnother = true;
    Move.reset();
    Turns = {};
}
