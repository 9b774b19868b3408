#include "controls/curves/ColorCurveControl.h"

#include "controls/commands/Messages.h"
#include "controls/commands/Spoken.h"
#include "controls/curves/HistogramPainter.h"
#include "controls/imageview/ImageView.h"
#include "controls/widgets/ColorButton.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/resample/Resample.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>

TIEColorCurve::TIEColorCurve(QWidget* parent)
    : QWidget(parent)
{
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
    setAccessibleName(tr("Curve"));
    setContextMenuPolicy(Qt::PreventContextMenu);
    resize(TIEColorCurve::sizeHint());
}

// ---- The curves

void TIEColorCurve::CurvesChanged()
{
    fChanged = true;
    ShowPreview();
    update();
    Q_EMIT Change();
}

void TIEColorCurve::SetCurves(const TIEColorCurves& curves)
{
    fCurves = curves;
    fSelectedPoint = -1;
    CurvesChanged();
}

void TIEColorCurve::SetChannel(TIECurveChannel channel)
{
    if (std::exchange(fChannel, channel) != channel)
        fSelectedPoint = -1;
    update();
}

void TIEColorCurve::ResetChannelCurve(TIECurveChannel channel)
{
    fCurves.ResetChannelCurve(channel);
    SetCurves(fCurves);
}

void TIEColorCurve::ReadCurveFromStr(const QString& text)
{
    fCurves.ReadCurveFromStr(text);
    SetCurves(fCurves);
}

void TIEColorCurve::LoadCurveFromFile(const QString& acvFileName)
{
    fCurves.LoadCurveFromFile(acvFileName);
    SetCurves(fCurves);
}

int TIEColorCurve::AddCurvePoint(QPoint point)
{
    const int index = fCurves.AddCurvePoint(fChannel, point);
    if (index < 0)
        Refuse(TIEColorCurves::AddRefusedText());
    else
        CurvesChanged();
    return index;
}

void TIEColorCurve::DeleteCurvePoint(int index)
{
    if (fCurves.DeleteCurvePoint(fChannel, index))
        SetCurves(fCurves);
    else
        Refuse(TIEColorCurves::DeleteRefusedText());
}

void TIEColorCurve::Refuse(const QString& text)
{
    if (ErrorAction == ieeaBeep)
        QApplication::beep();
    else if (ErrorAction == ieeaVerbose)
        ShowWarning(this, window()->windowTitle(), text);
}

// ---- The image

void TIEColorCurve::AssignSource(const TIEBitmap& source)
{
    fBitmap = source;
    IECheckMemory(fBitmap.IsEmpty() || fBitmap.CheckFormat({ ie24RGB, ie48RGB, ie32RGB }, false)
        || fBitmap.SetPixelFormat(ie24RGB));
    fChanged = false;
    MakePreview();
}

void TIEColorCurve::ApplyCurve(TIEBitmap& bitmap) const
{
    if (bitmap.IsEmpty())
        bitmap.AssignEx(fBitmap);
    fCurves.ApplyCurve(bitmap);
}

TZidarUdView* TIEColorCurve::PreviewZidarUdView() const
{
    return static_cast<TZidarUdView*>(fPreviewZidarUdView.data());
}

void TIEColorCurve::SetPreviewZidarUdView(TZidarUdView* view)
{
    fPreviewZidarUdView = view;
    if (view)
        view->viewport()->installEventFilter(this);
    MakePreview();
}

void TIEColorCurve::SetPreviewFullSize(bool fullSize)
{
    fPreviewFullSize = fullSize;
    MakePreview();
}

bool TIEColorCurve::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::Resize && watched->parent() == fPreviewZidarUdView && !fPreviewFullSize)
        MakePreview();
    return false;
}

void TIEColorCurve::MakePreview()
{
    fPreviewBitmap.FreeImage();
    if (const TZidarUdView* view = PreviewZidarUdView(); view && !fBitmap.IsEmpty()) {
        const QSize whole(fBitmap.Width(), fBitmap.Height());
        const QSize fitted = whole.scaled(view->ClientSize(), Qt::KeepAspectRatio).expandedTo({ 1, 1 });
        if (fPreviewFullSize || fitted.width() >= whole.width())
            fPreviewBitmap = fBitmap;
        else if (fPreviewBitmap.Allocate(fitted.width(), fitted.height(), fBitmap.PixelFormat()))
            IEResampleBitmapInto(fBitmap, fPreviewBitmap, view->ZoomFilter());
    }
    fHistograms = IECurveHistograms(fPreviewBitmap.IsEmpty() ? fBitmap : fPreviewBitmap);
    Update();
}

