// The clone brush. The first click, and every one with Ctrl or Alt, chooses where it copies from.
#pragma once

#include "controls/imageview/tools/BrushTool.h"

class TIECloneTool : public TIEBrushTool
{
public:
    explicit TIECloneTool(TZidarUdView& view);

    bool Aligned = true; // the source moves on from stroke to stroke; else each begins at the chosen place
    void ForgetSource();
    QString Caption() const override { return QStringLiteral("Clone"); }

    bool Press(const TIEPointer& at) override;
    void Release(const TIEPointer& at) override;
    void Paint(QPainter& painter) const override;

private:
    std::unique_ptr<TIEBrushStroke> MakeStroke(const TIEPointer& at) override;
    bool HasSource() const;

    uint64_t fSourceLayer = 0;
    QPointF fSource; // in its bitmap
    std::optional<QPoint> fOffset; // from the brush to the source
};
