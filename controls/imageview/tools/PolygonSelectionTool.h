// Each click sets a corner. A double click, Enter or a click on the first corner closes the polygon; Backspace takes
// the last corner back, Esc all of them.
#pragma once

#include "controls/imageview/tools/SelectionTool.h"

class TIEPolygonSelectionTool : public TIESelectionTool
{
public:
    explicit TIEPolygonSelectionTool(TZidarUdView& view)
        : TIESelectionTool(view, iecPolygon)
    { }

    bool DoubleClick(const TIEPointer& at) override;
    void Hover(const TIEPointer& at) override;
    bool WantsKey(const QKeyEvent& event) const override;
    void Key(const QKeyEvent& event) override;
    void Paint(QPainter& painter) const override;

protected:
    void BeginShape(const TIEPointer& at) override;
    void DragShape(const TIEPointer& at) override { fNext = Inside(at.Bitmap); }
    void ReleaseShape(const TIEPointer& at) override;

private:
    bool IsNextAt(QPointF corner) const;
    bool WouldClose() const { return fCorners.size() >= 3 && IsNextAt(fCorners.first()); }

    QPolygonF fCorners;
    QPointF fNext;
};
