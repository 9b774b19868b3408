#include "controls/layers/tools/NewLayerTool.h"

#include "controls/commands/Messages.h"
#include "controls/imageview/ImageView.h"
#include "imaging/layers/AngleLayer.h"
#include "imaging/layers/LineLayer.h"
#include "imaging/layers/ShapeLayer.h"
#include "imaging/layers/TextLayer.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <QPainter>

namespace {

bool IsDarkAt(const TIEBitmap& image, QPoint at)
{
    constexpr int Dark = 64;
    if (!QRect(0, 0, image.Width(), image.Height()).contains(at))
        return false;
    const TIEBitmap* const alpha = image.AlphaChannelOpt();
    const TRGB color = image.GetPixels(at.x(), at.y());
    return qGray(color.r, color.g, color.b) < Dark && (!alpha || alpha->Scanline(at.y())[at.x()] > 127);
}

// Mostly, where a text that begins here has its first letters. One pixel of a photo says little.
bool IsDarkBehind(const TIEBitmap& image, QPoint corner, int lineHeight)
{
    constexpr int Columns = 12, Rows = 4;
    int dark = 0;
    for (int row = 0; row < Rows; ++row)
        for (int column = 0; column < Columns; ++column)
            dark += IsDarkAt(image, corner + QPoint(column, row) * lineHeight / Rows);
    return dark > Columns * Rows / 2;
}

} // namespace

uint32_t TIENewLayerTool::Allowed() const
{
    return TIELayerTool::Allowed() | mlMoveLayers | mlResizeLayers | mlRotateLayers;
}

bool TIENewLayerTool::Press(const TIEPointer& at)
{
    if (const auto grip = fDraft ? std::nullopt : GripAt(at))
        Hold(*grip, at);
    else
        Begin(at);
    return true;
}

void TIENewLayerTool::Drag(const TIEPointer& at)
{
    if (IsChanging())
        TIELayerTool::Drag(at);
    else if (fDraft)
        Draw(at);
}

void TIENewLayerTool::Release(const TIEPointer& at)
{
    if (IsChanging())
        TIELayerTool::Release(at);
    else if (fDraft)
        End(at);
}

void TIENewLayerTool::Cancel()
{
    TIELayerTool::Cancel();
    DropDraft();
}

std::optional<QCursor> TIENewLayerTool::Cursor(const TIEPointer& at) const
{
    return IsChanging() || (!fDraft && GripAt(at)) ? TIELayerTool::Cursor(at) : Qt::CrossCursor;
}

void TIENewLayerTool::Paint(QPainter& painter) const
{
    if (!fDraft) {
        TIELayerTool::Paint(painter);
        return;
    }
    painter.save();
    painter.setTransform(fView.PageToView(), true);
    fDraft->Draw(painter);
    painter.restore();
}

void TIENewLayerTool::MakeDraft(TIELayerKind kind, const TIEPointer& at)
{
    const auto visible = [this](int inView) { return std::max(inView, qRound(OnPage(inView))); };
    fDraft = TIELayer::Make(kind);
    if (int& width = IEOutlineWidth(*fDraft); width > 0)
        width = visible(width);
    const TColor ink = IsDarkBehind(fView.BackgroundBitmap(), at.Page.toPoint(), visible(24)) ? clWhite : clBlack;
    if (kind == ielkLine || kind == ielkPolyline || kind == ielkAngle)
        IEOutlineColor(*fDraft) = ink;
    if (auto* shape = dynamic_cast<TIEShapeLayer*>(fDraft.get()))
        shape->Shape = Editing().Options.DefaultLayerShape;
    if (auto* line = dynamic_cast<TIELineLayer*>(fDraft.get())) {
        line->ShapeSize = visible(line->ShapeSize);
        line->Font.Height = -visible(16);
    }
    if (auto* angle = dynamic_cast<TIEAngleLayer*>(fDraft.get())) {
        angle->Font.Height = -visible(16);
        angle->Font.Color = ink;
    }
    if (auto* text = dynamic_cast<TIETextLayer*>(fDraft.get())) {
        text->Font.Height = -visible(24);
        text->Font.Color = ink;
        text->Text = Editing().Options.DefaultLayerText;
    }
}

void TIENewLayerTool::ShowDraft()
{
    fView.viewport()->update();
    Editing().Notify(-1, ielCreating);
    Q_EMIT Editing().Drawing(fDraft->Rect().toRect());
}

void TIENewLayerTool::DropDraft()
{
    if (std::exchange(fDraft, nullptr))
        Q_EMIT Editing().Drawing(fView.Layer(fView.LayersCurrent()).Rect().toRect());
    fView.viewport()->update();
}

int TIENewLayerTool::AddDraft()
{
    int index = -1;
    std::unique_ptr<TIELayer> layer = std::move(fDraft);
    RunGuarded(&fView, tr("New Layer"), [&] {
        if (TIEBitmap* bitmap = layer->Bitmap())
            IECheckMemory(bitmap->Allocate(layer->Width(), layer->Height(), ie24RGB, clWhite));
        index = Editing().Add(std::move(layer));
    });
    fView.viewport()->update();
    return index;
}
