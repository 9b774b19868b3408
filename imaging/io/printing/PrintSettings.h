// How images go on paper. Lengths are inches, and pixels for sheets that become bitmaps or files.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/ResampleFilter.h"
#include "imaging/drawing/Styles.h"

#include <QMarginsF>

struct TIEPrintCanvas;

enum TIESize : uint8_t {
    ieszNormal, // as the image's resolution says
    ieszFitToPage,
    ieszShrinkToFit, // normal, unless that is too large
    ieszStretchToPage,
    ieszFillPage, // what overhangs is cut off
    ieszSpecified
};

struct TIEPageSettings
{
    QMarginsF Margins = {};
    QString Heading = {}; // "###" stands for " Page 2" and so on, and for nothing on the first page
    double HeadingHeight = 3; // percent of the page's
    TColor HeadingColor = clBlack;
};

// One image on a page.
struct TIEImagePage
{
    TIEVAlign VerticalPos = ievCenter;
    TIEHAlign HorizontalPos = iehCenter;
    TIESize Size = ieszFitToPage;
    QSizeF SpecSize = { 6, 4 };
    double GammaCorrection = 1;
    bool PrintAnnotations = false;
    bool PrintLayers = true; // of a view; else its current image alone
    bool AutoOrient = false; // turns a lying image on a standing page, and the other way round
};

// A contact sheet: many images on a page.
struct TIESheet
{
    int ColCount = 4;
    int RowCount = 5;
    double HorzSpace = 0;
    double VertSpace = 0;
    bool PrintSelected = false;
    bool CellBorder = false;
    bool ImageBorder = false;
    bool ShowText = true;
    bool DropShadow = false;
    bool ClipImages = false; // to the shape of the cell
    TColor BorderColor = clBlack;
    TColor BackgroundColor = clWhite; // of bitmaps and files
};

// What the print dialog remembers.
struct TIOPrintPreviewParams
{
    TIEPageSettings Page = { .Margins = { 1 / 2.54, 1 / 2.54, 1 / 2.54, 1 / 2.54 } };
    TIEImagePage Image;
    TIESheet Sheet = { .HorzSpace = 0.4 / 2.54, .VertSpace = 0.4 / 2.54 };
};

// A page is about to be drawn; the handler may change its heading.
struct TIEPrintPage
{
    int Index; // of the sheet, or of the frame
    bool ThumbnailPrinting;
    double DpiX, DpiY;
    double PrintWidth, PrintHeight;
    QString Heading;
    TFont HeadingFont;
};

// What both hubs have for printing.
struct TIEPrintingOptions
{
    TResampleFilter PrintingFilterOnSubsampling = rfFastLinear;
    bool PrintingMaintainAR = true; // in a size that is specified
    bool ResetPrinter = true; // the print dialog first looks whether the printer is still there
    TIOPrintPreviewParams PrintPreviewParams;
    std::function<void(TIEPrintPage& page)> OnPrintPage;
};

enum TIEMTruncSide : uint8_t { iemtsLeft, iemtsRight }; // which end of a long text stays

// Above the image, and two lines below it.
struct TFrameTexts
{
    QString Top = {};
    QString Info = {};
    QString Bottom = {};
};

// Captions stand to their cell as they do to a thumbnail of the grid.
struct TIEGridLook
{
    QSize ThumbSize = {}; // empty: the font keeps its size
    TFont Font = { .Height = -11 };
    TIEMTruncSide TextTruncSide = iemtsLeft;
};
