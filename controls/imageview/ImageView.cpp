#include "controls/imageview/ImageView.h"

#include <QScrollBar>

TZidarUdView::TZidarUdView(QWidget* parent)
    : QAbstractScrollArea(parent)
    , fPicture(CurrentBitmap())
{
    constexpr int FineFilterDelay = 200, GlideStep = 16; // milliseconds
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setFocusPolicy(Qt::StrongFocus);
    viewport()->setMouseTracking(true);
    viewport()->setAttribute(Qt::WA_OpaquePaintEvent);
    OnFinishWork = [this] { Q_EMIT FinishWork(); };
    fPicture.OnSharper = [this] {
        RedrawPicture();
        if (IsPhotoRead())
            Q_EMIT PhotoRead();
    };

    fFineFilter.setSingleShot(true);
    fFineFilter.setInterval(FineFilterDelay);
    connect(&fFineFilter, &QTimer::timeout, this, &TZidarUdView::DrawFine);
    fGlide.setInterval(GlideStep);
    connect(&fGlide, &QTimer::timeout, this, &TZidarUdView::Glide);
    fMarch.setSingleShot(true);
    connect(&fMarch, &QTimer::timeout, this, &TZidarUdView::March);
    fEdgeScroll.setInterval(GlideStep);
    connect(&fEdgeScroll, &QTimer::timeout, this, &TZidarUdView::ScrollAtEdge);
    fGeometry.SetViewSize(ClientSize());
}

TZidarUdView::~TZidarUdView() = default;

QSize TZidarUdView::ClientSize() const
{
    return (QSizeF(viewport()->size()) * devicePixelRatioF()).toSize();
}

void TZidarUdView::Update()
{
    TIEView::Update();
    fPicture.SetImage(BackgroundBitmap());
    fCompositor.ForgetPixels();
    fGeometry.SetImageSize(PageSize());
    if (const auto middle = IsEmpty() ? std::nullopt : std::exchange(fMiddle, {}))
        fGeometry.CenterOn(SelectionTransform().map(*middle));
    RedrawPicture();
    GeometryChanged();
    Q_EMIT PictureChange();
}

// What is seen in the middle stays there.
void TZidarUdView::ProcKeepInSight(const QTransform& moved)
{
    if (&CurrentBitmap() == &BackgroundBitmap() && !fGeometry.ImageSize().isEmpty())
        fMiddle = moved.map(ToBitmap(QRectF(viewport()->rect()).center()));
}

void TZidarUdView::IONotify(TIEIOWorkType work)
{
    TIEView::IONotify(work);
    if (work == ieftBeforeLoad)
        fMiddle.reset();
    if (work == ieftBeforeLoad && !std::exchange(fIsLoading, true))
        LockPaint(); // the image isn't complete
    else if ((work == ieftAfterLoad || work == ieftAborted) && std::exchange(fIsLoading, false))
        UnlockPaint();
    if (work == ieftAfterLoad)
        Q_EMIT FinishWork();
}

// ---- Zoom and place

void TZidarUdView::GeometryChanged()
{
    const QPoint most = fGeometry.MaxPlace(), place = fGeometry.Place();
    const QSize page = fGeometry.ViewSize();
    fFollowingScrollBars = false;
    horizontalScrollBar()->setPageStep(page.width());
    horizontalScrollBar()->setRange(0, most.x());
    horizontalScrollBar()->setValue(place.x());
    verticalScrollBar()->setPageStep(page.height());
    verticalScrollBar()->setRange(0, most.y());
    verticalScrollBar()->setValue(place.y());
    fFollowingScrollBars = true;
    UpdateCursor();
    if (fPaintLock == 0)
        viewport()->update();
    Q_EMIT ViewChange();
}

void TZidarUdView::SetZoom(double percent)
{
    ZoomAt(QRectF(viewport()->rect()).center(), percent);
}

void TZidarUdView::ZoomAt(QPointF point, double percent, bool center)
{
    const QPointF imagePoint = ToImage(point);
    fGeometry.ZoomAt(ToScreen(point), percent);
    if (center)
        fGeometry.CenterOn(imagePoint);
    GeometryChanged();
}

void TZidarUdView::Fit()
{
    fGeometry.SetMode(TIEViewGeometry::Fill);
    GeometryChanged();
}

void TZidarUdView::SetAutoShrink(bool shrink)
{
    fGeometry.SetMode(shrink ? TIEViewGeometry::Shrink : TIEViewGeometry::Free);
    GeometryChanged();
}

