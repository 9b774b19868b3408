#pragma once

#include "imaging/bitmap/Pixels.h"

#include <QPoint>

class TIEBitmap;

// A round mark as of a highlighter on an ie24RGB image: only pixels near the paper's colour take the pen's.
void IEPaintPenMarker(TIEBitmap& bitmap, QPoint centre, int width, TRGB color, TRGB paper, int tolerance);
