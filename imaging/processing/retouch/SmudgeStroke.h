// Drags the colours along, as a finger does in wet paint.
#pragma once

#include "imaging/processing/retouch/BrushStroke.h"

class TIESmudgeStroke : public TIEBrushStroke
{
public:
    using TIEBrushStroke::TIEBrushStroke;

private:
    QRect Paint(const QLineF& way) override;
    QRect Push(QPoint to);

    std::optional<QPoint> fFinger;
};
