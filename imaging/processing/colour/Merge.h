// Mixes a second image into an ie24RGB image.
#pragma once

#include "imaging/processing/pixels/Area.h"

// `source`, ie24RGB too, is stretched over the area; `percentKept` is the share of the bitmap's own pixels.
void IEMerge(TIEBitmap& bitmap, const TIEArea& area, const TIEBitmap& source, int percentKept,
    const TIEProgressEvent& onProgress = {});

// The ie8g mask tells the source's share. Nothing happens unless all three have one size; other formats raise.
void IEMergeWithMask(TIEBitmap& bitmap, const TIEArea& area, const TIEBitmap& source, const TIEBitmap& mask);
