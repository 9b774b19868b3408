#include "imaging/bitmap/Exception.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/multiframe/MultiFrameWork.h"
#include "imaging/io/multiframe/SheetNames.h"
#include "imaging/io/params/Resolution.h"
#include "imaging/io/printing/ContactSheet.h"
#include "imaging/io/printing/PrintJob.h"
#include "imaging/io/printing/Printer.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <QFileInfo>
#include <QImage>

namespace {

TIESheet OnPaper(TIESheet sheet)
{
    sheet.BackgroundColor = clWhite;
    return sheet;
}

QSize SizeInSquarePixels(const TIEBitmap& bitmap, const TIOParams& record)
{
    const QSize size(bitmap.Width(), bitmap.Height());
    return IELiesOnItsSide(bitmap.Change) ? IESizeInSquarePixels(size.transposed(), record).transposed()
                                          : IESizeInSquarePixels(size, record);
}

} // namespace

QString IENameOfSheet(const QString& fileName, int pageNo)
{
    const QString suffix = QFileInfo(fileName).suffix();
    const qsizetype stem = fileName.size() - (suffix.isEmpty() ? 0 : suffix.size() + 1);
    return pageNo == 0 ? fileName : QString(fileName).insert(stem, u'_' + QString::number(pageNo + 1));
}

// A frame that isn't decoded yet goes into `decoded`, so that printing a long document doesn't keep all its pages.
TIEBitmap& TZidarUdMIO::FrameToPrint(int index, TIEBitmap& decoded, QSize enough)
{
    const bool isThere = IEMBitmap() && index >= 0 && index < IEMBitmap()->Count();
    TIEMultiBitmap::TFrame* const frame = isThere ? &IEMBitmap()->Peek(index) : nullptr;
    if (frame && frame->Source) {
        std::atomic<bool> hasFailed = false;
        TProgressRec progress(hasFailed);
        frame->Source->Read(decoded, progress, enough);
    }
    TIEBitmap& bitmap = frame && !frame->Source ? *frame->Bitmap : decoded;
    if (bitmap.IsEmpty())
        throw EIEException("Bitmap is unavailable");
    return bitmap;
}

// ---- One frame on each page

std::vector<int> TZidarUdMIO::FramesToPrint(int imageIndex) const
{
    if (imageIndex == AllFrames)
        return FramesToSave(false);
    if (imageIndex != SelectedFrames || !fMView)
        return { imageIndex == SelectedFrames ? 0 : imageIndex };
    if (const int visible = fMView->IOVisibleFrame(); visible >= 0)
        return { visible };
    std::vector<int> selected = fMView->IOSelectedImages();
    std::ranges::sort(selected);
    return selected;
}

void TZidarUdMIO::WithHubOfFrame(int index, const std::function<void(TZidarUdIO&)>& print)
{
    TIEBitmap decoded;
    TZidarUdIO io(FrameToPrint(index, decoded));
    if (const auto& record = IEMBitmap()->Peek(index).Params; record && record.get() != &io.Params())
        io.AssignParams(*record);
    static_cast<TIEPrintingOptions&>(io) = *this;
    print(io);
}

void TZidarUdMIO::PrintImage(
    int imageIndex, const TIEPrintCanvas* canvas, const TIEPageSettings& page, const TIEImagePage& image, int pageNo)
{
    const TWork work(*this, ietPrinting);
    const std::vector<int> frames = FramesToPrint(imageIndex);
    const int count = int(frames.size());
    IEPrintPages(canvas, count, [&](const TIEPrintCanvas& target, int i) {
        const int index = frames[size_t(i)];
        WithHubOfFrame(index, [&](TZidarUdIO& io) { io.PrintImage(&target, page, image, pageNo + i, index); });
        Report(i + 1, count, 0);
        return !fAborting;
    });
}

void TZidarUdMIO::PrintImagePos(
    int imageIndex, const TIEPrintCanvas* canvas, const QRectF& place, double gamma, bool printAnnotations)
{
    WithHubOfFrame(imageIndex, [&](TZidarUdIO& io) { io.PrintImagePos(canvas, place, gamma, printAnnotations); });
}

// ---- Contact sheets

int TZidarUdMIO::SheetCount(const TIESheet& sheet) const
{
    return IESheetCount(sheet, int(FramesToSave(sheet.PrintSelected).size()));
}

