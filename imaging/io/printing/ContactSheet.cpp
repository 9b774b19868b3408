#include "imaging/io/printing/ContactSheet.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/drawing/Canvas.h"
#include "imaging/processing/alpha/Shadow.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <QPainter>

namespace {

TIEBitmap WithShadow(const TIEBitmap& bitmap, TColor background)
{
    constexpr int Radius = 3, Offset = 3, Intensity = 100, AlphaThreshold = 128;
    TIEBitmap shadowed;
    shadowed.AssignEx(bitmap);
    IECheckMemory(!shadowed.IsEmpty() && shadowed.SetPixelFormat(ie24RGB));
    IEAddSoftShadow(shadowed, Radius, Offset, Offset, Intensity, true, {}, AlphaThreshold);
    shadowed.RemoveAlphaChannel(true, background);
    return shadowed;
}

TIEBitmap MiddleOf(const TIEBitmap& bitmap, QSizeF shape)
{
    const QSize size = shape.scaled(bitmap.Width(), bitmap.Height(), Qt::KeepAspectRatio).toSize().expandedTo({ 1, 1 });
    const int x = (bitmap.Width() - size.width()) / 2, y = (bitmap.Height() - size.height()) / 2;
    return IECopyOfArea(bitmap, { x, y, x + size.width(), y + size.height() }, true);
}

} // namespace

int IESheetCount(const TIESheet& sheet, int imageCount)
{
    if (sheet.ColCount < 1 || sheet.RowCount < 1)
        throw EIEException("Invalid rows/cols");
    const int64_t cells = int64_t(sheet.ColCount) * sheet.RowCount;
    return int((imageCount + cells - 1) / cells);
}

TIEContactSheet::TIEContactSheet(const TIEPrintCanvas& canvas, const TIEPageSettings& page, const TIESheet& sheet,
    const TIEGridLook& look, const TIEPrintingOptions& options)
    : fCanvas(canvas)
    , fPage(page)
    , fSheet(sheet)
    , fLook(look)
    , fOptions(options)
    , fGap(sheet.HorzSpace * canvas.DpiX, sheet.VertSpace * canvas.DpiY)
{ }

void TIEContactSheet::BeginPage(int pageNo)
{
    QRectF area = fCanvas.Within(fPage.Margins);
    if (const int heading = IEPrintHeading(fCanvas, fPage, pageNo, pageNo, true, fOptions, fLook.TextTruncSide))
        area.setTop(area.top() + heading + fSheet.HorzSpace * fCanvas.DpiY);
    fOrigin = area.topLeft();
    if (!fCellSize)
        fCellSize.emplace((area.width() - (fSheet.ColCount - 1) * fGap.width()) / fSheet.ColCount,
            (area.height() - (fSheet.RowCount - 1) * fGap.height()) / fSheet.RowCount);
}

QSize TIEContactSheet::LargestImage() const
{
    return fSheet.ClipImages ? QSize() : fCellSize->toSize().expandedTo({ 1, 1 });
}

void TIEContactSheet::Place(int cellIndex, const TIEBitmap& bitmap, QSize shape, const TFrameTexts& texts) const
{
    if (fCellSize->isEmpty())
        return;
    const double pixelWidth = double(shape.width()) / bitmap.Width();
    const double pixelHeight = double(shape.height()) / bitmap.Height();
    const QSizeF step = *fCellSize + fGap;
    const int column = cellIndex % fSheet.ColCount, row = cellIndex / fSheet.ColCount;
    const QRectF cell(fOrigin + QPointF(column * step.width(), row * step.height()), *fCellSize);

    TIEBitmap changed;
    const auto image = [&]() -> const TIEBitmap& { return changed.IsEmpty() ? bitmap : changed; };
    if (fSheet.DropShadow)
        changed = WithShadow(image(), fSheet.BackgroundColor);
    if (fSheet.ClipImages)
        changed = MiddleOf(image(), { cell.width() / pixelWidth, cell.height() / pixelHeight });

    if (const QRectF room = fSheet.ShowText ? PlaceCaptions(cell, texts) : cell; !room.isEmpty()) {
        changed.ColorProfile = bitmap.ColorProfile;
        const QRectF box = IEFittedInto({ image().Width() * pixelWidth, image().Height() * pixelHeight }, room);
        IEPrintBitmap(fCanvas.Painter, image(), box, 1, fOptions.PrintingFilterOnSubsampling);
        if (fSheet.ImageBorder)
            DrawBorder(
                IETrunc(box.left()) - 1, IETrunc(box.top()) - 1, IETrunc(box.right()) + 1, IETrunc(box.bottom()) + 1);
    }
    if (fSheet.CellBorder)
        DrawBorder(IERound(cell.left()) - 1, IERound(cell.top()) - 1, IERound(cell.right()), IERound(cell.bottom()));
}

QRectF TIEContactSheet::PlaceCaptions(QRectF cell, const TFrameTexts& texts) const
{
    const QSize thumb = fLook.ThumbSize;
    const double scale =
        thumb.isEmpty() ? fCanvas.FontScale : std::min(cell.height() / thumb.height(), cell.width() / thumb.width());
    TIECanvas canvas(fCanvas.Painter);
    canvas.Font = fLook.Font;
    canvas.Font.Height = std::max(IERound(std::abs(fLook.Font.Height) * scale), 1) * (fLook.Font.Height < 0 ? -1 : 1);
    const auto place = [&](const QString& text, bool atTop) {
        if (text.isEmpty())
            return;
        const QString shown = IEShortenText(canvas, text, IERound(cell.width()), fLook.TextTruncSide);
        const int height = canvas.TextHeight(shown);
        canvas.DrawText(
            shown, QPointF(cell.center().x(), IETrunc(atTop ? cell.top() : cell.bottom() - height)), 0, iejCenter);
        cell.adjust(0, atTop ? height : 0, 0, atTop ? 0 : -height);
    };
    place(texts.Top, true);
    place(texts.Bottom, false);
    place(texts.Info, false);
    return cell;
}

// Inside these edges; a pixel wide, and on a fine printer enough of them to be seen.
void TIEContactSheet::DrawBorder(int left, int top, int right, int bottom) const
{
    TIECanvas canvas(fCanvas.Painter, false);
    canvas.Pen = { fSheet.BorderColor, std::max(std::floor(fCanvas.FontScale / 2), 1.0) };
    canvas.Brush.Color = clNone;
    canvas.DrawShape(iesRectangle, QRectF(QPointF(left, top), QPointF(right, bottom)));
}
