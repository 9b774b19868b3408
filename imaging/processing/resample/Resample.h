// Changes the size of images. `target` comes allocated at the wanted size; rows and columns map onto each other by
// rules of their own for each filter.
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/bitmap/ResampleFilter.h"

#include <QRect>

class TIEBitmap;

// Any format, any filter. The target keeps its format where that can hold the result: ie24RGB, the source's own ie8g,
// ie16g or ie48RGB, for a projection also ie1g, which no other filter fills. Otherwise it becomes ie24RGB. Only the
// pixels inside `clip` (corners included, in the target; null: all) are made, but for rfNone and projections. Alpha
// planes aren't touched.
void IEResampleTo(const TIEBitmap& source, TIEBitmap& target, TResampleFilter filter,
    const TIEProgressEvent& onProgress = {}, const QRect& clip = {});

// From a 1-bit image to gray levels in an ie24RGB target, or with a projection to a 1-bit target.
void IEResampleTo_1g(const TIEBitmap& source, TIEBitmap& target, TResampleFilter filter);

// Between images of 8 or of 16 bits of gray; an alpha plane is one.
void IEResampleGray8(const TIEBitmap& source, TIEBitmap& target, TResampleFilter filter, const QRect& clip = {});
void IEResampleGray16(const TIEBitmap& source, TIEBitmap& target, TResampleFilter filter);

// The nearest pixel, for every format; both images have the same one.
void IEBmpStretchTo(const TIEBitmap& source, TIEBitmap& target, const TIEProgressEvent& onProgress = {});

// ---- Whole images, with their alpha. Colours are weighed by it, so that hidden ones don't show.
void IEResampleBitmapInto(
    const TIEBitmap& source, TIEBitmap& target, TResampleFilter filter, const TIEProgressEvent& onProgress = {});
void IEResampleBitmapInPlace(
    TIEBitmap& bitmap, TResampleFilter filter, int width, int height, const TIEProgressEvent& onProgress = {});
// Doubles the size and comes back: softens edges.
void IESmoothByResampling(TIEBitmap& bitmap, TResampleFilter filter);
