// Layers that fill a dragged box. Shift makes it a square, Ctrl draws it from the middle.
#pragma once

#include "controls/layers/tools/NewLayerTool.h"

// Shapes, blank images and polylines. A mere click selects.
class TIEBoxLayerTool : public TIENewLayerTool
{
public:
    using TIENewLayerTool::TIENewLayerTool;
    void Paint(QPainter& painter) const override;

protected:
    virtual TIELayerKind Kind() const;
    void Begin(const TIEPointer& at) override;
    void Draw(const TIEPointer& at) override;
    void End(const TIEPointer& at) override;

    QPointF fCorner;
    TIEPointer fPointer;
};

// The typing begins at once. A click makes a box that follows its text, or edits the text that is there.
class TIETextLayerTool : public TIEBoxLayerTool
{
public:
    using TIEBoxLayerTool::TIEBoxLayerTool;

private:
    TIELayerKind Kind() const override { return ielkText; }
    void End(const TIEPointer& at) override;
};
