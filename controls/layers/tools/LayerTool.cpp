#include "controls/layers/tools/LayerTool.h"

#include "controls/commands/Messages.h"
#include "controls/imageview/ImageView.h"
#include "controls/imageview/tools/ToolMarks.h"
#include "controls/layers/LayerPropertiesDialog.h"
#include "imaging/layers/TextLayer.h"
#include "imaging/processing/engine/Proc.h"

#include <QKeyEvent>
#include <QPainter>
#include <QScopedValueRollback>

#include <cmath>

namespace {

struct TGesture
{
    const char* Caption;
    TIELayerEvent During, After;
};
constexpr TGesture Gestures[] = { { "Move Layer", ielMoving, ielMoved }, { "Resize Layer", ielResizing, ielResized },
    { "Rotate Layer", ielRotating, ielRotated },
    { "Move Layer Point", ielResizing, ielResized } }; // by the grip's kind

constexpr Qt::KeyboardModifiers Adding = Qt::ShiftModifier | Qt::ControlModifier;

QPoint StepOf(int key)
{
    return { (key == Qt::Key_Right) - (key == Qt::Key_Left), (key == Qt::Key_Down) - (key == Qt::Key_Up) };
}

void MoveBy(TIELayer& layer, QPoint by)
{
    layer.PosX += by.x();
    layer.PosY += by.y();
}

void MakeRough(TIELayer& layer)
{
    if (auto* image = dynamic_cast<TIEImageLayer*>(&layer)) {
        image->UseResampleFilter = true;
        image->ResampleFilter = rfNearest;
        image->AntiAlias = false;
    }
}

QCursor TurningCursor()
{
    static const QCursor Cursor = [] {
        QPixmap picture(24, 24);
        picture.fill(Qt::transparent);
        QPainterPath arrow;
        arrow.arcMoveTo(5, 5, 14, 14, -30);
        arrow.arcTo(5, 5, 14, 14, -30, -290);
        const QPointF tip = arrow.currentPosition();
        arrow.addPolygon(QPolygonF({ tip + QPointF(0.5, -5), tip, tip + QPointF(-5, 0.5) }));
        QPainter painter(&picture);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.strokePath(arrow, QPen(Qt::white, 4));
        painter.strokePath(arrow, QPen(Qt::black, 1.6));
        painter.end();
        return QCursor(picture);
    }();
    return Cursor;
}

} // namespace

TIELayerTool::TIELayerTool(TZidarUdView& view)
    : TIEMouseTool(view)
{
    constexpr int ShortRest = 200; // milliseconds
    fRest.setInterval(ShortRest);
    fRest.setSingleShot(true);
    fRest.callOnTimeout([this] { Follow(fNow, false); });
}

double TIELayerTool::OnPage(double inView) const
{
    return inView / fView.PageToView().m11();
}

bool TIELayerTool::IsFar(QPointF first, QPointF second) const
{
    return QLineF(first, second).length() >= OnPage(4);
}

bool TIELayerTool::IsMovable(int index) const
{
    return index > 0 && fView.Layer(index).Selected && !fView.Layer(index).Locked;
}

int TIELayerTool::LayerAt(QPointF point) const
{
    for (int i = fView.LayersCount() - 1; i > 0; --i) {
        const TIELayer& layer = fView.Layer(i);
        if (layer.Visible && layer.Selectable && !layer.IsMask && !layer.Locked
            && IELayerContains(layer, point, OnPage(5)))
            return i;
    }
    return -1;
}

std::optional<TIELayerTool::THold> TIELayerTool::GripAt(const TIEPointer& at) const
{
    const double reach = Editing().Options.GripSize + 3;
    for (int i = fView.LayersCount() - 1; i > 0; --i)
        if (IsMovable(i) && fView.Layer(i).Visible)
            for (const TIELayerGrip& grip : IELayerGrips(fView.Layer(i), fView.PageToView(), Allowed()))
                if (QLineF(grip.InView, at.View).length() <= reach)
                    return THold { i, grip };
    return {};
}

