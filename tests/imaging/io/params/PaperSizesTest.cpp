#include "imaging/io/params/PaperSizes.h"

TEST(PaperSizes, SizeAndLayoutOfPdfPages)
{
    TIOPDFFields pdf;
    EXPECT_EQ(PDF_PaperSize(pdf), iepA4);
    SetPDF_PaperLayout(pdf, ielLandscape);
    EXPECT_EQ(pdf.PDF_PaperWidth, 842);
    EXPECT_EQ(PDF_PaperSize(pdf), iepA4);
    SetPDF_PaperSize(pdf, iepLetter);
    EXPECT_EQ(pdf.PDF_PaperWidth, 792);
    SetPDF_PaperSize(pdf, iepLedger); // a lying sheet by itself
    EXPECT_EQ(pdf.PDF_PaperWidth, 1224);
    EXPECT_EQ(PDF_PaperLayout(pdf), ielPortrait);
    EXPECT_EQ(PDF_PaperSize(pdf), iepLedger);
    SetPDF_PaperLayout(pdf, ielLandscape);
    SetPDF_PaperSize(pdf, iepUnknown);
    EXPECT_EQ(pdf.PDF_PaperWidth, 1224);
    EXPECT_EQ(IEFindPaperSize(842, 595), iepUnknown);
    EXPECT_EQ(IEPixelsToPoints(55), 36);

    TIOPSFields ps;
    SetPS_PaperSize(ps, iepAuto);
    EXPECT_EQ(PS_PaperSize(ps), iepA4);
    ps.PS_PaperWidth = ps.PS_PaperHeight = 0;
    EXPECT_EQ(PS_PaperSize(ps), iepUnknown);
}

TEST(PaperSizes, PdfDates)
{
    const QDateTime date(QDate(2024, 1, 31), QTime(15, 45), Qt::OffsetFromUTC, -5400);
    EXPECT_EQ(IEDateTimeToPDFDate(date), "D:20240131154500-01'30'");
    for (const char* text : { "D:20240131154500+01'00'", " 20240131154500", "20240131154500Z" })
        EXPECT_EQ(IEPDFDateToDateTime(text), QDateTime(QDate(2024, 1, 31), QTime(15, 45))) << text;
    for (const char* text : { "", "D:", "20240131", "20240231154500", "2024x131154500" })
        EXPECT_FALSE(IEPDFDateToDateTime(text).isValid()) << text;
}
