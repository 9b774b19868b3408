#pragma once

class TIEBitmap;

// Turns an image upright by its EXIF orientation, 1 to 8; other values change nothing.
void IEApplyEXIFOrientation(TIEBitmap& bitmap, int orientation);
// The other way: from an upright image to the one that is stored beside the orientation.
void IERevertEXIFOrientation(TIEBitmap& bitmap, int orientation);
