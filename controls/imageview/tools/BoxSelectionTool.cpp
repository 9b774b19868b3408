#include "controls/imageview/tools/BoxSelectionTool.h"

#include <QPainter>
#include <QPainterPath>

namespace {

QPointF PlaceOf(QPoint grip, const QRectF& box)
{
    return box.center() + QPointF(grip.x() * box.width(), grip.y() * box.height()) / 2;
}

// From `anchor` toward `corner`, inside of `all`. A side's grip leaves the other extent as it is, or to the aspect.
QRect BoxBetween(QPointF anchor, QPointF corner, QPoint grip, QSize before, double aspect, QSize all)
{
    const bool left = grip.x() != 0 && corner.x() < anchor.x(), up = grip.y() != 0 && corner.y() < anchor.y();
    QSizeF size(grip.x() ? std::abs(corner.x() - anchor.x()) : before.width(),
        grip.y() ? std::abs(corner.y() - anchor.y()) : before.height());
    if (aspect > 0) {
        const QSizeF room(left ? anchor.x() : all.width() - anchor.x(), up ? anchor.y() : all.height() - anchor.y());
        const double asked = std::max(grip.x() ? size.width() : 0, grip.y() ? size.height() * aspect : 0);
        const double width = std::min({ asked, room.width(), room.height() * aspect });
        size = { width, width / aspect };
    }
    const QSize whole = size.toSize();
    return { anchor.toPoint() - QPoint(left ? whole.width() : 0, up ? whole.height() : 0), whole };
}

} // namespace

std::vector<QPoint> TIEBoxSelectionTool::Grips() const
{
    std::vector<QPoint> grips = { { 1, 1 }, { -1, 1 }, { 1, -1 }, { -1, -1 } };
    if (fView.SelectionStyle().ExtendedGrips)
        grips.insert(grips.end(), { { 1, 0 }, { 0, 1 }, { -1, 0 }, { 0, -1 } });
    return grips;
}

std::optional<QPoint> TIEBoxSelectionTool::GripAt(const TIEPointer& at) const
{
    if (fView.SelectionShape() < iessRectangle || !fView.VisibleSelection() || (at.Modifiers & Qt::ShiftModifier))
        return {};
    const auto distance = [&](QPoint grip) {
        const QPointF way = fView.BitmapToView().map(PlaceOf(grip, fView.SelectionMask().Bounds())) - at.View;
        return std::max(std::abs(way.x()), std::abs(way.y()));
    };
    const QPoint nearest = std::ranges::min(Grips(), {}, distance);
    return distance(nearest) <= std::max(fView.SelectionStyle().GripSize, 4) + 1 ? std::optional(nearest)
                                                                                 : std::nullopt;
}

bool TIEBoxSelectionTool::WouldMove(const TIEPointer& at) const
{
    return !GripAt(at) && TIESelectionTool::WouldMove(at);
}

void TIEBoxSelectionTool::BeginShape(const TIEPointer& at)
{
    fGrip = GripAt(at);
    fShape = fGrip ? fView.SelectionShape() : fOwnShape;
    fBox = fGrip ? fView.SelectionMask().Bounds() : QRect();
    fAnchor = fGrip ? PlaceOf({ fGrip->x() < 0 ? 1 : -1, fGrip->y() < 0 ? 1 : -1 }, fBox) : Inside(at.Bitmap).toPoint();
    fGrabbed = fGrip ? PlaceOf(*fGrip, fBox) - at.Bitmap : QPointF();
}

void TIEBoxSelectionTool::DragShape(const TIEPointer& at)
{
    if (WasDragged())
        fBox = BoxBetween(fAnchor, Inside(at.Bitmap + fGrabbed), fGrip.value_or(QPoint(1, 1)), fBox.size(),
            fView.SelectionLockAspectRatio, fView.BitmapRect().size());
}

void TIEBoxSelectionTool::ReleaseShape(const TIEPointer&)
{
    EndShape();
    if (!Adds())
        fView.SelectBox(fBox, fShape);
    else if (!fBox.isEmpty())
        fView.ChangeSelection(true, [this](TIEMask& mask) {
            fShape == iessEllipse ? mask.DrawEllipse(fBox, 255) : mask.DrawRectangle(fBox, 255);
        });
}

std::optional<QCursor> TIEBoxSelectionTool::Cursor(const TIEPointer& at) const
{
    const std::optional<QPoint> grip = IsDrawing() ? fGrip : GripAt(at);
    if (!grip)
        return TIESelectionTool::Cursor(at);
    if (grip->x() == 0 || grip->y() == 0)
        return grip->x() ? Qt::SizeHorCursor : Qt::SizeVerCursor;
    return grip->x() == grip->y() ? Qt::SizeFDiagCursor : Qt::SizeBDiagCursor;
}

void TIEBoxSelectionTool::Paint(QPainter& painter) const
{
    if (!IsDrawing()) {
        if (fView.SelectionShape() >= iessRectangle && fView.VisibleSelection())
            PaintGrips(painter, fView.SelectionMask().Bounds().translated(fView.SelectionOffset()));
        return;
    }
    if (fBox.isEmpty())
        return;
    QPainterPath path;
    fShape == iessEllipse ? path.addEllipse(fBox) : path.addRect(fBox);
    path = fView.BitmapToView().map(path);
    if (!Adds())
        fView.SelectionOutline().DimAround(painter, path, fView.PageToView().mapRect(QRectF({}, fView.PageSize())));
    fView.SelectionOutline().PaintLine(painter, path);
    if (fGrip)
        PaintGrips(painter, fBox);
    PaintSize(painter);
}

void TIEBoxSelectionTool::PaintGrips(QPainter& painter, const QRectF& box) const
{
    const TIESelectionStyle& style = fView.SelectionStyle();
    const int reach = std::max(style.GripSize - 1, 1);
    painter.setPen(IEScreenColor(style.GripBorder));
    painter.setBrush(IEScreenColor(style.GripFill));
    for (const QPoint grip : Grips()) {
        const QPoint middle = fView.BitmapToView().map(PlaceOf(grip, box)).toPoint();
        painter.drawRect(middle.x() - reach, middle.y() - reach, 2 * reach, 2 * reach);
    }
}

// Above the box, as far as the view allows.
void TIEBoxSelectionTool::PaintSize(QPainter& painter) const
{
    const QString text = QString("%1 x %2").arg(fBox.width()).arg(fBox.height());
    QRect label(QPoint(), painter.fontMetrics().size(0, text) + QSize(10, 4));
    const QPoint corner = fView.BitmapToView().mapRect(fBox).topLeft() - QPoint(0, label.height() + 8);
    label.moveTo(std::max(2, std::min(corner.x(), fView.viewport()->width() - label.width())), std::max(2, corner.y()));
    painter.fillRect(label, QColor(0, 0, 0, 180));
    painter.setPen(Qt::white);
    painter.drawText(label, Qt::AlignCenter, text);
}
