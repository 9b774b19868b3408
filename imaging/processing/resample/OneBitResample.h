// Gray levels from 1-bit images.
#pragma once

class TIEBitmap;

// Source ie1g, target ie24RGB. Interpolates, or averages blocks where both sides shrink.
void IELinearResample1To24(const TIEBitmap& source, TIEBitmap& target);
// Averages the blocks of a rectangle of the source (corners included).
void IEShrink1To24Gray(const TIEBitmap& source, int x1, int y1, int x2, int y2, TIEBitmap& target);
