#include "imaging/processing/fills/PaintMark.h"

#include "imaging/bitmap/Bitmap.h"

void IEPaintMark(TIEBitmap& bitmap, const TIEArea& area, int frequency, TRGB color, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception(ie24RGB))
        return;
    const TIEArea part = area.ClippedTo(bitmap);
    const int64_t pitch = int64_t(std::max(frequency, 0)) + 1;
    IEForRows(part, onProgress, [&](int y) {
        if ((y - part.y1) % pitch == 0)
            for (int64_t x = part.x1; x < part.x2; x += pitch)
                bitmap.Scanline<TRGB>(y)[x] = color;
    });
}
