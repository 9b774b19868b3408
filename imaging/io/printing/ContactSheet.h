// Images in the cells of a page, with their captions.
#pragma once

#include "imaging/io/printing/PrintCanvas.h"

#include <optional>

int IESheetCount(const TIESheet& sheet, int imageCount); // raises "Invalid rows/cols"

class TIEContactSheet
{
public:
    // All of these must outlive it.
    TIEContactSheet(const TIEPrintCanvas& canvas, const TIEPageSettings& page, const TIESheet& sheet,
        const TIEGridLook& look, const TIEPrintingOptions& options);

    void BeginPage(int pageNo); // with its heading; the first call fixes the size of the cells
    QSize LargestImage() const; // more pixels than these aren't printed
    // Row by row. The shape is the size in square pixels.
    void Place(int cellIndex, const TIEBitmap& bitmap, QSize shape, const TFrameTexts& texts) const;

private:
    QRectF PlaceCaptions(QRectF cell, const TFrameTexts& texts) const; // answers what they leave
    void DrawBorder(int left, int top, int right, int bottom) const;

    const TIEPrintCanvas& fCanvas;
    const TIEPageSettings& fPage;
    const TIESheet& fSheet;
    const TIEGridLook& fLook;
    const TIEPrintingOptions& fOptions;
    const QSizeF fGap;
    QPointF fOrigin; // of the first cell
    std::optional<QSizeF> fCellSize;
};
