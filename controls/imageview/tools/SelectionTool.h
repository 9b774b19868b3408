// What the tools that draw a selection share: Shift adds to the present one, dragging that moves it, a click removes
// it. The mask is made when the shape is finished; until then there is only a line on the screen.
#pragma once

#include "controls/imageview/tools/Cursors.h"
#include "controls/imageview/tools/MouseTool.h"

#include <QPolygonF>

class TIESelectionTool : public TIEMouseTool
{
public:
    bool Press(const TIEPointer& at) override;
    void Drag(const TIEPointer& at) override;
    void Release(const TIEPointer& at) override;
    void Cancel() override;
    std::optional<QCursor> Cursor(const TIEPointer& at) const override;

protected:
    TIESelectionTool(TZidarUdView& view, TIEToolCursor cursor)
        : TIEMouseTool(view)
        , fCursor(cursor)
    { }

    virtual void BeginShape(const TIEPointer& at) = 0;
    virtual void DragShape(const TIEPointer& at) = 0;
    virtual void ReleaseShape(const TIEPointer& at) = 0; // calls EndShape, unless more presses belong to it
    virtual bool WouldMove(const TIEPointer& at) const;

    bool IsDrawing() const { return fState == Drawing; }
    bool Adds() const { return fAdds; }
    bool WasDragged() const { return fWasDragged; } // since the last press
    void EndShape();
    QPointF Inside(QPointF point) const; // the nearest one of the bitmap
    void SelectPolygon(const QPolygonF& corners); // and ends the shape
    void PaintLine(QPainter& painter, const QPolygonF& points) const; // of the bitmap

private:
    QPoint MovedBy(const TIEPointer& at) const;

    enum : uint8_t { Idle, Drawing, Moving } fState = Idle;
    TIEToolCursor fCursor;
    TIEPointer fPressed;
    bool fAdds = false;
    bool fWasDragged = false;
};
