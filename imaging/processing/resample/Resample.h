// Changes the size of images. `target` comes allocated at the wanted size; rows and columns map onto each other by
// rules of their own for each filter.
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/bitmap/ResampleFilter.h"

#include <QRect>

class TIEBitmap;

// Any format, any filter but rfNone. 8- and 16-bit gray keep their format, as do the formats of at least 8 bits a
// channel with rfBilinear and rfBicubic; a projection makes the target 1 bit, everything else ie24RGB. `sourceAlpha`
// keeps rfBilinear from mixing in the colours of transparent pixels. rfFastLinear computes only the pixels inside
// `clip` (corners included, in the target; null: all) and leaves the others alone. Alpha planes aren't touched.
void IEResampleTo(const TIEBitmap& source, TIEBitmap& target, TResampleFilter filter,
    const TIEProgressEvent& onProgress = {}, const TIEBitmap* sourceAlpha = nullptr, const QRect& clip = {});

// From a 1-bit image to gray levels in an ie24RGB target, or with a projection to a 1-bit target.
void IEResampleTo_1g(const TIEBitmap& source, TIEBitmap& target, TResampleFilter filter);

// Between images of 8 or of 16 bits of gray; an alpha plane is one.
void IEResampleGray8(const TIEBitmap& source, TIEBitmap& target, TResampleFilter filter, const QRect& clip = {});
void IEResampleGray16(const TIEBitmap& source, TIEBitmap& target, TResampleFilter filter);

// The nearest pixel, for every format; both images have the same one.
void IEBmpStretchTo(const TIEBitmap& source, TIEBitmap& target, const TIEProgressEvent& onProgress = {});

// ---- Whole images, with their alpha
void IEResampleBitmapInto(
    const TIEBitmap& source, TIEBitmap& target, TResampleFilter filter, const TIEProgressEvent& onProgress = {});
void IEResampleBitmapInPlace(
    TIEBitmap& bitmap, TResampleFilter filter, int width, int height, const TIEProgressEvent& onProgress = {});
// Doubles the size and comes back: softens edges.
void IESmoothByResampling(TIEBitmap& bitmap, TResampleFilter filter);