void TIEColorCurve::ShowPreview()
{
    TZidarUdView* view = PreviewZidarUdView();
    if (!view || fPreviewBitmap.IsEmpty())
        return;
    view->CurrentBitmap().AssignEx(fPreviewBitmap);
    fCurves.ApplyCurve(view->CurrentBitmap());
    view->Update();
}

// ---- The look

void TIEColorCurve::Update()
{
    ShowPreview();
    update();
}

void TIEColorCurve::SetDisplayOptions(uint8_t options)
{
    fDisplayOptions = options;
    update();
}

void TIEColorCurve::SetMargin(int margin)
{
    fMargin = margin;
    update();
}

QRectF TIEColorCurve::Plot() const
{
    return QRectF(
        fMargin + 1, fMargin + 1, std::max(width() - 2 * fMargin - 2, 1), std::max(height() - 2 * fMargin - 2, 1));
}

QPointF TIEColorCurve::PlaceOf(QPoint point) const
{
    const QRectF plot = Plot();
    return { plot.left() + point.x() * plot.width() / 255, plot.bottom() - point.y() * plot.height() / 255 };
}

QPoint TIEColorCurve::PointAt(QPointF place) const
{
    const QRectF plot = Plot();
    return { IELimit255(IERound((place.x() - plot.left()) * 255 / plot.width())),
        255 - IELimit255(IERound((place.y() - plot.top()) * 255 / plot.height())) };
}

void TIEColorCurve::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    PaintBackground(painter);
    if (const QRectF plot = Plot(); isEnabled() && (fDisplayOptions & coCursorSight) && plot.contains(fMousePos)) {
        const QPointF at = QPointF(fMousePos.toPoint()) + QPointF(0.5, 0.5);
        painter.setPen(ShownColor(SightColor));
        painter.drawLine(QLineF(plot.left(), at.y(), plot.right(), at.y()));
        painter.drawLine(QLineF(at.x(), plot.top(), at.x(), plot.bottom()));
    }
    PaintCurve(painter);
    if (hasFocus() && window()->testAttribute(Qt::WA_KeyboardFocusChange)) {
        painter.setPen(palette().highlight().color());
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5));
    }
}

void TIEColorCurve::PaintBackground(QPainter& painter) const
{
    const QRectF plot = Plot();
    if (!ParentColor)
        painter.fillRect(rect(), ShownColor(isEnabled() ? Color : clBtnFace));
    painter.fillRect(plot, ShownColor(BackgroundColor));
    if (fDisplayOptions & coHistogram)
        PaintHistogram(painter, plot.adjusted(0, plot.height() * (100 - HistogramHeight) / 100, 0, 0), fHistograms,
            fChannel, CutHistogramPeaks, isEnabled());
    painter.setBrush(Qt::NoBrush);
    if (isEnabled() && (fDisplayOptions & coGuidelines)) {
        painter.setPen(QPen(ShownColor(GuidelineColor), 1, Qt::DotLine));
        for (const int level : { 64, 128, 191 }) {
            const QPointF at = QPointF(PlaceOf({ level, level }).toPoint()) + QPointF(0.5, 0.5);
            painter.drawLine(QLineF(plot.left(), at.y(), plot.right(), at.y()));
            painter.drawLine(QLineF(at.x(), plot.top(), at.x(), plot.bottom()));
        }
    }
    if (isEnabled() && (fDisplayOptions & coDiagonal)) {
        painter.setPen(ShownColor(GuidelineColor));
        painter.drawLine(plot.bottomLeft(), plot.topRight());
    }
    if ((fDisplayOptions & coBorder) && fMargin > 0) {
        painter.setPen(ShownColor(BorderColor));
        painter.drawRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5));
    }
    if (fDisplayOptions & coFrame) {
        painter.setPen(ShownColor(isEnabled() ? FrameColor : clBtnShadow));
        painter.drawRect(plot.adjusted(-0.5, -0.5, 0.5, 0.5));
    }
}

void TIEColorCurve::PaintCurve(QPainter& painter) const
{
    // The table is cut to whole levels; drawn one by one they would show as steps.
    constexpr int Stride = 4;
    const TIEColorCurves::TPoints& points = fCurves.Points(fChannel);
    QPolygonF line;
    for (int level = 0; level < 256; ++level)
        if (level % Stride == 0 || level == 255 || std::ranges::count(points, level, &QPoint::x) > 0)
            line << PlaceOf({ level, fCurves.Table(fChannel)[size_t(level)] });
    painter.setPen(QPen(ShownColor(isEnabled() ? CurveColor : clBtnShadow), 1.5));
    painter.drawPolyline(line);
    if (!isEnabled())
        return;
    painter.setPen(ShownColor(PointColor));
    for (int i = 0; i < int(points.size()); ++i) {
        const TColor fill = i == fSelectedPoint && PointFill != clNone ? clHighlight : PointFill;
        painter.setBrush(fill == clNone ? QBrush() : ShownColor(fill));
        QRectF box(0, 0, PointSize, PointSize);
        box.moveCenter(QPointF(PlaceOf(points[size_t(i)]).toPoint()) + QPointF(0.5, 0.5));
        if (PointShape == iesEllipse)
            painter.drawEllipse(box);
        else
            painter.drawPath(IEShapePath(PointShape, box));
    }
}

