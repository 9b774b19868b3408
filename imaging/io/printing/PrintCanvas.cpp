#include "imaging/io/printing/PrintCanvas.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/drawing/Canvas.h"
#include "imaging/io/icc/PictureColors.h"
#include "imaging/io/printing/Printer.h"
#include "imaging/processing/analysis/Sample.h"
#include "imaging/processing/pixels/HiddenColors.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/resample/Resample.h"
#include "imaging/processing/tone/Levels.h"

#include <QBuffer>
#include <QPageLayout>
#include <QPagedPaintDevice>
#include <QPainter>

namespace {

constexpr double ScreenDpi = 96;

QImage PrintedPixels(const TIEBitmap& bitmap, QSizeF room, double gamma, TResampleFilter filter)
{
    const QSize own(bitmap.Width(), bitmap.Height());
    const QSize size = room.boundedTo(own).toSize().expandedTo({ 1, 1 });
    const bool reduces = size != own && filter != rfNone, corrects = gamma > 0 && gamma != 1;
    const bool converts = IEColorsDiffer(bitmap, {}); // the page tells of no profile
    TIEBitmap copy;
    if (reduces && !bitmap.HasAlphaChannel()) {
        copy = IEWorkBitmapLike(bitmap, size.width(), size.height());
        IEResampleBitmapInto(bitmap, copy, filter);
    } else if (converts || corrects || bitmap.HasAlphaChannel()) {
        copy.AssignEx(bitmap);
        IECheckMemory(!copy.IsEmpty() && copy.SetPixelFormat(ie24RGB));
        const TIEHiddenColors covered(copy); // a file would hold them, and show them at the edges of a photo
    }
    if (converts) {
        copy.ColorProfile = bitmap.ColorProfile;
        IEMatchColors(copy, {});
    }
    if (corrects) {
        IECheckMemory(copy.SetPixelFormat(ie24RGB));
        IEGammaCorrect8(copy, TIEArea::Of(copy), gamma, iecRed | iecGreen | iecBlue);
    }
    QImage image = copy.IsEmpty() ? bitmap.ToQImage() : copy.ToQImage().copy(); // the pixels of a bitmap go with it
    if (reduces && image.size() != size) // with alpha: the colours of invisible pixels must not mix in
        image = image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    IECheckMemory(!image.isNull());
    return image;
}

// Beside JPEG of the quality that Qt writes into PDF files. Text and drawings are, photos take many times its room.
bool IsSmallWithoutLoss(const QImage& image)
{
    constexpr int Quality = 94, MostTimes = 2;
    TIEBitmap sample = IESampleOf(TIEBitmap(image));
    IECheckMemory(sample.SetPixelFormat(ie24RGB));
    QBuffer photo;
    photo.open(QIODevice::WriteOnly);
    sample.PixelsAsQImage().save(&photo, "JPG", Quality);
    return qCompress(sample.Scanline(0), qsizetype(sample.RowLen()) * sample.Height()).size()
        <= MostTimes * photo.size();
}

} // namespace

TIEPrintCanvas TIEPrintCanvas::Of(QPainter& painter)
{
    const QPaintDevice& device = *painter.device();
    return { painter, { device.width(), device.height() }, double(device.logicalDpiX()), double(device.logicalDpiY()),
        device.logicalDpiY() / ScreenDpi };
}

QRectF TIEPrintCanvas::Within(const QMarginsF& margins) const
{
    return QRectF({}, Size).adjusted(
        margins.left() * DpiX, margins.top() * DpiY, -margins.right() * DpiX, -margins.bottom() * DpiY);
}

bool TIEPrintCanvas::NewPage() const
{
    auto* const pages = dynamic_cast<QPagedPaintDevice*>(Painter.device());
    if (pages && !pages->newPage())
        throw EIEException("The printer doesn't take another page.");
    return pages != nullptr;
}

