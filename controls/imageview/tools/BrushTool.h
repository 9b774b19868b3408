// What all brushes do with the mouse: a drag is one stroke and one undo entry, Shift joins it to the last one with a
// straight line, and "[" and "]" change the size.
#pragma once

#include "controls/imageview/tools/MouseTool.h"
#include "imaging/processing/retouch/BrushStroke.h"

class TIEBrushTool : public TIEMouseTool
{
public:
    explicit TIEBrushTool(TZidarUdView& view); // with a size that suits its image

    TIEBrushTip Tip;
    virtual QString Caption() const = 0;

    bool Press(const TIEPointer& at) override;
    void Drag(const TIEPointer& at) override;
    void Release(const TIEPointer& at) override;
    void Cancel() override;
    void Hover(const TIEPointer& at) override;
    void Leave() override;
    bool WantsKey(const QKeyEvent& event) const override;
    void Key(const QKeyEvent& event) override;
    std::optional<QCursor> Cursor(const TIEPointer&) const override { return Qt::CrossCursor; }
    void Paint(QPainter& painter) const override;
    bool ScrollsAtEdges() const override { return false; } // strokes run over the edge all the time

protected:
    virtual std::unique_ptr<TIEBrushStroke> MakeStroke(const TIEPointer& at) = 0;
    TIEPointer ChooseLayer(TIEPointer at); // beside the current layer the background is meant
    std::optional<QPointF> Pointer() const; // in the bitmap; none outside of the view
    void PaintOutline(QPainter& painter, QPointF middle, Qt::PenStyle style) const;

private:
    bool HasOwnBitmap() const;
    void LineTo(QPointF point);

    std::unique_ptr<TIEBrushStroke> fStroke;
    std::pair<uint64_t, const uint8_t*> fPaintedOn; // the layer and its pixels
    std::optional<QPointF> fPointer; // in the view
    std::optional<QPointF> fLastPoint;
};
