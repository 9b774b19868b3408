#include "controls/imageview/tools/CloneTool.h"

#include "controls/imageview/ImageView.h"
#include "controls/imageview/tools/ToolMarks.h"
#include "imaging/processing/retouch/RevealingStroke.h"

TIECloneTool::TIECloneTool(TZidarUdView& view)
    : TIEBrushTool(view)
{
    Tip.Strength = 100;
}

void TIECloneTool::ForgetSource()
{
    fSourceLayer = 0;
    fOffset.reset();
}

bool TIECloneTool::HasSource() const
{
    return fSourceLayer == fView.CurrentLayer().Id();
}

bool TIECloneTool::Press(const TIEPointer& pressed)
{
    const TIEPointer at = ChooseLayer(pressed);
    if (HasSource() && !(at.Modifiers & (Qt::ControlModifier | Qt::AltModifier)))
        return TIEBrushTool::Press(at);
    fSourceLayer = fView.CurrentLayer().Id();
    fSource = at.Bitmap;
    fOffset.reset();
    Hover(at);
    return true;
}

void TIECloneTool::Release(const TIEPointer& at)
{
    TIEBrushTool::Release(at);
    if (!Aligned)
        fOffset.reset();
}

std::unique_ptr<TIEBrushStroke> TIECloneTool::MakeStroke(const TIEPointer& at)
{
    if (!fOffset || !Aligned)
        fOffset = (fSource - at.Bitmap).toPoint();
    return std::make_unique<TIECloneStroke>(fView.CurrentBitmap(), fView.SelectionMask(), Tip, *fOffset);
}

void TIECloneTool::Paint(QPainter& painter) const
{
    TIEBrushTool::Paint(painter);
    const std::optional<QPointF> pointer = Pointer();
    if (HasSource() && (pointer || !fOffset)) {
        const QPointF source = fOffset ? *pointer + *fOffset : fSource, shown = fView.BitmapToView().map(source);
        PaintOutline(painter, source, Qt::DashLine);
        QPainterPath cross;
        for (const QPointF arm : { QPointF(5, 0), QPointF(0, 5) })
            cross.addPolygon(QPolygonF({ shown - arm, shown + arm }));
        IEPaintOutline(painter, cross);
    } else if (pointer) {
        IEPaintHint(painter, fView.BitmapToView().map(*pointer), tr("Click where to copy from (later: Ctrl+click)"));
    }
}
