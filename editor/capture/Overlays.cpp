#include "editor/capture/Overlays.h"

#include "controls/commands/InnerLoop.h"
#include "editor/capture/Desktop.h"

#include <QKeyEvent>
#include <QLabel>
#include <QPainter>
#include <QScreen>
#include <QToolTip>
#include <QWindow>

namespace {

QLabel* MakeNote(QWidget* overlay)
{
    auto* note = new QLabel(overlay);
    note->setPalette(QToolTip::palette());
    note->setBackgroundRole(QPalette::ToolTipBase);
    note->setForegroundRole(QPalette::ToolTipText);
    note->setAutoFillBackground(true);
    note->setFrameShape(QFrame::Box);
    note->setMargin(3);
    note->setAttribute(Qt::WA_TransparentForMouseEvents);
    note->hide();
    return note;
}

QCursor CursorOf(const QPolygon& shape)
{
    QPixmap picture(32, 32);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setBrush(Qt::white);
    painter.drawPolygon(shape);
    painter.end();
    return QCursor(picture, shape.first().x(), shape.first().y());
}

} // namespace

TCaptureOverlay::TCaptureOverlay(TDesktop& desktop, QScreen& monitor)
    : QDialog(nullptr, Qt::Window | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint)
    , Monitor(PixelsOf(monitor))
    , Frozen(desktop.Grab(Monitor))
    , fPointer(desktop.Pointer() - Monitor.topLeft())
    , fDesktop(desktop)
    , fInfo(MakeNote(this))
    , fHint(MakeNote(this))
{
    setWindowTitle(tr("Capture"));
    setAttribute(Qt::WA_OpaquePaintEvent);
    setMouseTracking(true);
    setScreen(&monitor);
    setGeometry(monitor.geometry());
    connect(&fTimer, &QTimer::timeout, this, [this] {
        if (!fHasKeys) // also while another monitor's windows are active; not before this one is on the screen
            fHasKeys = windowHandle() && windowHandle()->setKeyboardGrabEnabled(true);
        fPhase = (fPhase + 2) % 8;
        UpdateOutline();
    });
    fTimer.start(100);
}

void TCaptureOverlay::ShowInfo(const QString& text)
{
    constexpr int Width = 289, Gap = 4;
    fInfo->setWordWrap(true);
    fInfo->setText("<b>" + tr("Position Mouse (F8 To Close)") + "</b><br>" + text);
    fInfo->setGeometry(width() - Width - Gap, Gap, Width, fInfo->heightForWidth(Width));
    fInfo->show();
}

bool TCaptureOverlay::Execute()
{
    setWindowState(Qt::WindowFullScreen);
    QTimer::singleShot(0, this, &QWidget::activateWindow);
    return !Frozen.isNull() && WaitForAnswer(*this) == Accepted;
}

// ---- Painting

// Pixels for each point. GNOME may tell another size of the monitor than that of a window that fills it.
double TCaptureOverlay::Scale() const
{
    return Frozen.isNull() ? 1 : double(Frozen.width()) / width();
}

void TCaptureOverlay::UpdateOutline()
{
    const QRect box = QTransform::fromScale(1 / Scale(), 1 / Scale()).mapRect(fOutline.boundingRect());
    update(box.adjusted(-2, -2, 2, 2));
}

void TCaptureOverlay::ShowOutline(const QPolygon& outline, QColor dark)
{
    UpdateOutline();
    fOutline = outline;
    fDark = dark;
    UpdateOutline();
}

void TCaptureOverlay::ShowSize(int first, int second)
{
    constexpr int Gap = 16;
    fHint->setText(tr("%1 x %2 pixels").arg(first).arg(second));
    fHint->adjustSize();
    const QPoint place = fPointer / Scale() + QPoint(Gap, Gap);
    fHint->move(std::min(place.x(), width() - fHint->width()), std::min(place.y(), height() - fHint->height()));
    fHint->setVisible(ShowHint);
}

void TCaptureOverlay::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::SmoothPixmapTransform); // for monitors that show fewer pixels
    painter.scale(1 / Scale(), 1 / Scale());
    painter.drawImage(0, 0, Frozen);
    painter.setPen(QPen(fDark, 0));
    painter.drawPolyline(fOutline);
    QPen light(Qt::white, 0);
    light.setDashPattern({ 5, 3 });
    light.setDashOffset(fPhase);
    painter.setPen(light);
    painter.drawPolyline(fOutline);
}

