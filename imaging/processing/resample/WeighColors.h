// Keeps the colours of transparent pixels out of those that resampling mixes.
#pragma once

#include "imaging/bitmap/ResampleFilter.h"

class TIEBitmap;

// `target` was resampled from `source` with this filter, and has its format or is ie24RGB. Where transparent pixels
// took part, its colours are made again, each of the source's weighed by `alpha`.
void IEWeighResampledColors(const TIEBitmap& source, const TIEBitmap& alpha, TIEBitmap& target, TResampleFilter filter);
