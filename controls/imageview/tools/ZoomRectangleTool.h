// Dragging zooms into a rectangle, a click shows the whole image.
#pragma once

#include "controls/imageview/tools/MouseTool.h"

#include <QRect>

class TIEZoomRectangleTool : public TIEMouseTool
{
public:
    using TIEMouseTool::TIEMouseTool;

    bool Press(const TIEPointer& at) override;
    void Drag(const TIEPointer& at) override;
    void Release(const TIEPointer& at) override;
    void Cancel() override { fRect = {}; }
    bool DoubleClick(const TIEPointer&) override { return true; }
    std::optional<QCursor> Cursor(const TIEPointer& at) const override;
    void Paint(QPainter& painter) const override;

private:
    TIEPointer fPressed;
    QRect fRect; // of the page
};