// ---- Mouse and keys

QPoint TCaptureOverlay::PixelAt(const QMouseEvent& event) const
{
    const QPoint place = (event.position() * Scale()).toPoint();
    return { std::clamp(place.x(), 0, Frozen.width()), std::clamp(place.y(), 0, Frozen.height()) };
}

void TCaptureOverlay::mousePressEvent(QMouseEvent* event)
{
    fWasPressed = true;
    Press(fPointer = PixelAt(*event));
}

void TCaptureOverlay::mouseMoveEvent(QMouseEvent* event)
{
    Move(fPointer = PixelAt(*event), event->buttons() & Qt::LeftButton);
}

void TCaptureOverlay::mouseReleaseEvent(QMouseEvent* event)
{
    if (fWasPressed && EndsWith(event->button()))
        accept();
}

void TCaptureOverlay::keyPressEvent(QKeyEvent* event)
{
    const int key = event->key();
    const QPoint step((key == Qt::Key_Right) - (key == Qt::Key_Left), (key == Qt::Key_Down) - (key == Qt::Key_Up));
    if (!step.isNull()) {
        Nudge(step);
        fDesktop.MovePointer(Monitor.topLeft() + (fPointer += step));
    } else if (key == Qt::Key_Return || key == Qt::Key_Enter) {
        accept();
    } else if (key == Qt::Key_F8) {
        fInfo->hide();
    } else {
        QDialog::keyPressEvent(event);
    }
}

// ---- The kinds

TCaptureObjectForm::TCaptureObjectForm(TDesktop& desktop, QScreen& monitor)
    : TCaptureOverlay(desktop, monitor)
{
    setCursor(CursorOf({ { 0, 15 }, { 2, 10 }, { 12, 0 }, { 15, 3 }, { 5, 13 } }));
}

QRect TCaptureBandForm::Band() const
{
    return { std::min(fFrom.x(), fTo.x()), std::min(fFrom.y(), fTo.y()), std::abs(fTo.x() - fFrom.x()),
        std::abs(fTo.y() - fFrom.y()) };
}

void TCaptureBandForm::SetBand(QPoint from, QPoint to)
{
    fFrom = from;
    fTo = to;
    ShowOutline({ from, { to.x(), from.y() }, to, { from.x(), to.y() }, from }, fDashes);
}

TCaptureRectForm::TCaptureRectForm(TDesktop& desktop, QScreen& monitor)
    : TCaptureBandForm(desktop, monitor)
{
    setCursor(Qt::CrossCursor);
}

void TCaptureRectForm::Press(QPoint place)
{
    SetBand(place, place);
    ShowSize(place.x(), place.y());
}

void TCaptureRectForm::Move(QPoint place, bool isDragging)
{
    if (!isDragging)
        return;
    SetBand(fFrom, place);
    ShowSize(Band().width(), Band().height());
}

TCaptureSpecificRectForm::TCaptureSpecificRectForm(TDesktop& desktop, QScreen& monitor)
    : TCaptureBandForm(desktop, monitor)
{
    setCursor(Qt::SizeAllCursor);
    fDashes = Qt::red;
    SetBand(fPointer, fPointer);
}

TCaptureFreehandForm::TCaptureFreehandForm(TDesktop& desktop, QScreen& monitor)
    : TCaptureOverlay(desktop, monitor)
{
    setCursor(CursorOf({ { 6, 0 }, { 12, 9 }, { 8, 9 }, { 8, 18 }, { 4, 18 }, { 4, 9 }, { 0, 9 } }));
}

void TCaptureFreehandForm::Move(QPoint place, bool isDragging)
{
    if (!isDragging)
        return;
    ShowOutline(fPoints << place, Qt::black);
    ShowSize(fPoints.boundingRect().height() - 1, fPoints.boundingRect().width() - 1);
}

QImage TCaptureFreehandForm::CutOut() const
{
    const QRect box = fPoints.boundingRect().adjusted(0, 0, -1, -1);
    if (box.isEmpty())
        return {};
    QImage image(box.size(), QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.translate(-box.topLeft());
    painter.setClipRegion(QRegion(fPoints, Qt::WindingFill));
    painter.drawImage(0, 0, Frozen);
    return image;
}
