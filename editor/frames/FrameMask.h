#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/ResampleFilter.h"

class TEditorFrame;

// Stretches the mask over the picture, of 24 bits, and paints it there the more the lighter it is. One with a black
// corner is inverted anyway. What stays transparent gets the background.
void ApplyFrameMask(TIEBitmap& picture, TIEBitmap mask, TResampleFilter filter, bool invert, TColor background);

void AddFrameMaskCommand(
    TEditorFrame& frame); // "FrameMask1", with the pictures of the folder "Mask" beside the program
