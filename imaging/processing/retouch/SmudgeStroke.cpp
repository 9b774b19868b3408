#include "imaging/processing/retouch/SmudgeStroke.h"

// In even steps, so that the result doesn't depend on how fast the mouse moves.
QRect TIESmudgeStroke::Paint(const QLineF& way)
{
    constexpr double StepsPerDiameter = 20;
    const double step = std::max(fTip.Size / StepsPerDiameter, 1.0);
    fFinger = fFinger.value_or(way.p1().toPoint());
    QRect painted;
    for (QLineF rest(*fFinger, way.p2()); rest.length() >= step; rest.setP1(*fFinger))
        painted |= Push(rest.pointAt(step / rest.length()).toPoint());
    return painted;
}

QRect TIESmudgeStroke::Push(QPoint to)
{
    const QPoint by = to - *std::exchange(fFinger, to);
    const QLineF dot(to, to);
    const QRect area = Reach(dot) & ImageRect().translated(by);
    if (area.isEmpty())
        return {};
    TIEBitmap patch = Present(area);
    IEMixPatch(patch, Present(area.translated(-by)), {}, Cover(dot, area, 10 + fTip.Strength * 9 / 10));
    Put(patch, area.topLeft());
    return area;
}
