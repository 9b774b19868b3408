#include "imaging/bitmap/PictureChange.h"

#include <QRectF>

#include <cmath>

void TIEPictureChange::Moved(const QTransform& move, QSize from, QSize to)
{
    if (Before.isEmpty())
        Before = from;
    const bool keepsAll = qFuzzyCompare(std::abs(move.determinant()), 1)
        && (move.type() < QTransform::TxRotate || (qFuzzyIsNull(move.m11()) && qFuzzyIsNull(move.m22())))
        && move.mapRect(QRectF({}, from)).toAlignedRect() == QRect({}, to);
    Pixels |= !keepsAll;
    Move *= move;
    const bool turns = Move.type() >= QTransform::TxRotate || Move.m11() < 0 || Move.m22() < 0;
    IsTurned = turns || (IsTurned && Places);
}

bool TIEPictureChange::ShowsTheWhole(QSize size) const
{
    constexpr double Rounding = 0.5;
    const QRectF now = Move.mapRect(QRectF({}, Before));
    const auto isNear = [](double a, double b) { return std::abs(a - b) < Rounding; };
    return !Places && !IsTurned && Move.type() <= QTransform::TxScale
        && (Before.isEmpty()
            || (isNear(now.left(), 0) && isNear(now.top(), 0) && isNear(now.right(), size.width())
                && isNear(now.bottom(), size.height())));
}

std::optional<QRectF> TIEPictureChange::Now(const QRectF& area, QSize size) const
{
    const QRectF now = Move.mapRect(area), picture({}, size);
    if (Places || !picture.contains(now.center()))
        return {};
    return area.isNull() ? now : now & picture;
}

void TIEPictureChange::Replaced()
{
    Pixels = Places = IsTurned = true;
}