void TIELayerTool::SelectOnly(int index)
{
    if (index >= 0) {
        fView.LayersSelect(index);
    } else {
        IEMakeLayerCurrent(fView, 0);
        fView.LayersDeselectAll();
    }
}

void TIELayerTool::Hold(const THold& hold, const TIEPointer& at)
{
    fView.LayersSelect(hold.Layer, true);
    fChange.emplace(fView);
    fHeld = hold;
    fStart = fNow = at;
    fHasMoved = false;
}

bool TIELayerTool::Press(const TIEPointer& at)
{
    fMovedByKey.clear();
    fClicked = -1;
    if (const auto grip = GripAt(at)) {
        Hold(*grip, at);
        return true;
    }
    const int index = LayerAt(at.Page);
    const bool adds = at.Modifiers & Adding;
    fStart = fNow = at;
    if (index < 0) {
        fIsFraming = adds;
        if (!adds)
            SelectOnly(-1);
        return adds;
    }
    if (fView.Layer(index).Selected)
        fClicked = index;
    else
        fView.LayersSelect(index, adds);
    Hold({ index, {} }, at);
    return true;
}

void TIELayerTool::ChangeSelected(const std::function<void(TIELayer&)>& change)
{
    for (int i = 1; i < fView.LayersCount(); ++i)
        if (IsMovable(i))
            change(fView.Layer(i));
}

void TIELayerTool::Move(const TIEPointer& at)
{
    QPoint by = (at.Page - fStart.Page).toPoint();
    if (at.Modifiers & Qt::ShiftModifier)
        (std::abs(by.x()) < std::abs(by.y()) ? by.rx() : by.ry()) = 0;
    if (Allowed() & mlMoveLayers)
        ChangeSelected([by](TIELayer& layer) { MoveBy(layer, by); });
}

// Letters grow with a box that keeps its proportions.
void TIELayerTool::Resize(const TIEPointer& at)
{
    const TIELayer& held = fView.Layer(fHeld.Layer);
    const QPoint side = fHeld.Grip.Side;
    const bool byRule = side.x() != 0 && side.y() != 0 && Editing().Options.CornersKeepAspectRatio;
    const bool keepsAspect = held.AspectRatioLocked || byRule != at.Modifiers.testFlag(Qt::ShiftModifier);
    const QRectF share =
        IEDraggedShare(held, side, at.Page - fStart.Page, keepsAspect, at.Modifiers & Qt::ControlModifier);
    ChangeSelected([&](TIELayer& layer) {
        IEResizeLayer(layer, share);
        auto* const text = dynamic_cast<TIETextLayer*>(&layer);
        if (text && keepsAspect)
            text->Font.Height =
                int(std::copysign(std::max(std::abs(text->Font.Height) * share.width(), 1.0), text->Font.Height));
        else if (text)
            text->AutoSize = false;
    });
}

void TIELayerTool::Turn(const TIEPointer& at)
{
    const TIELayer& held = fView.Layer(fHeld.Layer);
    const QPointF pivot = IELayerPivot(held);
    const double step = at.Modifiers & Qt::ShiftModifier ? IEAngleStep : 0.1;
    const double angle = held.Rotate + QLineF(pivot, fStart.Page).angleTo(QLineF(pivot, at.Page));
    const double by = std::round(angle / step) * step - held.Rotate;
    ChangeSelected([by](TIELayer& layer) { layer.SetRotation(std::remainder(layer.Rotate + by, 360)); });
}

void TIELayerTool::Drag(const TIEPointer& at)
{
    const TIELayerEditingOptions& options = Editing().Options;
    const bool roughly = options.LayersFastDrawing && fHeld.Grip.Kind != TIELayerGrip::Body;
    Follow(at, roughly);
    if (roughly && options.LayersDelayedDrawing)
        fRest.start();
}