void TZidarUdMIO::LayOutSheet(
    const TIEPrintCanvas& canvas, const TIEPageSettings& page, const TIESheet& sheet, int pageNo, bool reports)
{
    const int pageCount = SheetCount(sheet);
    const std::vector<int> frames = FramesToSave(sheet.PrintSelected);
    const int64_t cells = int64_t(sheet.ColCount) * sheet.RowCount, first = std::clamp(pageNo, 0, pageCount) * cells;
    const int count = int(std::min(std::ssize(frames) - first, cells));

    TIEGridLook look = fMView ? fMView->IOLook() : TIEGridLook();
    if (IEQColor(sheet.BackgroundColor).lightness() < 96)
        look.Font.Color = clWhite;
    TIEContactSheet layout(canvas, page, sheet, look, *this);
    layout.BeginPage(std::max(pageNo, 0));
    for (int i = 0; i < count && !fAborting; ++i) {
        const int index = frames[size_t(first + i)];
        TIEBitmap decoded;
        const TIEBitmap& bitmap = FrameToPrint(index, decoded, layout.LargestImage());
        TFrameTexts texts = fMView ? fMView->IOTexts(index) : TFrameTexts();
        if (texts.Top.isEmpty() && texts.Info.isEmpty() && texts.Bottom.isEmpty())
            texts.Bottom = QFileInfo(IEMBitmap()->Peek(index).Name).fileName();
        layout.Place(i, bitmap, SizeInSquarePixels(bitmap, *Params(index)), texts);
        if (reports)
            Report(int(first) + i, int(frames.size()), 0);
    }
}

void TZidarUdMIO::PrintImages(const TIEPrintCanvas* canvas, const TIEPageSettings& page, const TIESheet& sheet)
{
    const TWork work(*this, ietPrinting);
    IEPrintPages(canvas, SheetCount(sheet), [&](const TIEPrintCanvas& target, int pageNo) {
        LayOutSheet(target, page, OnPaper(sheet), pageNo, true);
        return !fAborting;
    });
}

QImage TZidarUdMIO::PreviewPrintImages(
    QSize largest, const TIEPrinter* printer, const TIEPageSettings& page, const TIESheet& sheet, int pageNo)
{
    const TWork work(*this, ietPrinting);
    return IEPreviewPage((printer ? *printer : IEPrinter()).Layout, largest, page.Margins,
        [&](const TIEPrintCanvas& canvas) { LayOutSheet(canvas, page, OnPaper(sheet), pageNo, true); });
}

void TZidarUdMIO::DrawSheet(
    TIEBitmap& dest, QSize size, const TIEPageSettings& page, const TIESheet& sheet, int pageNo, bool reports)
{
    QImage image(size, QImage::Format_RGB32);
    IECheckMemory(!image.isNull());
    image.fill(IEQColor(sheet.BackgroundColor));
    QPainter painter(&image);
    LayOutSheet({ painter, size }, page, sheet, pageNo, reports);
    painter.end();
    dest.FromQImage(image);
    dest.RemoveAlphaChannel();
    IECheckMemory(!dest.IsEmpty() && dest.SetPixelFormat(ie24RGB));
}

int TZidarUdMIO::PrintImagesToBitmap(
    TIEBitmap* dest, QSize size, const TIEPageSettings& page, const TIESheet& sheet, int pageNo)
{
    const int pageCount = SheetCount(sheet);
    if (dest) {
        const TWork work(*this, ietPrinting);
        DrawSheet(*dest, size, page, sheet, pageNo, true);
    }
    return pageCount;
}

void TZidarUdMIO::PrintImagesToFile(const QString& fileName, int jpegQuality, QSize size, const TIEPageSettings& page,
    const TIESheet& sheet, int pageNo)
{
    const TWork work(*this, ietPrinting);
    const int pageCount = SheetCount(sheet);
    const auto save = [&](int number, const QString& name) {
        TZidarUdIO io;
        DrawSheet(*io.IEBitmap(), size, page, sheet, number, pageNo >= 0);
        io.Params().JPEG_Quality = jpegQuality;
        if (!fAborting && !io.SaveToFile(name))
            throw EIEException(QStringLiteral("Unable to save to %1").arg(name).toStdString());
    };
    if (pageNo >= 0)
        save(pageNo, fileName);
    for (int i = 0; pageNo < 0 && i < pageCount && !fAborting; ++i) {
        save(i, IENameOfSheet(fileName, i));
        Report(i, pageCount, 0);
    }
}
