#pragma once

#include "imaging/io/hub/IO.h"

// In bits for each colour. Fewer than 8 count as 8.
inline int ColorDepth(const TIEBitmap& picture)
{
    return std::max(picture.BitCount() / std::max(picture.ChannelCount(), 1), 8);
}

// 0: there is no such picture.
inline int ColorDepthOfFile(const QString& path)
{
    TZidarUdIO io;
    return io.ParamsFromFile(path) ? io.Params().BitsPerSample : 0;
}