// Always from the state at the press, so that no error adds up.
void TIELayerTool::Follow(const TIEPointer& at, bool roughly)
{
    fNow = at;
    fRest.stop();
    fView.viewport()->update();
    if (!fChange || fHeld.Layer >= fView.LayersCount() || !(fHasMoved |= IsFar(fStart.Page, at.Page)))
        return;
    fChange->Revert();
    switch (fHeld.Grip.Kind) {
    case TIELayerGrip::Body:
        Move(at);
        break;
    case TIELayerGrip::Edge:
        Resize(at);
        break;
    case TIELayerGrip::Turn:
        Turn(at);
        break;
    case TIELayerGrip::Point:
        IEMoveLayerPoint(
            fView.Layer(fHeld.Layer), fHeld.Grip.Index, at.Page - fStart.Page, at.Modifiers & Qt::ShiftModifier);
        break;
    }
    if (roughly)
        ChangeSelected(MakeRough);
    fView.LayersChanged();
    Editing().Notify(fHeld.Layer, Gestures[fHeld.Grip.Kind].During);
}

void TIELayerTool::Commit(const QString& caption, TIELayerEvent event)
{
    bool hasChanged = false;
    RunGuarded(&fView, caption, [&] { hasChanged = fChange->Commit(caption); });
    fChange.reset();
    if (hasChanged)
        Editing().Notify(fView.LayersCurrent(), event);
}

void TIELayerTool::Release(const TIEPointer& at)
{
    Follow(at, false);
    if (std::exchange(fIsFraming, false))
        SelectFramed();
    if (!fChange)
        return;
    Commit(tr(Gestures[fHeld.Grip.Kind].Caption), Gestures[fHeld.Grip.Kind].After);
    const int clicked = std::exchange(fClicked, -1);
    if (fHasMoved || clicked < 0 || clicked >= fView.LayersCount())
        return;
    if (at.Modifiers & Adding) {
        fView.Layer(clicked).Selected = false;
        IEMakeLayerCurrent(fView, fView.FirstSelectedLayer());
        fView.LayersChanged();
    } else {
        SelectOnly(clicked);
    }
}

void TIELayerTool::SelectFramed()
{
    const QRectF frame = QRectF(fStart.Page, fNow.Page).normalized();
    for (int i = 1; i < fView.LayersCount(); ++i)
        if (const TIELayer& layer = fView.Layer(i);
            layer.Visible && !layer.Locked && frame.intersects(layer.ContentBounds()))
            fView.LayersSelect(i, true);
}

void TIELayerTool::Cancel()
{
    fIsFraming = false;
    fRest.stop();
    if (fChange) {
        fChange->Revert();
        fChange.reset();
        fView.LayersChanged();
    }
}

bool TIELayerTool::DoubleClick(const TIEPointer& at)
{
    const int index = LayerAt(at.Page);
    if (index < 0 || (at.Modifiers & Adding))
        return false;
    SelectOnly(index);
    if (fView.Layer(index).Kind() == ielkText)
        Editing().EditText(index);
    else if (Editing().Options.PropsOnDblClick)
        ShowLayerPropertiesDialog(fView);
    return true;
}

bool TIELayerTool::WantsKey(const QKeyEvent& event) const
{
    return !fChange && (Allowed() & mlMoveLayers) && fView.LayersSelCount(false) > 0 && !StepOf(event.key()).isNull()
        && !(event.modifiers() & (Qt::ControlModifier | Qt::AltModifier));
}