void TZidarUdView::ZoomToRect(const QRect& rect)
{
    if (rect.isEmpty())
        return;
    const QSize view = fGeometry.ViewSize();
    const double scale = std::min(double(view.width()) / rect.width(), double(view.height()) / rect.height());
    fGeometry.ZoomAt({}, scale * 100);
    fGeometry.CenterOn(QRectF(rect).center());
    GeometryChanged();
}

void TZidarUdView::BeginQuickZoom(QPointF point, double percent, bool center)
{
    if (!fBeforeQuickZoom)
        fBeforeQuickZoom = std::make_unique<TIEViewGeometry>(fGeometry);
    ZoomAt(point, percent, center);
}

void TZidarUdView::EndQuickZoom()
{
    if (!fBeforeQuickZoom)
        return;
    const std::unique_ptr<TIEViewGeometry> before = std::move(fBeforeQuickZoom);
    fGeometry = *before;
    fGeometry.SetImageSize(PageSize());
    fGeometry.SetViewSize(ClientSize());
    fDrag = dragNone;
    GeometryChanged();
}

void TZidarUdView::ScrollBy(int dx, int dy)
{
    fGeometry.ScrollTo(fGeometry.Place() + ToScreen(QPointF(dx, dy)).toPoint());
    GeometryChanged();
}

void TZidarUdView::CenterOn(QPointF point)
{
    fGeometry.CenterOn(point);
    GeometryChanged();
}

QRectF TZidarUdView::VisibleRect() const
{
    return QRectF(ToImage({}), ToImage(QRectF(viewport()->rect()).bottomRight())) & QRectF({}, PageSize());
}

TPhotoLook TZidarUdView::SharpLook() const
{
    if (fPicture.IsCopyEnough(fGeometry.Scale()))
        return {};
    return fGeometry.Scale() < 1 ? TPhotoLook { PageSize(), { QPoint(), PageSize() } } : Look();
}

QPoint TZidarUdView::ClientToBitmap(QPoint point) const
{
    return TIEPointer { point, ToImage(point), ToBitmap(point), {} }.Pixel();
}

QPointF TZidarUdView::ToImage(QPointF point) const
{
    return fGeometry.ToImage(ToScreen(point));
}

QPointF TZidarUdView::FromImage(QPointF point) const
{
    return fGeometry.FromImage(point) / devicePixelRatioF();
}

QTransform TZidarUdView::PageToView() const
{
    const QPointF corner = FromImage({});
    const double scale = fGeometry.Scale() / devicePixelRatioF();
    return { scale, 0, 0, scale, corner.x(), corner.y() };
}

QTransform TZidarUdView::BitmapToView() const
{
    return SelectionTransform() * PageToView();
}

void TZidarUdView::scrollContentsBy(int, int)
{
    if (!fFollowingScrollBars)
        return;
    fGeometry.ScrollTo({ horizontalScrollBar()->value(), verticalScrollBar()->value() });
    UpdateCursor();
    viewport()->update();
    Q_EMIT ViewChange();
}

void TZidarUdView::resizeEvent(QResizeEvent*)
{
    const double zoom = Zoom();
    fGeometry.SetViewSize(ClientSize());
    GeometryChanged();
    if (Zoom() != zoom && !IsEmpty())
        Q_EMIT FitChange(Zoom());
}

// ---- Options

void TZidarUdView::SetBackground(TColor color)
{
    TIEView::SetBackground(color);
    RedrawPicture();
}

void TZidarUdView::SetBackgroundStyle(TIEBackgroundStyle style, TColor glowColor)
{
    fBackgroundStyle = style;
    fGlowColor = glowColor;
    RedrawPicture();
}

void TZidarUdView::SetChessboard(int squareSize, TColor first, TColor second)
{
    fChessboardSize = std::max(1, squareSize);
    fChessboard[0] = first;
    fChessboard[1] = second;
    RedrawPicture();
}

void TZidarUdView::SetZoomFilter(TResampleFilter filter)
{
    fZoomFilter = filter;
    RedrawPicture();
}

void TZidarUdView::SetDelayZoomFilter(bool delay)
{
    fDelayZoomFilter = delay;
}

void TZidarUdView::SetPixelGrid(double fromZoom)
{
    fPixelGridZoom = fromZoom;
    viewport()->update();
}

void TZidarUdView::SetVisibleChannel(TIEVisibleChannel channel)
{
    TIEView::SetVisibleChannel(channel);
    RedrawPicture();
}

void TZidarUdView::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::PaletteChange)
        RedrawPicture(); // the background may be a colour of the theme
    QAbstractScrollArea::changeEvent(event);
}
