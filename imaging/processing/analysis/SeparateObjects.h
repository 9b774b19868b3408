// Finds the things that lie apart on a background, such as the photos on a scanned page.
#pragma once

#include "imaging/bitmap/Pixels.h"

#include <QRect>

#include <optional>
#include <vector>

class TIEBitmap;

// Objects are the set bits of ie1g; in ie24RGB what lies outside the `background` range, or without one what is at
// least as light as the mean; elsewhere the grays from 200 on. `quality` is the scale of the tracing. Boxes that
// overlap (`mergeCommonAreas`) or contain each other become one; those below `minSize` both ways are left out.
[[nodiscard]] std::vector<QRect> IESeparateObjects(const TIEBitmap& bitmap, int quality, bool mergeCommonAreas,
    int minSize, std::optional<std::pair<TRGB, TRGB>> background = {});
