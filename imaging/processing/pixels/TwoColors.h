// What writers of 1-bit and paletted formats ask about an image's colours.
#pragma once

#include "imaging/bitmap/Pixels.h"

#include <memory>
#include <span>

class TIEBitmap;

// A 1-bit picture of an image that has exactly two colours, else nullptr. Bit 0 is `color0`, the darker one.
std::unique_ptr<TIEBitmap> IEGetTwoColorBitmap(const TIEBitmap& bitmap, TRGB& color0, TRGB& color1);

// Always a 1-bit picture. Where the image has other than two colours the bitmap's own conversion makes it, and the
// colours mean nothing.
std::unique_ptr<TIEBitmap> IEMake1BitBitmap(
    const TIEBitmap& bitmap, TRGB& color0, TRGB& color1, bool forceConversion = true);

// The index of the nearest colour, by the sum of the channels' differences; the lowest one where several are as near.
int IEFindNearestColor(std::span<const TRGB> palette, TRGB color);

// Any alpha value besides 0 and 255?
bool IEHasPartialAlpha(const TIEBitmap& bitmap);
