// A page that is printed on, and what all kinds of pages put on it. Places are in the device's pixels.
#pragma once

#include "imaging/io/printing/PrintSettings.h"

class QPageLayout;
class QPainter;
class TIECanvas;

struct TIEPrintCanvas
{
    static TIEPrintCanvas Of(QPainter& painter); // all of its device, in inches

    QPainter& Painter;
    QSize Size;
    double DpiX = 1, DpiY = 1; // pixels in the unit of the settings
    double FontScale = 1; // pixels for one of the screen

    QRectF Within(const QMarginsF& margins) const; // empty when they leave nothing
    bool NewPage() const; // false: the device has only one
};

// Cut and marked with "..." until it fits.
QString IEShortenText(const TIECanvas& canvas, const QString& text, double width, TIEMTruncSide side);

// Answers the height of the heading; 0 without one. `index` is what OnPrintPage is told.
int IEPrintHeading(const TIEPrintCanvas& canvas, const TIEPageSettings& page, int pageNo, int index, bool isSheet,
    const TIEPrintingOptions& options, TIEMTruncSide side = iemtsLeft);

// Reduced with the filter where the device has fewer pixels than the bitmap.
void IEPrintBitmap(QPainter& painter, const TIEBitmap& bitmap, const QRectF& box, double gamma, TResampleFilter filter);
QRectF IEFittedInto(QSizeF size, const QRectF& box); // in its middle

constexpr int PrinterResolution = 600; // dots an inch

// The page, reduced to a little less than `largest`, with what `print` draws and its margins dotted.
QImage IEPreviewPage(const QPageLayout& layout, QSize largest, const QMarginsF& margins,
    const std::function<void(const TIEPrintCanvas&)>& print);
