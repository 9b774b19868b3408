// A selection as it is kept in a stream.
#pragma once

#include "imaging/bitmap/Mask.h"

struct TIESavedSelection
{
    bool Selected = false;
    std::vector<QPoint> Outline;
    TIEMask Mask;

    void SaveToStream(QIODevice& stream) const;
    // For an image of `size`. What lies beyond that is cut off, or with `moveToAdapt` first moved in as far as needed.
    [[nodiscard]] bool LoadFromStream(QIODevice& stream, QSize size, bool moveToAdapt);
};
