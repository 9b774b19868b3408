// From the stored bytes of a strip to its samples.
#pragma once

#include "imaging/codecs/tiff/TiffContext.h"

#include <span>

bool IECanDecompressTIFF(const TTIFFReaderContext& page); // JPEG has a way of its own

// Fills the rows of a strip (or of one plane of it); `data` is changed on the way. The number of bytes that could be
// decoded: fewer than there is room for when the data is damaged or cut off.
size_t IEDecompressTIFF(const TTIFFReaderContext& page, QByteArray& data, std::span<uint8_t> rows);

// Undoes the predictor in one row and brings its samples into this machine's byte order. `scratch` is kept between
// rows.
void IEUndoTIFFPredictor(const TTIFFReaderContext& page, uint8_t* row, std::vector<uint8_t>& scratch);
