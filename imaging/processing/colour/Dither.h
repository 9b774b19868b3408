// Renders an image with the colours of a palette.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Progress.h"

enum TIEDitherType : uint8_t {
    iedtSolid, // the nearest colour
    iedtOrdered4x4,
    iedtOrdered8x8,
    iedtOrdered16x16,
    iedtSpiral4x4, // dots that grow, as in print
    iedtSpiral8x8,
    iedtDualSpiral4x4, // two dots to a cell
    iedtDualSpiral8x8,
    iedtErrorDiffusion // Floyd and Steinberg's
};

// An ie8p image with that palette, of 1 to 256 colours, and with the source's alpha. The source has any format.
[[nodiscard]] TIEBitmap IEDither(const TIEBitmap& source, std::span<const TRGB> palette, TIEDitherType type,
    const TIEProgressEvent& onProgress = {});
