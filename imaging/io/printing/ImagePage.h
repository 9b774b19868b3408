// One image on a page.
#pragma once

#include "imaging/io/printing/PrintCanvas.h"

// `dpi` is the image's resolution, `area` what the margins and the heading leave. Nothing is drawn outside of it.
void IEPrintImageIn(const TIEPrintCanvas& canvas, QRectF area, const TIEBitmap& bitmap, QSize dpi,
    const TIEImagePage& page, const TIEPrintingOptions& options);
