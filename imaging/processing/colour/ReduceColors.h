// Fewer colours, and other pixel formats.
#pragma once

#include "imaging/processing/colour/Dither.h"

enum TIEPaletteType : uint8_t {
    ieptMedianCut, // chosen for the image
    ieptFixedBW,
    ieptFixedHalftone8,
    ieptFixedHalftone27,
    ieptFixedHalftone64,
    ieptFixedHalftone125,
    ieptFixedWebPalette,
    ieptFixedHalftone252,
    ieptFixedHalftone256,
    ieptFixedGray4,
    ieptFixedGray16,
    ieptFixedGray256
};

[[nodiscard]] std::vector<TRGB> IEMakePalette(TIEPaletteType type, const TIEBitmap& image);

// In place, for ie24RGB and ie32RGB, to at most 1024 colours. Answers the palette, which has `numColors` entries.
std::vector<TRGB> IEQuantizeToPalette(TIEBitmap& bitmap, int numColors, const TIEProgressEvent& onProgress = {});

// `dest` becomes ie8p with at most 256 colours, by error diffusion. It may be the source.
void IEDitherToPalette(
    const TIEBitmap& source, TIEBitmap& dest, int numColors, const TIEProgressEvent& onProgress = {});

// Palette and dither count for ie8p; ie1g is dithered with black and white, other formats need neither.
bool IECanConvertFormat(TIEPixelFormat format, size_t paletteSize);
void IEConvertFormat(TIEBitmap& bitmap, TIEPixelFormat format, std::span<const TRGB> palette, TIEDitherType dither,
    const TIEProgressEvent& onProgress = {});
