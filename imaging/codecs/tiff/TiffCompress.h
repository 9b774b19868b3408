// Compresses the strips of a TIFF page while its rows arrive.
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/codecs/tiff/TiffWriterContext.h"

#include <memory>

class TTIFFStripEncoder
{
public:
    virtual ~TTIFFStripEncoder() = default;
    virtual void PutRow(const uint8_t* row) = 0;
    virtual void EndStrip() { }
};

// Failures set Aborting. Everything must outlive the encoder.
std::unique_ptr<TTIFFStripEncoder> IETIFFStripEncoder(
    const TTIFFWriterContext& page, const TIOParams& params, QIODevice& stream, const TProgressRec& progress);
