// Named paper sizes, the page options of PostScript and PDF files, and the dates of PDF files.
#pragma once

#include "imaging/io/params/FormatFields.h"

// Points are 1/72 inch. A size that isn't in the table is iepUnknown, and 0 x 0.
TIOPDFPaperSize IEFindPaperSize(int width, int height);
QSize IEGetPaperDims(TIOPDFPaperSize size, TIEPageLayout layout = ielPortrait);
bool IEIsNearly(QSizeF points, QSize paper); // as what a scanner makes of a sheet
bool IEIsNearlyPaper(QSizeF points); // any of them, standing or lying
QString IEPaperSizeName(TIOPDFPaperSize size); // "US Letter"
int IEPixelsToPoints(int pixels); // of a page that takes an image's size: 110 pixels make an inch

// iepAuto and iepUnknown leave the page of a PostScript file as it is, iepUnknown that of a PDF file.
TIOPDFPaperSize PS_PaperSize(const TIOPSFields& ps);
void SetPS_PaperSize(TIOPSFields& ps, TIOPDFPaperSize size);
TIOPDFPaperSize PDF_PaperSize(const TIOPDFFields& pdf);
void SetPDF_PaperSize(TIOPDFFields& pdf, TIOPDFPaperSize size); // keeps the layout
TIEPageLayout PDF_PaperLayout(const TIOPDFFields& pdf);
void SetPDF_PaperLayout(TIOPDFFields& pdf, TIEPageLayout layout);

// "D:20240131154500+01'00'", as local time; the zone is not read. No date gives no text, and no text an invalid date.
QDateTime IEPDFDateToDateTime(const QString& text);
QString IEDateTimeToPDFDate(const QDateTime& date);
QDateTime PDF_CreateDate2(const TIOPDFFields& pdf);
QDateTime PDF_ModifyDate2(const TIOPDFFields& pdf);
QString IEPDFTimeZoneText(const QDateTime& date, char separator); // "+01'00'" or, with ':', "+01:00"