// ---- The mouse

void TIEColorCurve::mousePressEvent(QMouseEvent* event)
{
    const QPoint point = PointAt(event->position());
    // In a small control a marker covers more levels than it has pixels.
    const double levelsInPixel = std::max(1.0, 255 / std::min(Plot().width(), Plot().height()));
    fSelectedPoint = fCurves.FindCurvePoint(fChannel, point, IERound((PointSize / 2 + 1) * levelsInPixel));
    update();
    if (fSelectedPoint >= 0)
        Q_EMIT CurveEdit(ctPointSelected, fSelectedPoint);
    if (event->button() == Qt::LeftButton && fSelectedPoint < 0 && (EditingOptions & cePointAddition)) {
        fSelectedPoint = AddCurvePoint(point);
        Q_EMIT CurveEdit(ctPointAdded, fSelectedPoint);
    } else if (event->button() == Qt::RightButton)
        RemoveSelectedPoint();
}

void TIEColorCurve::mouseMoveEvent(QMouseEvent* event)
{
    fMousePos = event->position();
    update();
    if (event->buttons() & Qt::LeftButton)
        MoveSelectedPoint(PointAt(fMousePos));
}

void TIEColorCurve::MoveSelectedPoint(QPoint to)
{
    if (fSelectedPoint < 0 || !(EditingOptions & (cePointAdjustment | cePointMovement)))
        return;
    const QPoint from = GetCurvePoint(fChannel, fSelectedPoint);
    fCurves.MoveCurvePoint(fChannel, fSelectedPoint,
        { (EditingOptions & cePointMovement ? to : from).x(), (EditingOptions & cePointAdjustment ? to : from).y() });
    Q_EMIT CurveEdit(ctPointMoved, fSelectedPoint);
    CurvesChanged();
}

void TIEColorCurve::RemoveSelectedPoint()
{
    if (fSelectedPoint < 0 || !(EditingOptions & cePointRemoval))
        return;
    DeleteCurvePoint(fSelectedPoint);
    Q_EMIT CurveEdit(ctPointRemoved, fSelectedPoint);
}

void TIEColorCurve::leaveEvent(QEvent*)
{
    fMousePos = { -1, -1 };
    update();
}

// ---- The keys

void TIEColorCurve::SelectPoint(int index)
{
    fSelectedPoint = std::clamp(index, 0, GetCurvePointCount(fChannel) - 1);
    update();
    Q_EMIT CurveEdit(ctPointSelected, fSelectedPoint);
}

void TIEColorCurve::keyPressEvent(QKeyEvent* event)
{
    const int key = event->key(), step = event->modifiers() & Qt::ShiftModifier ? 10 : 1;
    const QPoint move((key == Qt::Key_Right) - (key == Qt::Key_Left), (key == Qt::Key_Up) - (key == Qt::Key_Down));
    const bool chooses = key == Qt::Key_Plus || key == Qt::Key_Minus;
    if (!chooses && move.isNull() && key != Qt::Key_Delete && key != Qt::Key_Insert)
        return event->ignore();

    if (chooses || fSelectedPoint < 0)
        SelectPoint(fSelectedPoint + (key == Qt::Key_Minus ? -1 : 1));
    else if (!move.isNull())
        MoveSelectedPoint(GetCurvePoint(fChannel, fSelectedPoint) + step * move);
    else if (key == Qt::Key_Delete)
        RemoveSelectedPoint();
    else if (EditingOptions & cePointAddition) {
        const int next = std::min(fSelectedPoint + 1, GetCurvePointCount(fChannel) - 1);
        fSelectedPoint = AddCurvePoint((GetCurvePoint(fChannel, fSelectedPoint) + GetCurvePoint(fChannel, next)) / 2);
        Q_EMIT CurveEdit(ctPointAdded, fSelectedPoint);
    }
    const QPoint now = fSelectedPoint < 0 ? QPoint() : GetCurvePoint(fChannel, fSelectedPoint);
    SetSpokenName(*this,
        fSelectedPoint < 0 ? tr("Curve")
                           : tr("Curve, point %1: %2, %3").arg(fSelectedPoint + 1).arg(now.x()).arg(now.y()));
}
