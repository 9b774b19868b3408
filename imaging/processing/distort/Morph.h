// Field morphing, after Beier and Neely, "Feature-based image metamorphosis" (1992).
#pragma once

#include "imaging/bitmap/Bitmap.h"

#include <QLine>

#include <span>
#include <vector>

// Appends the `framesCount` - 1 steps in which the lines drawn on an ie24RGB image move to the other lines, neither
// end included. Lines pair up by their index; a line without length counts for nothing.
void IEMorphWarp(const TIEBitmap& bitmap, std::span<const QLine> ownLines, std::span<const QLine> otherLines,
    std::vector<TIEBitmap>& frames, int framesCount);
