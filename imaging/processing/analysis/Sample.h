// What tells how much room a picture takes in a file, in a moment also of a large one.
#pragma once

#include "imaging/bitmap/Bitmap.h"

// Twelve bands of sixteen rows from all over the picture, which are whole blocks to JPEG; of a low picture all. Without
// a separate alpha channel.
[[nodiscard]] TIEBitmap IESampleOf(const TIEBitmap& bitmap);
