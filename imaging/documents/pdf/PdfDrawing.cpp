// What the builder puts on a page: images, text and outlines.
#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/documents/pdf/PdfContent.h"
#include "imaging/documents/pdf/PdfFonts.h"
#include "imaging/drawing/Canvas.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/params/PaperSizes.h"
#include "imaging/io/params/Resolution.h"
#include "imaging/processing/resample/ResampleSize.h"

namespace {

// Breaks between words, and inside those that are too wide by themselves.
QStringList BreakIntoLines(QString text, const TIECanvas& measure, int width)
{
    const auto fits = [&](const QString& line) { return measure.TextWidth(line) < width; };
    QStringList lines;
    for (const QString& paragraph : text.replace(u'\r', u' ').split(u'\n')) {
        QString line;
        for (QString word : paragraph.split(u' ', Qt::SkipEmptyParts)) {
            if (!line.isEmpty() && !fits(line + u' ' + word))
                lines += std::exchange(line, {});
            for (qsizetype length = 2; length <= word.size(); ++length)
                if (!fits(word.first(length))) {
                    lines += word.first(length - 1);
                    word.remove(0, std::exchange(length, 1) - 1);
                }
            line += line.isEmpty() ? word : u' ' + word;
        }
        lines += line;
    }
    return lines;
}

void PaintOutline(TIEPDFContent& content, const TIEPDFPaint& paint, bool close)
{
    const bool isFilled = paint.FillColor != clNone;
    if (isFilled)
        content.Fill(paint.FillColor, paint.FillOpacity);
    if (close)
        content.Put("\nh");
    content.Put(isFilled ? "\nB" : "\nS");
}

} // namespace

// ---- Images

QSize IEPDFPaperFor(QSize picture, const TIOParams& params)
{
    constexpr double PointsPerInch = 72;
    const QSize paper(params.PDF_PaperWidth, params.PDF_PaperHeight);
    if (params.DpiX < 1 || params.DpiY < 1)
        return paper;
    const QSizeF sheet(picture.width() * PointsPerInch / params.DpiX, picture.height() * PointsPerInch / params.DpiY);
    if (paper != IEGetPaperDims(iepA4)) {
        const bool isTurned = (sheet.width() > sheet.height()) != (paper.width() > paper.height());
        return isTurned && IEIsNearly(sheet, paper.transposed()) ? paper.transposed() : paper;
    }
    if (IEIsNearlyPaper(sheet))
        return sheet.toSize();
    return sheet.width() > sheet.height() ? paper.transposed() : paper;
}

QRect IEPDFPictureRect(QSize picture, const QRect& printable, TIOPDFImageOptions options)
{
    const QSize room = printable.size().expandedTo({ 1, 1 });
    int width = room.width(), height = room.height();
    IEResolveResampleSize(width, height, picture.width(), picture.height(), true);
    const bool keepsSize = options & iepioShrinkOnly && picture.boundedTo(room) == picture;
    const QSize size = keepsSize ? picture : QSize(width, height);
    const QSize spare = options & iepioCentered ? room - size : QSize(0, 0);
    return { printable.topLeft() + QPoint(spare.width() / 2, spare.height() / 2), size };
}

int TIEPDFBuilder::AddPageWithImage(const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, int insertIndex)
{
    TIEPDFImage image = Encode(bitmap, params, progress);
    if (progress.Aborted())
        return -1;
    const QMargins margins = QMargins() + params.PDF_PageMargin;
    const QSize picture = IESizeInSquarePixels({ bitmap.Width(), bitmap.Height() }, params);
    QSize paper = IEPDFPaperFor({ bitmap.Width(), bitmap.Height() }, params);
    if (paper.isEmpty())
        paper = QSize(IEPixelsToPoints(picture.width()), IEPixelsToPoints(picture.height()))
                    .expandedTo({ 1, 1 })
                    .grownBy(margins);
    AddPage(paper.width(), paper.height(), insertIndex);
    const QRect box = IEPDFPictureRect(picture, QRect({}, paper) - margins, params.PDF_ImageOptions);
    PlaceImage(std::move(image), box, 0, 1);
    return fPageIndex;
}

void TIEPDFBuilder::AddImage(double x, double y, int width, int height, const TIEBitmap& bitmap, double rotation,
    double opacity, TIOParams& params, TProgressRec& progress)
{
    if (width < 0 && height < 0)
        width = height = 0;
    IEResolveResampleSize(width, height, bitmap.Width(), bitmap.Height(), false);
    TIEPDFImage image = Encode(bitmap, params, progress);
    if (!progress.Aborted())
        PlaceImage(std::move(image), QRectF(x, y, width, height), rotation, opacity);
}

void TIEPDFBuilder::AddImage(double x, double y, int width, int height, const TIEBitmap& bitmap, double rotation,
    double opacity, TIOPDFCompression compression)
{
    TIOParams params;
    params.PDF_Compression = compression;
    std::atomic<bool> hasFailed = false;
    TProgressRec progress(hasFailed);
    AddImage(x, y, width, height, bitmap, rotation, opacity, params, progress);
    if (hasFailed)
        throw EIEException("The image can't be added to the document.");
}

