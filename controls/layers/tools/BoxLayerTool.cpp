#include "controls/layers/tools/BoxLayerTool.h"

#include "controls/imageview/ImageView.h"
#include "controls/imageview/tools/ToolMarks.h"
#include "imaging/layers/TextLayer.h"

#include <cmath>

TIELayerKind TIEBoxLayerTool::Kind() const
{
    return Allowed() & mlCreateShapeLayers ? ielkShape : Allowed() & mlCreateImageLayers ? ielkImage : ielkPolyline;
}

void TIEBoxLayerTool::Begin(const TIEPointer& at)
{
    MakeDraft(Kind(), at);
    fCorner = at.Page;
    Draw(at);
}

void TIEBoxLayerTool::Draw(const TIEPointer& at)
{
    const QPointF corner = fCorner.toPoint();
    QPointF extent = at.Page.toPoint() - corner;
    if (at.Modifiers & Qt::ShiftModifier) {
        const double side = std::max(std::abs(extent.x()), std::abs(extent.y()));
        extent = { std::copysign(side, extent.x()), std::copysign(side, extent.y()) };
    }
    const QRectF box =
        QRectF(at.Modifiers & Qt::ControlModifier ? corner - extent : corner, corner + extent).normalized();
    fDraft->SetRect({ box.topLeft(), box.size().expandedTo({ 1, 1 }) });
    fPointer = at;
    ShowDraft();
}

void TIEBoxLayerTool::End(const TIEPointer& at)
{
    Draw(at);
    if (IsFar(fCorner, at.Page)) {
        AddDraft();
    } else {
        DropDraft();
        SelectOnly(LayerAt(at.Page));
    }
}

void TIEBoxLayerTool::Paint(QPainter& painter) const
{
    TIENewLayerTool::Paint(painter);
    if (!fDraft || !IsFar(fCorner, fPointer.Page))
        return;
    IEPaintOutline(painter, IELayerBox(*fDraft, fView.PageToView()), Qt::DashLine);
    IEPaintHint(painter, fPointer.View, QStringLiteral("%1 x %2").arg(fDraft->Width()).arg(fDraft->Height()));
}

void TIETextLayerTool::End(const TIEPointer& at)
{
    Draw(at);
    auto& text = static_cast<TIETextLayer&>(*fDraft);
    text.AutoSize = !IsFar(fCorner, at.Page);
    text.ResizedHeight = std::max(text.ResizedHeight, std::ceil(1.3 * std::abs(text.Font.Height)));
    int index = text.AutoSize ? LayerAt(at.Page) : -1;
    if (index >= 0 && fView.Layer(index).Kind() == ielkText) {
        DropDraft();
        SelectOnly(index);
    } else {
        index = AddDraft();
    }
    if (index >= 0)
        Editing().EditText(index);
}
