#include "imaging/processing/pixels/GrayPlane.h"

#include "imaging/processing/pixels/PixelMaps.h"

#include <vector>

TIEBitmap IEGrayPlane(const TIEBitmap& bitmap)
{
    const int width = bitmap.Width();
    const bool direct = bitmap.PixelFormat() == ie24RGB;
    const TIEGrayWeights gray;
    TIEBitmap plane = IEWorkBitmap(width, bitmap.Height(), ie8g);
    IEForStripes(TIEArea::Of(bitmap), {}, [&](int first, int end, const TIERowDone&) {
        std::vector<TRGB> converted(direct ? 0 : size_t(width));
        for (int y = first; y < end; ++y) {
            if (!direct)
                bitmap.CopyColorRow(y, converted.data());
            const TRGB* in = direct ? bitmap.Scanline<TRGB>(y) : converted.data();
            IERunVectorised([in, out = plane.Scanline(y), width, gray] { std::transform(in, in + width, out, gray); });
        }
    });
    return plane;
}
