// How the image view paints: a buffer holds the finished picture of the viewport, so that scrolling draws only what
// comes into view, and marks over the picture cost nothing.
#include "controls/imageview/ImageView.h"
#include "imaging/processing/alpha/FrameShadow.h"

#include <QPaintEvent>
#include <QPainter>

#include <cstring>

namespace {

// Every other filter takes longer than a movement allows.
bool IsFast(TResampleFilter filter)
{
    return filter == rfNone || filter == rfNearest || filter == rfFastLinear;
}

} // namespace

void TZidarUdView::LockPaint()
{
    ++fPaintLock;
}

void TZidarUdView::UnlockPaint()
{
    if (fPaintLock > 0 && --fPaintLock == 0)
        viewport()->update();
}

void TZidarUdView::RedrawPicture()
{
    fBufferScale = 0;
    if (fPaintLock == 0)
        viewport()->update();
}

void TZidarUdView::UpdatePixels(const QRect& rect)
{
    constexpr double FilterReach = 4; // in the larger pixels, of the bitmap or of the screen
    const QRect part = rect & BitmapRect();
    if (part.isEmpty())
        return;
    if (fPicture.Shows(CurrentBitmap()))
        fPicture.Refresh(part);
    const QMarginsF reach(FilterReach, FilterReach, FilterReach, FilterReach);
    const QTransform toZoomed = SelectionTransform() * QTransform::fromScale(fGeometry.Scale(), fGeometry.Scale());
    const QRect stale = (toZoomed.mapRect(QRectF(part) + reach) + reach).toAlignedRect();
    fCompositor.ForgetPixels(CurrentLayer().Bitmap() ? CurrentLayer() : Layer(0), stale);
    fStale = fStale.boundingRect() | stale;
    if (fPaintLock == 0)
        viewport()->update();
    Q_EMIT PictureChange();
}

void TZidarUdView::paintEvent(QPaintEvent*)
{
    const bool ready = BringUpToDate();
    QPainter painter(viewport());
    painter.save();
    painter.scale(1 / devicePixelRatioF(), 1 / devicePixelRatioF()); // pixels to pixels
    for (const QRect& outside : QRegion(QRect(QPoint(), ClientSize())) - fBuffer.rect())
        painter.fillRect(outside, IEScreenColor(Background())); // locked since before the view grew
    painter.drawImage(QPoint(), fBuffer);
    if (ready)
        PaintPixelGrid(painter);
    painter.restore();
    if (!ready)
        return;
    PaintSelection(painter);
    if (fTool && !IsEmpty()) {
        painter.save();
        fTool->Paint(painter);
        painter.restore();
    }
    painter.save();
    Q_EMIT DrawBackBuffer(painter);
    painter.restore();
}

QImage TZidarUdView::Picture()
{
    BringUpToDate();
    return fBuffer.copy();
}

// The store gives large images large pages: touching thousands of small ones takes longer than drawing the picture.
void TZidarUdView::AllocateBuffer(QSize size)
{
    constexpr size_t Large = size_t(8) << 20;
    const size_t bytes = size_t(size.width()) * size_t(size.height()) * 4;
    if (bytes > fBufferMemory.Size())
        fBufferMemory.Allocate(std::max(bytes, Large), ieMemory);
    fBuffer = bytes > 0 && bytes <= fBufferMemory.Size()
        ? QImage(fBufferMemory.Data(), size.width(), size.height(), QImage::Format_RGB32)
        : QImage();
}

bool TZidarUdView::BringUpToDate()
{
    if (fPaintLock > 0)
        return false;
    if (UpdateEffectsChains() || fGeometry.ImageSize() != PageSize()
        || !fPicture.Shows(BackgroundBitmap())) // nobody told of the change
        Update();
    if (const QSize size = ClientSize(); size != fGeometry.ViewSize()) // another screen
        fGeometry.SetViewSize(size);
    const QSize size = fGeometry.ViewSize();
    if (fBuffer.size() != size) {
        AllocateBuffer(size);
        fBufferScale = 0;
    }
    if (fBuffer.isNull())
        return false;
    const QRect all(QPoint(), size);
    const QPoint place = fGeometry.ShownRect().topLeft();
    fPicture.LookAt(VisibleRect().toAlignedRect(), fGeometry.Scale());
    const bool hadLayers = std::exchange(fShowsLayers, LayersCount() > 1 || !IsBackgroundPlain());
    QRegion changed = std::exchange(fStale, {});
    if (fShowsLayers || hadLayers)
        changed += fCompositor.Follow(Layers(), fGeometry.Scale());
    if (fBufferScale != fGeometry.Scale() || fShowsLayers != hadLayers) {
        const bool later = fDelayZoomFilter && !IsFast(fZoomFilter);
        fBufferFilter = later ? rfFastLinear : fZoomFilter;
        fBufferScale = fGeometry.Scale();
        fBufferPlace = place;
        DrawArea(all);
        if (later && !IsEmpty())
            fFineFilter.start();
        return true;
    }
    if (place != fBufferPlace)
        ScrollBuffer(place - fBufferPlace);
    for (const QRect& area : changed.translated(place) & all)
        DrawArea(area);
    return true;
}