void TIEPDFBuilder::PlaceImage(TIEPDFImage image, const QRectF& box, double rotation, double opacity)
{
    TIEPDFContent content(*this);
    content.Translate(content.FromTopLeft().map(box.center()));
    content.Rotate(rotation);
    content.Scale(box.width(), box.height());
    content.Translate({ -0.5, -0.5 });
    content.FillOpacity(opacity);
    content.Image(std::move(image));
}

// ---- Text

void TIEPDFBuilder::AddText(double x, double y, const QString& text, double fontSize, const QString& fontName,
    double rotation, const TIEPDFPaint& paint, TIEPDFRenderingMode mode)
{
    TIEPDFContent content(*this);
    content.Translate(content.FromTopLeft().map(QPointF(x, y + fontSize)));
    content.Rotate(rotation);
    content.Fill(paint.FillColor, paint.FillOpacity);
    content.Stroke(paint.LineColor, paint.LineOpacity, paint.LineWidth);
    content.Text(text, fontName, fontSize, mode);
}

void TIEPDFBuilder::AddText(
    double x, double y, const QString& text, double fontSize, const TFont& font, double rotation, double opacity)
{
    AddText(x, y, text, fontSize, IEPDFStandardFontName(font.Name, font.Style, true), rotation,
        { font.Color, 1, opacity, font.Color, opacity }, iepdfFillText);
}

void TIEPDFBuilder::AddText(
    const QRect& rect, const QString& text, double fontSize, const TFont& font, double rotation, double opacity)
{
    TIECanvas measure;
    measure.Font = font;
    measure.Font.Height = -IETrunc(fontSize);
    const int lineHeight = measure.TextHeight(QStringLiteral(" "));
    int top = rect.top();
    for (const QString& line : BreakIntoLines(text, measure, rect.width())) {
        if (!line.isEmpty())
            AddText(rect.left(), top, line, fontSize, font, rotation, opacity);
        top += lineHeight;
    }
}

// ---- Outlines

void TIEPDFBuilder::AddLinePath(
    std::span<const TDPoint> points, bool closed, const TIEPDFPaint& paint, TIEPDFEndingCap cap)
{
    for (auto first = points.begin(); first != points.end();) {
        const auto end = std::find_if(first, points.end(), IEIsBreakPoint);
        const bool isLast = end == points.end();
        if (first != end)
            AddOnePath({ first, end }, closed || (!isLast && end->X == IEClosingBreak.X), paint, cap);
        first = isLast ? end : end + 1;
    }
}

void TIEPDFBuilder::AddOnePath(
    std::span<const TDPoint> points, bool closed, const TIEPDFPaint& paint, TIEPDFEndingCap cap)
{
    TIEPDFContent content(*this);
    content.Stroke(paint.LineColor, paint.LineOpacity, paint.LineWidth);
    content.Put("\n");
    for (const char* name = " m "; const TDPoint& point : points) {
        const QPointF at = content.FromTopLeft().map(point.ToQPointF());
        content.Put(IEPDFNumber(at.x()) + ' ' + IEPDFNumber(at.y()) + std::exchange(name, " l "));
    }
    content.LineCap(cap);
    PaintOutline(content, paint, closed);
}

void TIEPDFBuilder::AddEllipse(double x1, double y1, double x2, double y2, const TIEPDFPaint& paint)
{
    constexpr double Kappa = 0.552284749831; // makes a Bézier curve a quarter of a circle
    TIEPDFContent content(*this);
    const QRectF box = content.FromTopLeft().mapRect(QRectF(QPointF(x1, y1), QPointF(x2, y2)).normalized());
    const QPointF middle = box.center(), across(box.width() / 2, 0), up(0, box.height() / 2);
    content.Stroke(paint.LineColor, paint.LineOpacity, paint.LineWidth);
    content.Operator({ box.left(), middle.y() }, "m");
    for (QPointF from = -across; const QPointF to : { up, across, -up, -across }) {
        content.Curve(middle + from + to * Kappa, middle + to + from * Kappa, middle + to);
        from = to;
    }
    PaintOutline(content, paint, paint.FillColor == clNone);
}

void TIEPDFBuilder::AddShape(
    double x1, double y1, double x2, double y2, TIEShape shape, int angle, const TIEPDFPaint& paint)
{
    if (shape == iesEllipse)
        return AddEllipse(x1, y1, x2, y2, paint);
    const double width = x2 - x1, height = y2 - y1, ratio = width == 0 || height == 0 ? 1 : width / height;
    AddLinePath(
        IEGetShapePoints(shape, IERound(x1), IERound(y1), IERound(width), IERound(height), angle, false, 0, ratio),
        shape < iesBalloon || shape > iesZoomOut, paint);
}
