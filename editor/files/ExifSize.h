#pragma once

#include "imaging/io/hub/IO.h"

// Where the record's EXIF data tell a size, it becomes that of the image.
inline void UpdateExifSize(TZidarUdIO& io)
{
    TIOParams& params = io.Params();
    if (params.EXIF_ExifImageWidth <= 0)
        return;
    params.EXIF_ExifImageWidth = io.IEBitmap()->Width();
    params.EXIF_ExifImageHeight = io.IEBitmap()->Height();
}
