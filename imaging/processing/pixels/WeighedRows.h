// Rows as four numbers a pixel: its three channels times alpha, and alpha from 0 to 1. In sums of such pixels each
// colour counts as far as it shows.
#pragma once

class TIEBitmap;

// Channels keep the bitmap's order and range; gray stands for all three.
void IEReadWeighedRow(const TIEBitmap& bitmap, int y, float* row);

// The colours of `count` pixels, from column `first` on. Where nothing shows they stay as they are.
void IEWriteWeighedRow(const float* row, TIEBitmap& bitmap, int y, int first, int count);
