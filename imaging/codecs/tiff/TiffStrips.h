// Decodes the strips or tiles of a page.
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/codecs/tiff/TiffContext.h"

class TIEBitmap;

// Into the bitmap, which has the size of the page. What can't be decoded stays as it was there, and sets Aborting.
void IEReadTIFFStrips(const TTIFFReaderContext& page, TIEBitmap& target, TIOParams& params, TProgressRec& progress);
