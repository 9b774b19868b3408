#pragma once

class TIEBitmap;

// Makes the four corners transparent, along curves that span so many pixels.
void IERoundCorners(TIEBitmap& bitmap, int roundWidth, int roundHeight);
