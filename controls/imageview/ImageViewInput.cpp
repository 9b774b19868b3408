// What the image view does with mouse and keys by itself.
#include "controls/imageview/ImageView.h"

#include <QApplication>
#include <QMouseEvent>

namespace {

constexpr int KeyStep = 60; // logical pixels
constexpr double ClickZoom = 2;

// Lets the owner have the event first. True: it has used it.
template <typename Event, typename Signal> bool UsedByOwner(Event* event, const Signal& signal)
{
    event->ignore();
    signal(event);
    const bool used = event->isAccepted();
    event->accept();
    return used;
}

} // namespace

void TZidarUdView::mousePressEvent(QMouseEvent* event)
{
    fGlide.stop();
    if (UsedByOwner(event, [this](QMouseEvent* e) { Q_EMIT MouseDown(e); }) || IsEmpty())
        return;
    if (fDrag == dragTool)
        return;
    FollowPointer(*event);
    if (event->button() == Qt::LeftButton || (event->button() == Qt::MiddleButton && fTool))
        BeginDrag(*event);
    else if (event->button() == Qt::RightButton && (fMouseInteract & miZoom))
        UserZoom(event->position(), Zoom() / ClickZoom);
}

void TZidarUdView::BeginDrag(const QMouseEvent& event)
{
    fDragPoint = event.position();
    fDragTime = event.timestamp();
    fSpeed = {};
    if (fTool && (fSpaceHeld || event.button() == Qt::MiddleButton))
        fDrag = dragScroll;
    else if (fTool && fTool->Press(Pointer()))
        fDrag = dragTool;
    else if (fMouseInteract & (miZoom | miScroll))
        fDrag = dragScroll;
    if (fDrag == dragScroll && event.button() == Qt::LeftButton && (fMouseInteract & miZoom) && !fSpaceHeld)
        fZoomClick = event.position();
    UpdateCursor();
}

void TZidarUdView::mouseMoveEvent(QMouseEvent* event)
{
    if (UsedByOwner(event, [this](QMouseEvent* e) { Q_EMIT MouseMove(e); }))
        return;
    FollowPointer(*event);
    if (fDrag == dragTool) {
        DragTool();
        return;
    }
    if (fDrag == dragNone) {
        if (fTool && !IsEmpty()) {
            fTool->Hover(Pointer());
            UpdateCursor();
        }
        return;
    }
    if (fZoomClick && (event->position() - *fZoomClick).manhattanLength() < QApplication::startDragDistance())
        return;
    fZoomClick.reset();
    // Whole pixels of the screen; what is left over moves with the next event.
    const QPointF moved = event->position() - fDragPoint;
    const QPoint pixels = ToScreen(moved).toPoint();
    fGeometry.ScrollTo(fGeometry.Place() - pixels);
    fDragPoint += QPointF(pixels) / devicePixelRatioF();
    const double time = std::max(1.0, double(event->timestamp() - fDragTime));
    fSpeed = (fSpeed + moved / time) / 2;
    fDragTime = event->timestamp();
    GeometryChanged();
}

void TZidarUdView::mouseReleaseEvent(QMouseEvent* event)
{
    if (UsedByOwner(event, [this](QMouseEvent* e) { Q_EMIT MouseUp(e); }))
        return;
    if (event->button() != Qt::LeftButton && !(event->button() == Qt::MiddleButton && fTool && fDrag == dragScroll))
        return;
    FollowPointer(*event);
    EndDrag(*event);
    UpdateCursor();
}

void TZidarUdView::EndDrag(const QMouseEvent& event)
{
    constexpr quint64 StillMoving = 50; // milliseconds since the last move
    const TDrag drag = std::exchange(fDrag, dragNone);
    if (const auto click = std::exchange(fZoomClick, {}))
        UserZoom(*click, Zoom() * ClickZoom);
    else if (drag == dragScroll && (fMouseInteract & miMovingScroll) && SmoothScrollValue > 0
        && event.timestamp() - fDragTime < StillMoving) {
        fGlideRest = {};
        fGlide.start();
    } else if (drag == dragTool) {
        fTool->Release(Pointer());
    }
    viewport()->update();
}

void TZidarUdView::UserZoom(QPointF point, double percent)
{
    constexpr double LeastSeen = 32; // pixels of the screen
    const QSize page = PageSize();
    const bool in = percent > Zoom();
    const double least = std::min(Zoom(), 100 * LeastSeen / std::max({ page.width(), page.height(), 1 }));
    ZoomAt(point, std::max(percent, least));
    if (in)
        Q_EMIT ZoomIn(Zoom());
    else
        Q_EMIT ZoomOut(Zoom());
}

// One step of a movement that dies away.
void TZidarUdView::Glide()
{
    constexpr double Slowest = 0.02; // pixels in a millisecond
    const QPoint before = fGeometry.Place();
    fGlideRest += ToScreen(fSpeed * fGlide.interval());
    const QPoint pixels = fGlideRest.toPoint();
    fGlideRest -= pixels;
    fGeometry.ScrollTo(before - pixels);
    fSpeed *= SmoothScrollValue / (SmoothScrollValue + 1.0);
    const bool atEdge = !pixels.isNull() && fGeometry.Place() == before;
    if (fSpeed.manhattanLength() < Slowest || atEdge)
        fGlide.stop();
    GeometryChanged();
}

