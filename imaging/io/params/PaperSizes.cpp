#include "imaging/io/params/PaperSizes.h"

#include "imaging/bitmap/Rounding.h"

#include <QCoreApplication>

namespace {

struct TPaper
{
    const char* Name;
    int Width;
    int Height;
};

// By TIOPDFPaperSize. Ledger and Tabloid are one sheet, lying and standing.
constexpr TPaper Papers[] = {
    { "A0", 2380, 3368 },
    { "A1", 1684, 2380 },
    { "A2", 1190, 1684 },
    { "A3", 842, 1190 },
    { "A4", 595, 842 },
    { "A5", 421, 595 },
    { "A6", 297, 421 },
    { "B5", 501, 709 },
    { "US Letter", 612, 792 },
    { "US Legal", 612, 1008 },
    { "US Ledger", 1224, 792 },
    { "US Tabloid", 792, 1224 },
    { "Auto", 0, 0 },
};
static_assert(std::size(Papers) == iepUnknown);

bool IsLedgerOrTabloid(int width, int height)
{
    return std::max(width, height) == 1224 && std::min(width, height) == 792;
}

} // namespace

TIOPDFPaperSize IEFindPaperSize(int width, int height)
{
    for (int size = 0; size < iepUnknown; size++)
        if (Papers[size].Width == width && Papers[size].Height == height)
            return TIOPDFPaperSize(size);
    return iepUnknown;
}

QSize IEGetPaperDims(TIOPDFPaperSize size, TIEPageLayout layout)
{
    if (size >= iepUnknown)
        return QSize(0, 0);
    const QSize paper(Papers[size].Width, Papers[size].Height);
    return layout == ielLandscape ? paper.transposed() : paper;
}

bool IEIsNearly(QSizeF points, QSize paper)
{
    constexpr double Tolerance = 0.03;
    const auto isNear = [](double side, int of) { return std::abs(side - of) <= Tolerance * of; };
    return isNear(points.width(), paper.width()) && isNear(points.height(), paper.height());
}

bool IEIsNearlyPaper(QSizeF points)
{
    return std::ranges::any_of(Papers, [&](const TPaper& paper) {
        const QSize size(paper.Width, paper.Height);
        return IEIsNearly(points, size) || IEIsNearly(points, size.transposed());
    });
}

QString IEPaperSizeName(TIOPDFPaperSize size)
{
    return size < iepUnknown ? QCoreApplication::translate("PaperSizes", Papers[size].Name) : QString();
}

int IEPixelsToPoints(int pixels)
{
    return IERound(pixels / 110.0 * 72); // halves to even
}

TIOPDFPaperSize PS_PaperSize(const TIOPSFields& ps)
{
    const TIOPDFPaperSize size = IEFindPaperSize(ps.PS_PaperWidth, ps.PS_PaperHeight);
    return size == iepAuto ? iepUnknown : size;
}

void SetPS_PaperSize(TIOPSFields& ps, TIOPDFPaperSize size)
{
    if (size >= iepAuto)
        return;
    ps.PS_PaperWidth = Papers[size].Width;
    ps.PS_PaperHeight = Papers[size].Height;
}

TIOPDFPaperSize PDF_PaperSize(const TIOPDFFields& pdf)
{
    return PDF_PaperLayout(pdf) == ielLandscape ? IEFindPaperSize(pdf.PDF_PaperHeight, pdf.PDF_PaperWidth)
                                                : IEFindPaperSize(pdf.PDF_PaperWidth, pdf.PDF_PaperHeight);
}

void SetPDF_PaperSize(TIOPDFFields& pdf, TIOPDFPaperSize size)
{
    if (size >= iepUnknown)
        return;
    const bool turns = size != iepLedger && size != iepTabloid;
    const QSize paper = IEGetPaperDims(size, turns ? PDF_PaperLayout(pdf) : ielPortrait);
    pdf.PDF_PaperWidth = paper.width();
    pdf.PDF_PaperHeight = paper.height();
}

TIEPageLayout PDF_PaperLayout(const TIOPDFFields& pdf)
{
    const bool lying = pdf.PDF_PaperHeight < pdf.PDF_PaperWidth;
    return lying && !IsLedgerOrTabloid(pdf.PDF_PaperWidth, pdf.PDF_PaperHeight) ? ielLandscape : ielPortrait;
}

void SetPDF_PaperLayout(TIOPDFFields& pdf, TIEPageLayout layout)
{
    if (layout != PDF_PaperLayout(pdf) && !IsLedgerOrTabloid(pdf.PDF_PaperWidth, pdf.PDF_PaperHeight))
        std::swap(pdf.PDF_PaperWidth, pdf.PDF_PaperHeight);
}

QDateTime IEPDFDateToDateTime(const QString& text)
{
    QString digits = text.trimmed();
    if (digits.size() > 2 && digits[1] == ':')
        digits.remove(0, 2);
    return QDateTime::fromString(digits.left(14), QStringLiteral("yyyyMMddHHmmss"));
}

QString IEDateTimeToPDFDate(const QDateTime& date)
{
    return date.isValid() ? date.toString(QStringLiteral("'D:'yyyyMMddHHmmss")) + IEPDFTimeZoneText(date, '\'')
                          : QString();
}

QString IEPDFTimeZoneText(const QDateTime& date, char separator)
{
    const int minutes = date.offsetFromUtc() / 60;
    const QString text = QString::asprintf(
        "%c%02d%c%02d", minutes < 0 ? '-' : '+', std::abs(minutes) / 60, separator, std::abs(minutes) % 60);
    return separator == '\'' ? text + separator : text;
}

QDateTime PDF_CreateDate2(const TIOPDFFields& pdf)
{
    return IEPDFDateToDateTime(pdf.PDF_CreateDate);
}

QDateTime PDF_ModifyDate2(const TIOPDFFields& pdf)
{
    return IEPDFDateToDateTime(pdf.PDF_ModifyDate);
}
