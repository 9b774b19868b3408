// Where a layer can be taken with the mouse, and what dragging there does to it. Places are on the page, unless they
// are said to be in the view.
#pragma once

#include "imaging/layers/Layer.h"

#include <QPainterPath>

struct TIELayerGrip
{
    enum TKind : uint8_t { Body, Edge, Turn, Point };
    TKind Kind = Body;
    QPointF InView = {};
    QPoint Side = {}; // of an edge or corner: -1, 0 or 1 from the middle, before the layer is turned
    size_t Index = 0; // of a point
};

// Those that `interact`, a set of TIEMouseInteractLayers, allows; the one to prefer comes first.
std::vector<TIELayerGrip> IELayerGrips(const TIELayer& layer, const QTransform& pageToView, uint32_t interact);
QPainterPath IELayerBox(const TIELayer& layer, const QTransform& pageToView);
bool IELayerContains(const TIELayer& layer, QPointF point, double tolerance);

// The rectangle that it has when that side is dragged, in fractions of the present one.
QRectF IEDraggedShare(const TIELayer& layer, QPoint side, QPointF by, bool keepAspect, bool aboutMiddle);
void IEResizeLayer(TIELayer& layer, const QRectF& share);
QPointF IELayerPivot(const TIELayer& layer);
void IEMoveLayerPoint(TIELayer& layer, size_t index, QPointF by, bool snap);

constexpr double IEAngleStep = 15; // with Shift
QPointF IESnappedToAngle(QPointF from, QPointF to);
