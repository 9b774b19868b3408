#include "imaging/processing/distort/Swirl.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>
#include <numbers>

void IESwirl(
    TIEBitmap& bitmap, float centerX, float centerY, float radius, float twists, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception(ie24RGB, 6060129))
        return;
    const auto width = float(bitmap.Width()), height = float(bitmap.Height());
    const float cx = centerX == -1 ? width / 2 : centerX, cy = centerY == -1 ? height / 2 : centerY;
    const float reach = std::min({ radius == -1 ? std::min(width, height) / 2 : radius, std::trunc(cx),
        width - std::trunc(cx), std::trunc(cy), height - std::trunc(cy) });
    const TIEArea box =
        TIEArea { IETrunc(cx - reach - 1), IETrunc(cy - reach - 1), IETrunc(cx + reach + 1), IETrunc(cy + reach + 1) }
            .ClippedTo(bitmap);
    if (!(reach > 0) || box.IsEmpty())
        return;
    const TIEBitmap source = IECopyOfArea(bitmap, box, true);
    TIEBitmap* const plane = bitmap.AlphaChannelOpt();
    IEForRows(box, onProgress, [&](int y) {
        TRGB* pixels = bitmap.Scanline<TRGB>(y);
        for (int x = box.x1; x < box.x2; ++x) {
            const float dx = float(x) + 0.5f - cx, dy = float(y) + 0.5f - cy,
                        share = 1 - std::sqrt(dx * dx + dy * dy) / reach;
            if (share <= 0)
                continue;
            const float turn = twists * share * 2 * std::numbers::pi_v<float>, cosine = std::cos(turn),
                        sine = std::sin(turn);
            const int fromX = std::clamp(int(std::floor(cx + dx * cosine - dy * sine)), box.x1, box.x2 - 1);
            const int fromY = std::clamp(int(std::floor(cy + dx * sine + dy * cosine)), box.y1, box.y2 - 1);
            pixels[x] = source.Scanline<TRGB>(fromY - box.y1)[fromX - box.x1];
            if (plane)
                plane->Scanline(y)[x] = source.AlphaChannelOpt()->Scanline(fromY - box.y1)[fromX - box.x1];
        }
    });
}