// A key that is held down is one gesture, and so are taps that follow each other quickly.
void TIELayerTool::Key(const QKeyEvent& event)
{
    constexpr int LongestPause = 1000; // milliseconds
    const QPoint by = StepOf(event.key()) * (event.modifiers() & Qt::ShiftModifier ? 10 : 1);
    const QString caption = tr(Gestures[TIELayerGrip::Body].Caption);
    std::vector<uint64_t> moved;
    fChange.emplace(fView);
    ChangeSelected([&](TIELayer& layer) {
        MoveBy(layer, by);
        moved.push_back(layer.Id());
    });
    const bool goesOn = (event.isAutoRepeat() || !fKeyPause.hasExpired()) && moved == fMovedByKey
        && fView.Proc().UndoCaption(0) == caption && !fView.Proc().CanRedo();
    const QScopedValueRollback options(
        fView.LayerOptions, uint8_t(fView.LayerOptions & ~(goesOn ? loAutoUndoChangesByUser : 0)));
    Commit(caption, ielMoved);
    fMovedByKey = std::move(moved);
    fKeyPause.setRemainingTime(LongestPause);
}

std::optional<QCursor> TIELayerTool::Cursor(const TIEPointer& at) const
{
    const std::optional<THold> hold = fChange ? fHeld : GripAt(at);
    if (!hold || hold->Grip.Kind == TIELayerGrip::Body)
        return hold || LayerAt(at.Page) >= 0 ? std::optional<QCursor>(Qt::SizeAllCursor) : std::nullopt;
    if (hold->Grip.Kind != TIELayerGrip::Edge || hold->Layer >= fView.LayersCount())
        return hold->Grip.Kind == TIELayerGrip::Turn ? TurningCursor() : Qt::PointingHandCursor;
    constexpr Qt::CursorShape ByDirection[] = { Qt::SizeHorCursor, Qt::SizeBDiagCursor, Qt::SizeVerCursor,
        Qt::SizeFDiagCursor };
    return ByDirection[qRound(fView.Layer(hold->Layer).Transform().map(QLineF({}, hold->Grip.Side)).angle() / 45) % 4];
}

QString TIELayerTool::Reading() const
{
    const TIELayer& layer = fView.CurrentLayer();
    if (fHeld.Grip.Kind == TIELayerGrip::Turn)
        return QLocale().toString(layer.Rotate, 'f', 1) + u'°';
    if (fHeld.Grip.Kind == TIELayerGrip::Body)
        return QStringLiteral("%1, %2").arg(qRound(layer.PosX)).arg(qRound(layer.PosY));
    return QStringLiteral("%1 x %2").arg(layer.Width()).arg(layer.Height());
}

void TIELayerTool::PaintGrips(QPainter& painter, const TIELayer& layer) const
{
    const TIELayerEditingOptions& options = Editing().Options;
    const auto grips = layer.Locked ? std::vector<TIELayerGrip>() : IELayerGrips(layer, fView.PageToView(), Allowed());
    if (grips.empty() || grips.front().Kind != TIELayerGrip::Point)
        IEPaintOutline(painter, IELayerBox(layer, fView.PageToView()), grips.empty() ? Qt::DashLine : Qt::SolidLine);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(IEQColor(options.GripBorder));
    painter.setBrush(IEQColor(options.GripFill));
    for (const TIELayerGrip& grip : grips) {
        const double half = options.GripSize - 0.5;
        const QPointF middle = grip.InView.toPoint();
        if (grip.Kind == TIELayerGrip::Edge)
            painter.drawRect(QRectF(middle - QPointF(half, half), middle + QPointF(half, half)));
        else
            painter.drawEllipse(middle, half + 1, half + 1);
    }
}

void TIELayerTool::Paint(QPainter& painter) const
{
    for (const auto& layer : TIELayerSpan(fView.Layers()).subspan(1))
        if (layer->Selected && layer->Visible && !Editing().IsEditingText())
            PaintGrips(painter, *layer);
        else if (layer->Selected)
            IEPaintOutline(painter, IELayerBox(*layer, fView.PageToView()), Qt::DashLine);
    if (fIsFraming) {
        QPainterPath frame;
        frame.addRect(QRectF(fView.FromImage(fStart.Page), fNow.View));
        IEPaintOutline(painter, frame, Qt::DashLine);
    }
    if (fChange && fHasMoved)
        IEPaintHint(painter, fNow.View, Reading());
}
