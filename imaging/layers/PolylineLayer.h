// A chain of lines or curves, drawn with the border's pen and filled.
#pragma once

#include "imaging/drawing/Points.h"
#include "imaging/layers/Layer.h"

struct TIEDPointsList
{
    TIEDPointArray Points; // may hold break markers
    std::vector<TIEPointFormat> Formats = {}; // one for each point, or none for straight lines
    bool operator==(const TIEDPointsList&) const = default;
};

TIEDPointsList IETransformed(TIEDPointsList list, const QTransform& transform); // with its curves and arcs
TIEDPointsList IEPointsListOf(const QPainterPath& outline);

struct TIEPolylineLayerContent
{
    bool PolylineClosed = false; // with formats, these tell
    bool AutoSize = true; // only kept: the rectangle always is that of the outline
    TIEGPPenStyle LineStyle = iepsSolid;
    int AutoCurving = 0; // percent by which corners are rounded

    TIEDPointsList UnplacedPoints; // fitted into the layer's rectangle
    bool operator==(const TIEPolylineLayerContent&) const = default;
};

class TIEPolylineLayer : public TIELayerWith<TIEPolylineLayer, TIEPolylineLayerContent>
{
public:
    TIEPolylineLayer();

    TIEDPointsList Points() const; // on the page, before the layer is turned
    void SetPoints(TIEDPointsList points); // and with them its rectangle
    void AddPoint(TDPoint point);
    void FixRotation(); // puts flip and rotation into the points
    QPainterPath Path() const; // of Points()

    TIEPen BorderPen(double zoom = 1) const override;
    QRectF ContentBounds(double zoom = 1) const override;
    double PreferredAspectRatio() const override;

protected:
    void DrawContent(TIECanvas& canvas, const TIELayerScene& scene) const override;
};