QString IEShortenText(const TIECanvas& canvas, const QString& text, double width, TIEMTruncSide side)
{
    QString shown = text;
    for (QString rest = text; !rest.isEmpty() && canvas.TextWidth(shown) > width;) {
        const int unit = (side == iemtsLeft ? rest.back() : rest.front()).isSurrogate() && rest.size() > 1 ? 2 : 1;
        rest = (side == iemtsLeft ? rest.chopped(unit) : rest.sliced(unit)).trimmed();
        shown = side == iemtsLeft ? rest + QStringLiteral("...") : QStringLiteral("...") + rest;
    }
    return shown;
}

int IEPrintHeading(const TIEPrintCanvas& canvas, const TIEPageSettings& page, int pageNo, int index, bool isSheet,
    const TIEPrintingOptions& options, TIEMTruncSide side)
{
    TIEPrintPage told = { index, isSheet, canvas.DpiX, canvas.DpiY, canvas.Size.width() / canvas.DpiX,
        canvas.Size.height() / canvas.DpiY,
        QString(page.Heading)
            .replace(QStringLiteral("###"), pageNo == 0 ? QString() : QStringLiteral(" Page %1").arg(pageNo + 1)),
        { .Height = std::max(IERound(canvas.Size.height() * page.HeadingHeight / 100), 1),
            .Color = page.HeadingColor,
            .Style = fsBold } };
    if (options.OnPrintPage)
        options.OnPrintPage(told);
    const QRectF area = canvas.Within(page.Margins);
    if (told.Heading.isEmpty() || area.isEmpty())
        return 0;
    TIECanvas text(canvas.Painter);
    text.Font = told.HeadingFont;
    const QString heading = IEShortenText(text, told.Heading, IERound(area.width()), side);
    text.DrawText(heading, QPointF(area.center().x(), IETrunc(area.top())), 0, iejCenter);
    return text.TextHeight(heading);
}

void IEPrintBitmap(QPainter& painter, const TIEBitmap& bitmap, const QRectF& box, double gamma, TResampleFilter filter)
{
    if (box.isEmpty() || bitmap.IsEmpty())
        return;
    painter.save();
    const QImage pixels = PrintedPixels(bitmap, box.size(), gamma, filter);
    const bool isForFile = dynamic_cast<QPagedPaintDevice*>(painter.device()) && IEPrinter().Queue.isEmpty();
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.setRenderHint(QPainter::LosslessImageRendering, !isForFile || IsSmallWithoutLoss(pixels));
    painter.drawImage(box, pixels);
    painter.restore();
}

QRectF IEFittedInto(QSizeF size, const QRectF& box)
{
    QRectF fitted({}, size.scaled(box.size(), Qt::KeepAspectRatio));
    fitted.moveCenter(box.center());
    return fitted;
}

QImage IEPreviewPage(const QPageLayout& layout, QSize largest, const QMarginsF& margins,
    const std::function<void(const TIEPrintCanvas&)>& print)
{
    constexpr int Spare = 5;
    constexpr TColor Silver = 0xC0C0C0;
    const QSizeF paper = layout.paintRectPixels(PrinterResolution).size().expandedTo({ 1, 1 });
    const double factor =
        std::min((largest.width() - Spare) / paper.width(), (largest.height() - Spare) / paper.height());
    const auto reduced = [=](double length) { return std::max(IETrunc(length * factor), 1); };
    QImage image(reduced(paper.width()), reduced(paper.height()), QImage::Format_RGB32);
    IECheckMemory(!image.isNull());
    image.fill(Qt::white);

    QPainter painter(&image);
    const double dpi = reduced(PrinterResolution);
    const TIEPrintCanvas canvas = { painter, image.size(), dpi, dpi, dpi / ScreenDpi };
    print(canvas);
    if (const QRectF area = canvas.Within(margins); !area.isEmpty()) {
        painter.setPen(QPen(IEQColor(Silver), 1, Qt::DotLine));
        painter.drawRect(QRect(QPoint(IETrunc(area.left()), IETrunc(area.top())),
            QPoint(IETrunc(area.right()) - 2, IETrunc(area.bottom()) - 2)));
    }
    painter.end();
    return image;
}
