// Bitmaps as the image objects of a PDF file (PDF Reference 1.4, sections 3.3 and 4.8).
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/documents/pdf/PdfObjects.h"
#include "imaging/io/registry/ParamTypes.h"

class TIEBitmap;
class TIOParams;

// Fax codings are for bits. Who has chosen nothing else for colours, as at first, has chosen nothing.
bool IEIsPDFCompressionOpen(TIOPDFCompression chosen);
// How the picture is stored: where that is open, without loss, unless it takes more than twice the room of JPEG.
TIOPDFCompression IEPDFCompressionOf(const TIEBitmap& bitmap, TIOPDFCompression chosen);
int IEPDFQualityOf(const TIOParams& params); // of JPEG

struct TIEPDFImage
{
    std::unique_ptr<TIEPDFStreamObject> Pixels;
    std::unique_ptr<TIEPDFStreamObject> SoftMask; // where something is transparent
};

// Compresses as params.PDF_Compression says, straight into `cache`. The record gets the bits that were written, and
// a fax coding in place of JPEG for a 1-bit image; what nobody has chosen stays open for the next picture. After a stop
// or failure the result is worthless.
TIEPDFImage IEEncodePDFImage(
    const TIEBitmap& bitmap, TIOParams& params, const std::shared_ptr<QIODevice>& cache, TProgressRec& progress);
