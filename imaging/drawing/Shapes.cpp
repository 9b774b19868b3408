#include "imaging/drawing/Shapes.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/drawing/shapes/Catalogue.h"

#include <QTransform>

using namespace IEShapes;

namespace {

constexpr size_t MaxIntPoints = 5000;

int WithinOneTurn(int angle)
{
    return (angle % 360 + 360) % 360;
}

double RatioOf(double width, double height)
{
    return width > 0 && height > 0 ? width / height : 1;
}

void Mirror(TIEDPointArray& points, int mirrors)
{
    if (mirrors & FlipX)
        IETransformPoints(points, { -1, 0, 0, 1, 1, 0 });
    if (mirrors & FlipY)
        IETransformPoints(points, { 1, 0, 0, -1, 0, 1 });
    if (mirrors & Swap)
        IETransformPoints(points, { 0, 1, 1, 0, 0, 0 });
}

// A negative coordinate keeps its distance from the nearer border when its axis is the longer one.
double Anchored(double value, double shorterByThis)
{
    const double shrink = value < 0 ? std::min(shorterByThis, 1.0) : 1;
    return value < -0.5 ? 1 - (1 + value) * shrink : std::abs(value) * shrink;
}

// In the generator's own space, turned as far as mirroring can do it.
TIEDPointArray UnitOutline(TIEShape shape, int angle, int modifier, double roundRatio, double boxRatio)
{
    const TEntry* entry = Find(shape);
    if (!entry)
        throw EIEException("Unexpected Shape:" + std::to_string(shape));
    const int turn = angle == 90 ? FlipY | Swap : angle == 180 ? FlipX | FlipY : angle == 270 ? FlipX | Swap : 0;
    if ((entry->Mirrors ^ turn) & Swap) {
        roundRatio = 1 / roundRatio;
        boxRatio = 1 / boxRatio;
    }
    TIEDPointArray points =
        entry->Generate({ shape, modifier, std::min(1 / roundRatio, 1.0), std::min(roundRatio, 1.0) });
    if (shape == iesNamePlate)
        for (TDPoint& point : points)
            point = { Anchored(point.X, 1 / boxRatio), Anchored(point.Y, boxRatio) };
    Mirror(points, entry->Mirrors);
    Mirror(points, turn);
    return points;
}

bool IsLightning(TIEShape shape)
{
    return shape == iesLightningLeft || shape == iesLightningRight;
}

double TurnedRatio(double ratio, int angle)
{
    if (ratio == 0)
        return 1;
    const QRectF box = QTransform().rotate(WithinOneTurn(angle)).mapRect(QRectF(0, 0, ratio, 1));
    return box.width() / box.height();
}

} // namespace

QString IEShapeToStr(TIEShape shape)
{
    const TEntry* entry = Find(shape);
    return entry ? entry->Name : "";
}

double IEShapePreferredAspectRatio(TIEShape shape)
{
    const TEntry* entry = Find(shape);
    return entry ? entry->Ratio : 0;
}

TIEDPointArray IEGetShapePoints(TIEShape shape, int left, int top, int width, int height, int angle, bool keepAspect,
    int shapeModifier, double aspectRatio)
{
    angle = WithinOneTurn(angle);
    const double roundRatio = aspectRatio > 0 && aspectRatio != 1 ? aspectRatio : RatioOf(width, height);
    if (IsLightning(shape) && height < width) {
        left += (width - height) / 2;
        width = height;
    }
    const QRectF box(left, top, width - 1.0, height - 1.0);
    TIEDPointArray points = UnitOutline(shape, angle, shapeModifier, roundRatio, RatioOf(box.width(), box.height()));
    const bool isSlanted = angle % 90 != 0;
    if (isSlanted)
        IERotatePoints(points, angle, box.center());
    IEFitPoints(points, box, isSlanted && keepAspect);
    return points;
}

std::vector<QPoint> IEGetShapeIntPoints(TIEShape shape, int left, int top, int width, int height, int angle,
    bool keepAspect, int shapeModifier, double aspectRatio)
{
    const TIEDPointArray points =
        IEGetShapePoints(shape, left, top, width, height, angle, keepAspect, shapeModifier, aspectRatio);
    if (points.size() > MaxIntPoints)
        throw EIEException("Maximum point count exceeded");
    std::vector<QPoint> rounded;
    rounded.reserve(points.size());
    for (const TDPoint point : points)
        rounded.emplace_back(IERound(point.X), IERound(point.Y));
    return rounded;
}

QPainterPath IEShapePath(TIEShape shape, const QRectF& box, int shapeModifier, int curving)
{
    if (shape == iesEllipse) {
        QPainterPath path;
        path.addEllipse(box);
        return path;
    }
    const double ratio = RatioOf(box.width(), box.height());
    const double margin = IsLightning(shape) && ratio > 1 ? (box.width() - box.height()) / 2 : 0;
    TIEDPointArray points = UnitOutline(shape, 0, shapeModifier, ratio, ratio);
    IEFitPoints(points, box.adjusted(margin, 0, -margin, 0));
    return IECurvedPathOf(points, true, curving);
}

QRectF IEShapeTextArea(TIEShape shape)
{
    if (shape == iesRectangle || shape == iesRoundRect)
        return { 0, 0, 1, 1 };
    if (shape >= iesSpeechBubbleLeftInShort && shape <= iesSpeechBubbleRightOutShort)
        return { 0.1, 0.05, 0.8, 0.5 };
    if (shape >= iesSpeechBubbleLeftInLong && shape <= iesSpeechBubbleRightOutLong)
        return { 0, 0, 1, 0.5 };
    if (shape == iesThoughtBubbleLeft || shape == iesThoughtBubbleRight)
        return { 0.15, 0.15, 0.7, 0.5 };
    return { 0.15, 0.15, 0.7, 0.7 };
}

void IEAdjustRectToShapeAspect(QRect& rect, TIEShape shape, TIEShapeAspectMode mode, int angle)
{
    const double ratio = IEShapePreferredAspectRatio(shape);
    if (mode != iesaAlways && (mode != iesaWherePreferred || ratio == 0))
        return;
    const QSize size = QSize(IERound(TurnedRatio(ratio, angle) * 1000), 1000).scaled(rect.size(), Qt::KeepAspectRatio);
    rect = { rect.topLeft() + QPoint((rect.width() - size.width()) / 2, (rect.height() - size.height()) / 2), size };
}

QRegion IECreateShapeRegion(TIEShape shape, int left, int top, int width, int height, TIEShapeAspectMode aspectMode,
    int angle, int shapeModifier)
{
    return IECreateShapeRegionRect(shape, { left, top, width, height }, aspectMode, angle, shapeModifier);
}

QRegion IECreateShapeRegionRect(
    TIEShape shape, const QRect& rect, TIEShapeAspectMode aspectMode, int angle, int shapeModifier)
{
    angle = WithinOneTurn(360 - angle % 360);
    QRect box = rect;
    IEAdjustRectToShapeAspect(box, shape, aspectMode, angle);
    if (shape == iesEllipse)
        return { box, QRegion::Ellipse };
    if (shape == iesRectangle && angle % 90 == 0)
        return box;
    TIEDPointArray points;
    for (const QPoint point :
        IEGetShapeIntPoints(shape, box.x(), box.y(), box.width(), box.height(), angle, false, shapeModifier))
        points.push_back(TDPoint::Of(point));
    return { IEPathOf(points, true).toFillPolygon().toPolygon(), Qt::WindingFill };
}
