#include "controls/imageview/tools/BrushTool.h"

#include "controls/commands/Messages.h"
#include "controls/imageview/ImageView.h"
#include "controls/imageview/tools/ToolMarks.h"
#include "imaging/processing/engine/Proc.h"

#include <QKeyEvent>
#include <QPainter>

namespace {

std::pair<uint64_t, const uint8_t*> CurrentPixels(const TIEView& view)
{
    return { view.CurrentLayer().Id(), view.CurrentBitmap().Scanline(0) };
}

class TStrokeStep : public TIEUndoStep
{
public:
    TStrokeStep(TZidarUdView& view, const TIEBrushStroke& stroke)
        : fView(view)
        , fLayer(view.LayerId(view.CurrentLayer().Bitmap() ? view.LayersCurrent() : 0))
        , fChange(view.CurrentBitmap().Change)
        , fBounds(stroke.Bounds())
        , fTiles(stroke.SavedTiles())
    { }

    void Exchange() override
    {
        TIEBitmap* const bitmap = fView.LayerBitmap(fLayer);
        if (!bitmap)
            return;
        fTiles.Exchange(*bitmap);
        std::swap(fChange, bitmap->Change);
        if (bitmap == &fView.CurrentBitmap())
            fView.UpdatePixels(fBounds);
        else
            fView.Update();
    }

    std::unique_ptr<TIEUndoStep> Clone() const override { return std::make_unique<TStrokeStep>(*this); }
    std::vector<TIEBitmap*> Bitmaps() override { return { &fTiles.Column }; }

private:
    TZidarUdView& fView;
    uint64_t fLayer;
    TIEPictureChange fChange;
    QRect fBounds;
    TIESavedTiles fTiles;
};

} // namespace

TIEBrushTool::TIEBrushTool(TZidarUdView& view)
    : TIEMouseTool(view)
{
    Tip.Size = std::clamp(std::min(view.PageSize().width(), view.PageSize().height()) / 100 * 5, 20, 200);
}

bool TIEBrushTool::HasOwnBitmap() const
{
    return fStroke && fPaintedOn == CurrentPixels(fView);
}

TIEPointer TIEBrushTool::ChooseLayer(TIEPointer at)
{
    const double reach = Tip.Size / 2.0;
    if (fView.LayersCurrent() > 0
        && !QRectF(fView.BitmapRect()).adjusted(-reach, -reach, reach, reach).contains(at.Bitmap)) {
        fView.SetLayersCurrent(0);
        fLastPoint.reset();
        at.Bitmap = fView.ToBitmap(at.View);
    }
    return at;
}

bool TIEBrushTool::Press(const TIEPointer& pressed)
{
    const TIEPointer at = ChooseLayer(pressed);
    if (fView.CurrentBitmap().IsEmpty())
        return false;
    fStroke = MakeStroke(at);
    fPaintedOn = CurrentPixels(fView);
    if (fLastPoint && (at.Modifiers & Qt::ShiftModifier))
        LineTo(*fLastPoint);
    Drag(at);
    return true;
}

void TIEBrushTool::Drag(const TIEPointer& at)
{
    Hover(at);
    LineTo(at.Bitmap);
}

void TIEBrushTool::LineTo(QPointF point)
{
    if (!HasOwnBitmap())
        return;
    fLastPoint = point;
    try {
        fView.UpdatePixels(fStroke->LineTo(point));
    } catch (const std::exception&) {
        fView.CancelTool();
        RunGuarded(&fView, Caption(), [] { throw; });
    }
}

// The undo entry is made only now: the stroke begins without a delay, and one that is given up costs no other entry.
void TIEBrushTool::Release(const TIEPointer& at)
{
    Drag(at);
    const bool isValid = HasOwnBitmap();
    const std::unique_ptr<TIEBrushStroke> stroke = std::move(fStroke);
    if (!isValid)
        return;
    RunGuarded(&fView, Caption(), [&] {
        if (!stroke->HasChanged())
            return;
        try {
            if (fView.Proc().AutoUndo)
                fView.Proc().SaveUndoStep(
                    Caption(), ieuImage, ieopUnknown, std::make_unique<TStrokeStep>(fView, *stroke));
        } catch (...) {
            stroke->Exchange();
            fView.Update();
            throw;
        }
        fView.CurrentBitmap().Changed(stroke->Bounds());
        fView.ImageChange();
    });
}

void TIEBrushTool::Cancel()
{
    if (HasOwnBitmap()) {
        fStroke->Exchange();
        fView.UpdatePixels(fStroke->Bounds());
    }
    fStroke.reset();
    fPointer.reset();
}

void TIEBrushTool::Hover(const TIEPointer& at)
{
    fPointer = at.View;
    fView.viewport()->update();
}

void TIEBrushTool::Leave()
{
    fPointer.reset();
    fView.viewport()->update();
}

bool TIEBrushTool::WantsKey(const QKeyEvent& event) const
{
    return !fStroke && (event.key() == Qt::Key_BracketLeft || event.key() == Qt::Key_BracketRight);
}

void TIEBrushTool::Key(const QKeyEvent& event)
{
    const int step = std::max(Tip.Size / 8, 1);
    Tip.Size = std::clamp(Tip.Size + (event.key() == Qt::Key_BracketLeft ? -step : step), 1, TIEBrushTip::MaxSize);
    fView.viewport()->update();
}

std::optional<QPointF> TIEBrushTool::Pointer() const
{
    return fPointer ? std::optional(fView.ToBitmap(*fPointer)) : std::nullopt;
}

void TIEBrushTool::Paint(QPainter& painter) const
{
    if (const auto pointer = Pointer())
        PaintOutline(painter, *pointer, Qt::SolidLine);
}

void TIEBrushTool::PaintOutline(QPainter& painter, QPointF middle, Qt::PenStyle style) const
{
    QPainterPath circle;
    circle.addEllipse(middle, Tip.Size / 2.0, Tip.Size / 2.0);
    IEPaintOutline(painter, fView.BitmapToView().map(circle), style);
}
