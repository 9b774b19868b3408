#pragma once

#include "imaging/bitmap/Bitmap.h"

// The gray level of every pixel of any format, by the global coefficients, as an ie8g image without alpha.
[[nodiscard]] TIEBitmap IEGrayPlane(const TIEBitmap& bitmap);
