// JPEG data inside TIFF pages.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/jpeg/JpegCodec.h"
#include "imaging/codecs/tiff/TiffContext.h"
#include "imaging/io/params/IOParams.h"

// Decodes strips that are JPEG streams of their own, with tables for all of them in the page's directory.
class TTIFFJPEGStrips
{
public:
    explicit TTIFFJPEGStrips(const TTIFFReaderContext& page);

    // The strip's image, until the next call; empty when there is none. `isComplete`: all of its rows are there.
    const TIEBitmap& Decode(QByteArrayView data, const TProgressRec& progress, bool& isComplete);
    // Whether the image's colours are ready, as ie24RGB has them; else they are the samples of the page.
    bool HasColors() const { return fHasColors; }

private:
    const TTIFFReaderContext& fPage;
    TIEJpegReader fReader;
    TIOParams fParams; // what a strip says of itself isn't true of the page
    TIEBitmap fStrip;
    bool fHasColors = false;
};

int IETIFFJpegQuality(const TTIFFReaderContext& page); // -1: not known, or compressed otherwise

// Pages of early writers, which kept the parts of a JPEG stream in several places.
void IEReadOldJpegTIFF(const TTIFFReaderContext& page, TIEBitmap& target, TProgressRec& progress);
