// Reading between the pixels of an image whose channels are bytes.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Progress.h"

// A place as its top left pixel, and the way from there to the next ones. A negative X: outside the image.
struct TIEPlace
{
    int X, Y;
    double Across, Down;
};

// A new image, with alpha where `source` has it, whose pixels are mixed from the four around their places, by their
// alpha. What lies outside counts as 0 in every byte. `findPlaces` fills in one row, on any thread.
[[nodiscard]] TIEBitmap IESampleImage(const TIEBitmap& source, int width, int height,
    const TIEProgressEvent& onProgress, const std::function<void(int y, TIEPlace* places)>& findPlaces);
