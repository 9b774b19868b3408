// Rectangles and ellipses: dragged open, changed by their grips, in the view's locked aspect where it has one.
#pragma once

#include "controls/imageview/ImageView.h"
#include "controls/imageview/tools/SelectionTool.h"

class TIEBoxSelectionTool : public TIESelectionTool
{
public:
    std::optional<QCursor> Cursor(const TIEPointer& at) const override;
    void Paint(QPainter& painter) const override;

protected:
    TIEBoxSelectionTool(TZidarUdView& view, TIESelectionShape shape)
        : TIESelectionTool(view, shape == iessEllipse ? iecEllipse : iecRectangle)
        , fOwnShape(shape)
    { }

    void BeginShape(const TIEPointer& at) override;
    void DragShape(const TIEPointer& at) override;
    void ReleaseShape(const TIEPointer& at) override;
    bool WouldMove(const TIEPointer& at) const override;

private:
    // A grip is named by its way from the box's middle: (-1, -1) is the top left one.
    std::vector<QPoint> Grips() const;
    std::optional<QPoint> GripAt(const TIEPointer& at) const;
    void PaintGrips(QPainter& painter, const QRectF& box) const;
    void PaintSize(QPainter& painter) const;

    TIESelectionShape fOwnShape;
    TIESelectionShape fShape = iessNone; // of what is dragged
    std::optional<QPoint> fGrip;
    QPointF fAnchor; // the corner that stays
    QPointF fGrabbed; // from the pointer to the corner that follows it
    QRect fBox;
};

class TIERectangleSelectionTool : public TIEBoxSelectionTool
{
public:
    explicit TIERectangleSelectionTool(TZidarUdView& view)
        : TIEBoxSelectionTool(view, iessRectangle)
    { }
};

class TIEEllipseSelectionTool : public TIEBoxSelectionTool
{
public:
    explicit TIEEllipseSelectionTool(TZidarUdView& view)
        : TIEBoxSelectionTool(view, iessEllipse)
    { }
};
