// Finds the pixels whose colour is near that of a seed: no channel differs by more than the tolerance. With a sample
// size of 2 or more the seed's colour is the average of a disc of that size. Transparent pixels are alike whatever
// colours they hide, and unlike all others. For bitmaps of any format.
#pragma once

#include <QPoint>

#include <vector>

class TIEBitmap;
class TIEMask;

// Those that are connected with the seed side by side; with `maxFilter` their eight neighbours too.
void IEMagicWandFill(const TIEBitmap& bitmap, int x, int y, bool maxFilter, int tolerance, TIEMask& mask, int maskValue,
    int sampleSize = 1);

// The outline of that region. With `checkAlpha` the alpha has to be near the seed's too.
[[nodiscard]] std::vector<QPoint> IEMagicWandPolygon(
    const TIEBitmap& bitmap, int x, int y, bool maxFilter, int tolerance, int sampleSize = 1, bool checkAlpha = false);

// All of them, connected or not.
void IEMagicWandGlobal(
    const TIEBitmap& bitmap, int x, int y, int tolerance, TIEMask& mask, int maskValue, int sampleSize = 1);