void TZidarUdView::DrawFine()
{
    if (fPaintLock > 0 || fBufferScale == 0 || fDrag == dragScroll) {
        fFineFilter.start();
        return;
    }
    if (!BringUpToDate())
        return;
    fBufferFilter = fZoomFilter;
    DrawArea(fBuffer.rect());
    viewport()->update();
}

void TZidarUdView::ScrollBuffer(QPoint by)
{
    fBufferPlace += by;
    const QRect all = fBuffer.rect();
    const QRect kept = all.translated(by) & all;
    if (kept.isEmpty()) {
        DrawArea(all);
        return;
    }
    const auto moveRow = [&](int y) {
        std::memmove(fBuffer.scanLine(y) + qsizetype(kept.left()) * 4,
            fBuffer.constScanLine(y - by.y()) + qsizetype(kept.left() - by.x()) * 4, size_t(kept.width()) * 4);
    };
    if (by.y() > 0) {
        for (int y = kept.bottom(); y >= kept.top(); --y)
            moveRow(y);
    } else {
        for (int y = kept.top(); y <= kept.bottom(); ++y)
            moveRow(y);
    }
    for (const QRect& area : QRegion(all) - kept)
        DrawArea(area);
}

// `area` is in pixels of the screen, like the buffer.
void TZidarUdView::DrawArea(const QRect& area)
{
    const QRect image = IsEmpty() ? QRect() : fGeometry.ShownRect() & area;
    QPainter painter(&fBuffer);
    for (const QRect& outside : QRegion(area) - image)
        painter.fillRect(outside, IEScreenColor(Background()));
    if (fBackgroundStyle != iebsSolid && !IsEmpty())
        DrawFrameShadow(area);
    if (fShowsLayers || (!image.isEmpty() && fPicture.HasAlpha())) {
        DrawLayers(painter, fShowsLayers ? area : image);
    } else if (!image.isEmpty()) {
        painter.end();
        fPicture.Draw(fBuffer, image.topLeft(), image.translated(-fGeometry.ShownRect().topLeft()), fGeometry.Scale(),
            fBufferFilter, fBufferFilter != fZoomFilter);
    }
    KeepVisibleChannel(image);
}

void TZidarUdView::DrawFrameShadow(const QRect& area)
{
    QImage part(fBuffer.scanLine(area.top()) + qsizetype(area.left()) * 4, area.width(), area.height(),
        fBuffer.bytesPerLine(), fBuffer.format());
    const QRect image = fGeometry.ShownRect().translated(-area.topLeft());
    const int left = image.left(), top = image.top(), right = left + image.width(), bottom = top + image.height();
    if (fBackgroundStyle == iebsCropShadow) {
        IEDrawShadowBandRight(part, right, top, right + 5, bottom + 3);
        IEDrawShadowBandBottom(part, left, bottom, right + 4, bottom + 5);
    } else if (fBackgroundStyle == iebsSoftShadow) {
        IEDrawSoftRectShadow(part, left, top, right, bottom, 5, 2, 2, clBlack);
    } else {
        IEDrawSoftRectShadow(part, left, top, right, bottom, 10, 0, 0, fGlowColor);
    }
}

void TZidarUdView::DrawChessboard(QPainter& painter, const QRect& area) const
{
    const int square = std::max(1, int(std::lround(fChessboardSize * devicePixelRatioF())));
    QImage squares(2 * square, 2 * square, QImage::Format_RGB32);
    squares.fill(IEScreenColor(fChessboard[0]));
    QPainter onSquares(&squares);
    onSquares.fillRect(square, 0, square, square, IEScreenColor(fChessboard[1]));
    onSquares.fillRect(0, square, square, square, IEScreenColor(fChessboard[1]));
    onSquares.end();
    painter.setBrushOrigin(fGeometry.ShownRect().topLeft());
    painter.fillRect(area, QBrush(squares));
}

void TZidarUdView::KeepVisibleChannel(const QRect& area)
{
    if (VisibleChannel() == ievcAll)
        return;
    const int shift = VisibleChannel() == ievcRed ? 16 : VisibleChannel() == ievcGreen ? 8 : 0;
    for (int y = area.top(); y <= area.bottom(); ++y)
        for (QRgb& pixel : std::span(reinterpret_cast<QRgb*>(fBuffer.scanLine(y)) + area.x(), size_t(area.width())))
            pixel = 0xFF000000 | (pixel >> shift & 255) * 0x010101;
}

void TZidarUdView::PaintPixelGrid(QPainter& painter) const
{
    if (fPixelGridZoom <= 0 || Zoom() < fPixelGridZoom || IsEmpty())
        return;
    const QColor color(128, 128, 128, 110);
    const QRect pixels = VisibleRect().toAlignedRect(), shown = fGeometry.ShownRect() & fBuffer.rect();
    for (int x = pixels.left() + 1; x <= pixels.right(); ++x)
        painter.fillRect(fGeometry.FromImage(QPointF(x, 0)).toPoint().x(), shown.top(), 1, shown.height(), color);
    for (int y = pixels.top() + 1; y <= pixels.bottom(); ++y)
        painter.fillRect(shown.left(), fGeometry.FromImage(QPointF(0, y)).toPoint().y(), shown.width(), 1, color);
}
