// Bitmaps as the image objects of a PDF file (PDF Reference 1.4, sections 3.3 and 4.8).
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/documents/pdf/PdfObjects.h"
#include "imaging/io/registry/ParamTypes.h"

class TIEBitmap;
class TIOParams;

// Fax codings are for bits. Without loss, a scan in colors would take several times as much.
TIOPDFCompression IEPDFCompressionOfColors(TIOPDFCompression chosen);

struct TIEPDFImage
{
    std::unique_ptr<TIEPDFStreamObject> Pixels;
    std::unique_ptr<TIEPDFStreamObject> SoftMask; // where something is transparent
};

// Compresses as params.PDF_Compression says, straight into `cache`. The record gets what was written: its bits, and
// a fax coding in place of JPEG for a 1-bit image. After a stop or failure the result is worthless.
TIEPDFImage IEEncodePDFImage(
    const TIEBitmap& bitmap, TIOParams& params, const std::shared_ptr<QIODevice>& cache, TProgressRec& progress);
