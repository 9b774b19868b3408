#include "imaging/io/printing/ImagePage.h"

#include <QPainter>

namespace {

QSizeF PrintedSize(const TIEImagePage& page, QSizeF normal, QSizeF room, QSizeF specified, bool maintainAR)
{
    switch (page.Size) {
    case ieszNormal:
        return normal;
    case ieszShrinkToFit:
        return normal.scaled(room.boundedTo(normal), Qt::KeepAspectRatio);
    case ieszStretchToPage:
        return room;
    case ieszFillPage:
        return normal.scaled(room, Qt::KeepAspectRatioByExpanding);
    case ieszSpecified:
        return maintainAR ? normal.scaled(specified, Qt::KeepAspectRatio) : specified;
    default:
        return normal.scaled(room, Qt::KeepAspectRatio);
    }
}

} // namespace

void IEPrintImageIn(const TIEPrintCanvas& canvas, QRectF area, const TIEBitmap& bitmap, QSize dpi,
    const TIEImagePage& page, const TIEPrintingOptions& options)
{
    if (area.isEmpty() || bitmap.IsEmpty())
        return;
    if (dpi.isEmpty())
        dpi = { 96, 96 };
    const QSizeF inches(double(bitmap.Width()) / dpi.width(), double(bitmap.Height()) / dpi.height());
    const bool turns = page.AutoOrient
        && (inches.width() - inches.height()) * (area.width() / canvas.DpiX - area.height() / canvas.DpiY) < 0;
    const auto onDevice = [&](QSizeF size) {
        size = turns ? size.transposed() : size;
        return QSizeF(size.width() * canvas.DpiX, size.height() * canvas.DpiY);
    };
    const QSizeF size =
        PrintedSize(page, onDevice(inches), area.size(), onDevice(page.SpecSize), options.PrintingMaintainAR);
    const QSizeF spare = area.size() - size;
    const QPointF corner(spare.width() * int(page.HorizontalPos) / 2, spare.height() * int(page.VerticalPos) / 2);

    QPainter& painter = canvas.Painter;
    painter.save();
    painter.setClipRect(area, Qt::IntersectClip);
    painter.translate(area.topLeft() + corner);
    if (turns) {
        painter.translate(0, size.height());
        painter.rotate(-90);
    }
    IEPrintBitmap(painter, bitmap, { QPointF(), turns ? size.transposed() : size }, page.GammaCorrection,
        options.PrintingFilterOnSubsampling);
    painter.restore();
}
