#include "imaging/processing/filters/Sobel.h"

#include "imaging/processing/pixels/AlphaPlane.h"
#include "imaging/processing/pixels/GrayPlane.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>

void IESobel(TIEBitmap& bitmap, const TIEProgressEvent& onProgress)
{
    if (bitmap.IsEmpty())
        return;
    TIEBitmap copy;
    const TIEBitmap gray = IEGrayPlane(IEOnWhite(bitmap, copy));
    TIEBitmap result = IEWorkBitmap(gray.Width(), gray.Height(), ie8g);
    IEForRows({ 1, 1, gray.Width() - 1, gray.Height() - 1 }, onProgress, [&](int y) {
        const uint8_t *above = gray.Scanline(y - 1), *row = gray.Scanline(y), *below = gray.Scanline(y + 1);
        uint8_t* out = result.Scanline(y);
        for (int x = 1, end = gray.Width() - 1; x < end; ++x) {
            const int across =
                above[x + 1] + 2 * row[x + 1] + below[x + 1] - above[x - 1] - 2 * row[x - 1] - below[x - 1];
            const int down = below[x - 1] + 2 * below[x] + below[x + 1] - above[x - 1] - 2 * above[x] - above[x + 1];
            out[x] = IELimit255(int(std::sqrt(float(across * across + down * down))) / 4);
        }
    });
    bitmap.SwitchTo(result);
}
