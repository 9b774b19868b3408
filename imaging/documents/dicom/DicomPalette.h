// Palette colour lookup tables, plain and in segments: DICOM PS3.3, C.7.6.3.1.5 and C.7.9.2.
#pragma once

#include "imaging/documents/dicom/DicomImage.h"

class TIEBitmap;
struct TProgressRec;

// `color`: 0 red, 1 green, 2 blue. Without entries when the tags hold none.
TDicomColorTable IEReadDicomColorTable(const TIEDicomTags& tags, uint16_t color, const TDicomImage& image);

// Replaces the indexes, of ie8g or ie16g, by their colours: ie48RGB with `deepColors`, else ie24RGB.
bool IEApplyDicomPalette(TIEBitmap& bitmap, const TDicomImage& image, bool deepColors, const TProgressRec& progress);
