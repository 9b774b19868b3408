#include "controls/layers/tools/PointsLayerTool.h"

#include "controls/imageview/ImageView.h"
#include "controls/imageview/tools/ToolMarks.h"
#include "imaging/layers/AngleLayer.h"
#include "imaging/layers/LineLayer.h"
#include "imaging/layers/PolylineLayer.h"

#include <QKeyEvent>

// On whole pixels, as files and undo keep them.
QPointF TIEPointsLayerTool::Next(const TIEPointer& at) const
{
    return (at.Modifiers & Qt::ShiftModifier ? IESnappedToAngle(fPoints.back().ToQPointF(), at.Page) : at.Page)
        .toPoint();
}

void TIEPointsLayerTool::Begin(const TIEPointer& at)
{
    if (!fDraft) {
        MakeDraft(fKind, at);
        fPoints = { TDPoint::Of(QPointF(at.Page.toPoint())) };
    }
    Draw(at);
}

void TIEPointsLayerTool::Draw(const TIEPointer& at)
{
    TIEDPointArray points = fPoints;
    points.push_back(TDPoint::Of(Next(at)));
    Shape(std::move(points));
    ShowDraft();
}

void TIEPointsLayerTool::Hover(const TIEPointer& at)
{
    if (fDraft)
        TIEPointsLayerTool::Draw(at);
}

void TIEPointsLayerTool::AddPoint(const TIEPointer& at)
{
    if (IsFar(fPoints.back().ToQPointF(), Next(at)))
        fPoints.push_back(TDPoint::Of(Next(at)));
}

void TIEPointsLayerTool::End(const TIEPointer& at)
{
    AddPoint(at);
    if (fPoints.size() == fCount)
        Finish();
}

void TIEPointsLayerTool::Finish()
{
    if (fPoints.size() < std::max<size_t>(fCount, 2)) {
        Cancel();
        return;
    }
    Shape(fPoints);
    AddDraft();
}

bool TIEPointsLayerTool::DoubleClick(const TIEPointer& at)
{
    if (!fDraft) // its first click has finished a layer
        return true;
    if (fPoints.size() == 1) {
        Cancel();
        return TIENewLayerTool::DoubleClick(at);
    }
    if (fCount == 0)
        Finish();
    return true;
}

bool TIEPointsLayerTool::WantsKey(const QKeyEvent& event) const
{
    if (!fDraft)
        return TIENewLayerTool::WantsKey(event);
    return QList<int> { Qt::Key_Escape, Qt::Key_Return, Qt::Key_Enter, Qt::Key_Backspace, Qt::Key_Delete }.contains(
        event.key());
}

void TIEPointsLayerTool::Key(const QKeyEvent& event)
{
    if (!fDraft) {
        TIENewLayerTool::Key(event);
    } else if (event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter) {
        Finish();
    } else if (event.key() == Qt::Key_Escape || fPoints.size() == 1) {
        Cancel();
    } else {
        Shape(fPoints); // its last point is the loose end now
        fPoints.pop_back();
        ShowDraft();
    }
}

void TIELineLayerTool::Shape(TIEDPointArray points)
{
    static_cast<TIELineLayer&>(*fDraft).SetPoints(points[0], points[1]);
}

void TIEAngleLayerTool::Shape(TIEDPointArray points)
{
    static_cast<TIEAngleLayer&>(*fDraft).SetPoints(points[0], points[1], points.size() > 2 ? points[2] : points[0]);
}

uint32_t TIEPolylineLayerTool::Allowed() const
{
    return TIEPointsLayerTool::Allowed() | (IsFreehand() ? 0U : mlEditLayerPoints);
}

bool TIEPolylineLayerTool::IsFreehand() const
{
    return Editing().MouseInteractLayers() & mlDrawCreatePolylineLayers;
}

bool TIEPolylineLayerTool::Closes(const TIEPointer& at) const
{
    return fPoints.size() > 2 && QLineF(fPoints.front().ToQPointF(), at.Page).length() < OnPage(8);
}

void TIEPolylineLayerTool::Shape(TIEDPointArray points)
{
    static_cast<TIEPolylineLayer&>(*fDraft).SetPoints({ std::move(points) });
}

void TIEPolylineLayerTool::Draw(const TIEPointer& at)
{
    if (IsFreehand())
        AddPoint(at);
    TIEPointsLayerTool::Draw(at);
}

void TIEPolylineLayerTool::End(const TIEPointer& at)
{
    const bool closes = Closes(at);
    static_cast<TIEPolylineLayer&>(*fDraft).PolylineClosed = closes;
    if (!closes)
        AddPoint(at);
    if (closes || IsFreehand())
        Finish();
}

void TIEPolylineLayerTool::Paint(QPainter& painter) const
{
    TIEPointsLayerTool::Paint(painter);
    if (!fDraft || IsFreehand() || fPoints.size() < 2)
        return;
    QPainterPath ring;
    ring.addEllipse(fView.FromImage(fPoints.front().ToQPointF()), 6, 6);
    IEPaintOutline(painter, ring);
    const QPointF looseEnd = static_cast<const TIEPolylineLayer&>(*fDraft).Points().Points.back().ToQPointF();
    IEPaintHint(painter, fView.FromImage(looseEnd), tr("Double-click to end"));
}
