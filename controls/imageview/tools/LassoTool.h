// Selects what the pointer is led around.
#pragma once

#include "controls/imageview/tools/SelectionTool.h"

class TIELassoTool : public TIESelectionTool
{
public:
    explicit TIELassoTool(TZidarUdView& view)
        : TIESelectionTool(view, iecLasso)
    { }

    void Paint(QPainter& painter) const override
    {
        if (IsDrawing())
            PaintLine(painter, fPoints);
    }

protected:
    void BeginShape(const TIEPointer& at) override { fPoints = QPolygonF({ Inside(at.Bitmap) }); }
    void DragShape(const TIEPointer& at) override { fPoints << Inside(at.Bitmap); }
    void ReleaseShape(const TIEPointer&) override { SelectPolygon(WasDragged() ? fPoints : QPolygonF()); }

private:
    QPolygonF fPoints;
};
