#include "imaging/processing/fills/PenMarker.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/processing/colour/ColorRanges.h"

#include <cmath>
#include <numbers>

void IEPaintPenMarker(TIEBitmap& bitmap, QPoint centre, int width, TRGB color, TRGB paper, int tolerance)
{
    if (!bitmap.CheckFormat_Exception({ ie24RGB }) || !QRect(0, 0, bitmap.Width(), bitmap.Height()).contains(centre)
        || tolerance < 0)
        return;
    const TIEColorRange range = TIEColorRange::Around(paper, tolerance);
    const auto mark = [&](double radius, double angle) {
        const int x = std::clamp(IERound(radius * std::cos(angle) + centre.x()), 0, bitmap.Width() - 1);
        const int y = std::clamp(IERound(radius * std::sin(angle) + centre.y()), 0, bitmap.Height() - 1);
        TRGB& pixel = bitmap.Scanline<TRGB>(y)[x];
        if (!range.Contains(pixel))
            return;
        pixel = color;
        if (TIEBitmap* alpha = bitmap.AlphaChannelOpt())
            alpha->Scanline(y)[x] = 255;
    };
    constexpr double Turn = 2 * std::numbers::pi;
    mark(0, 0);
    for (int radius = 1; radius <= std::min(width / 2, bitmap.Width() + bitmap.Height()); ++radius) {
        const int points = 2 * IERound(Turn * radius);
        for (int i = 0; i < points; ++i)
            mark(radius, i * Turn / points);
    }
}
