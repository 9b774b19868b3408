#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;

// An ie24RGB image becomes ie1g by error diffusion, its rows taken to and fro. With `allowAlpha` it keeps its alpha.
void IEFloydSteinbergBW(TIEBitmap& bitmap, bool allowAlpha, const TIEProgressEvent& onProgress = {});