void TZidarUdView::mouseDoubleClickEvent(QMouseEvent* event)
{
    event->accept();
    if (event->button() != Qt::LeftButton) { // for the other buttons it is just their next press
        mousePressEvent(event);
        return;
    }
    fDrag = dragNone;
    fZoomClick.reset();
    FollowPointer(*event);
    if (fTool && !IsEmpty() && !fTool->DoubleClick(Pointer()))
        mousePressEvent(event);
    Q_EMIT DblClick();
}

void TZidarUdView::wheelEvent(QWheelEvent* event)
{
    constexpr int Notch = 120;
    event->accept();
    fGlide.stop();
    const bool swapped = MouseWheelParams.AltSwapsAction && (event->modifiers() & Qt::AltModifier);
    const int turned = event->angleDelta().y() + (swapped ? event->angleDelta().x() : 0); // Alt turns it sideways
    if ((turned > 0) != (fWheelRest > 0))
        fWheelRest = 0;
    fWheelRest += turned;
    for (; fWheelRest >= Notch; fWheelRest -= Notch)
        Q_EMIT MouseWheelUp(event->position());
    for (; fWheelRest <= -Notch; fWheelRest += Notch)
        Q_EMIT MouseWheelDown(event->position());

    const double notches = double(MouseWheelParams.InvertDirection ? -turned : turned) / Notch;
    const double unit = MouseWheelParams.ScrollsInPercent ? viewport()->height() / 100.0 : 1;
    if (MouseWheelParams.Action == (swapped ? iemwZoom : iemwVScroll))
        ScrollBy(0, -int(std::lround(notches * MouseWheelParams.Variation * unit)));
    else if (MouseWheelParams.Action != iemwNone && notches != 0 && !IsEmpty())
        ZoomBy(std::pow(1 + MouseWheelParams.Variation / 100.0, notches), event->position());
}

void TZidarUdView::ZoomBy(double factor, QPointF point)
{
    constexpr double Near = 0.05; // of the way
    if (IsEmpty())
        return;
    const double from = Zoom(), fitted = FittedZoom(true);
    double to = from * factor;
    for (const double stop : { fitted, 100.0 })
        if (const double part = std::log(stop / from) / std::log(to / from); part > Near && part < 1 + Near)
            to = stop;
    UserZoom(point, to);
    if (to == fitted) {
        fGeometry.SetMode(fitted > 100 ? TIEViewGeometry::Fill : TIEViewGeometry::Shrink);
        GeometryChanged();
    }
}

void TZidarUdView::keyPressEvent(QKeyEvent* event)
{
    if (UsedByOwner(event, [this](QKeyEvent* e) { Q_EMIT KeyDown(e); }) || GiveKeyToTool(*event))
        return;
    const int page = viewport()->height() * 9 / 10;
    const std::pair<int, QPoint> moves[] = { { Qt::Key_Left, { -KeyStep, 0 } }, { Qt::Key_Right, { KeyStep, 0 } },
        { Qt::Key_Up, { 0, -KeyStep } }, { Qt::Key_Down, { 0, KeyStep } }, { Qt::Key_PageUp, { 0, -page } },
        { Qt::Key_PageDown, { 0, page } } };
    const auto* const move = std::ranges::find(moves, event->key(), &std::pair<int, QPoint>::first);
    if (move != std::end(moves)) {
        const QPoint before = fGeometry.Place(), by = move->second, most = fGeometry.MaxPlace();
        ScrollBy(by.x(), by.y());
        const bool stopsAtEdge = event->isAutoRepeat() && (by.x() ? most.x() : most.y()) > 0;
        if (fGeometry.Place() != before || stopsAtEdge)
            return;
    }
    event->ignore(); // the window may know it
}

void TZidarUdView::keyReleaseEvent(QKeyEvent* event)
{
    if (!UsedByOwner(event, [this](QKeyEvent* e) { Q_EMIT KeyUp(e); }) && !GiveKeyToTool(*event))
        event->ignore();
}

void TZidarUdView::UpdateCursor()
{
    const bool scrolls = fDrag == dragScroll || fSpaceHeld;
    std::optional<QCursor> cursor = fTool && !scrolls && !IsEmpty() ? fTool->Cursor(Pointer()) : std::nullopt;
    if (!cursor && !scrolls)
        cursor = fToolCursor;
    if (!cursor && ((fMouseInteract & miScroll) || scrolls) && !fGeometry.MaxPlace().isNull())
        cursor = fDrag == dragScroll ? Qt::ClosedHandCursor : Qt::OpenHandCursor;
    if (const QCursor shown = cursor.value_or(Qt::ArrowCursor); viewport()->cursor() != shown)
        viewport()->setCursor(shown);
}
