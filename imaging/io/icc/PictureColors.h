// Gives a picture's colours the numbers that stand for them in another profile.
#pragma once

#include "imaging/bitmap/Pixels.h"

class TIEBitmap;
class TIEICC;

// Whether it tells how such pixels look. Not where they have become another kind of colours: pictures of inks and Lab
// colours are sRGB then.
bool IEDescribesColors(const TIEICC& profile, TIEPixelFormat format);

// Between profiles of RGB colours and of gray levels; the latter count for each channel. The pixel format and the
// transparency stay. False, and nothing has changed, for inks, Lab colours and damaged profiles.
bool IEConvertColors(TIEBitmap& bitmap, const TIEICC& from, const TIEICC& to);
// Before one becomes a part of another: the numbers of its colours become those that they have there.
void IEMatchColors(TIEBitmap& picture, const TIEBitmap& of);
// False where the numbers stay the same, as between the many profiles that are called sRGB, or aren't known to change.
bool IEColorsDiffer(const TIEICC& from, const TIEICC& to);
bool IEColorsDiffer(const TIEBitmap& picture, const TIEBitmap& other); // whose colours IEMatchColors would change
bool IEHasWideColors(const TIEICC& profile); // beyond sRGB
