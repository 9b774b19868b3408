#include "imaging/processing/alpha/Transparency.h"

#include "imaging/processing/pixels/AlphaPlane.h"
#include "imaging/processing/pixels/BitRows.h"

namespace {

uint8_t Limited(uint8_t alpha, uint8_t before, int step)
{
    return uint8_t(IELower<int>(alpha, before + step));
}

void LimitRise(TIEBitmap& plane, const TIEArea& area, int step)
{
    const int width = area.Width();
    IEForRows(area, {}, [&](int y) {
        uint8_t* row = plane.Scanline(y) + area.x1;
        for (int x = 1; x < width; ++x)
            row[x] = Limited(row[x], row[x - 1], step);
        for (int x = width - 2; x >= 0; --x)
            row[x] = Limited(row[x], row[x + 1], step);
    });
    const auto limitRow = [&](int y, int before) {
        uint8_t* row = plane.Scanline(y) + area.x1;
        std::transform(row, row + width, plane.Scanline(before) + area.x1, row,
            [step](uint8_t alpha, uint8_t other) { return Limited(alpha, other, step); });
    };
    for (int y = area.y1 + 1; y < area.y2; ++y)
        limitRow(y, y - 1);
    for (int y = area.y2 - 2; y >= area.y1; --y)
        limitRow(y, y + 1);
}

// Beside the area counts as transparent; above and below it, a row stands in for the missing one.
void Smooth(TIEBitmap& plane, const TIEArea& area)
{
    const TIEBitmap old = IECopyOfArea(plane, area);
    const int width = area.Width();
    IEForRows(TIEArea::Of(old), {}, [&](int y) {
        const uint8_t *above = old.Scanline(std::max(y - 1, 0)), *row = old.Scanline(y),
                      *below = old.Scanline(std::min(y + 1, old.Height() - 1));
        uint8_t* out = plane.Scanline(area.y1 + y) + area.x1;
        for (int x = 0; x < width; ++x)
            if (row[x] != 0)
                out[x] =
                    uint8_t(((x > 0 ? row[x - 1] : 0) + (x + 1 < width ? row[x + 1] : 0) + above[x] + below[x]) / 4);
    });
}

} // namespace

void IESetTransparentColors(
    TIEBitmap& bitmap, const TIEArea& area, TIEColorRange range, uint8_t alpha, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception({ ie1g, ie24RGB, ie32RGB }))
        return;
    const TIEArea part = area.ClippedTo(bitmap);
    IEEditAlpha(bitmap, [&](TIEBitmap& plane) {
        if (bitmap.PixelFormat() == ie1g) {
            IEForRows(part, onProgress, [&](int y) {
                for (int x = part.x1; x < part.x2; ++x)
                    if (IEGetBit(bitmap.Scanline(y), size_t(x)) == (range.Low.r > 0))
                        plane.Scanline(y)[x] = alpha;
            });
            return;
        }
        IEForColorRows(bitmap, part, onProgress, [&](const auto* pixels, int count, int y) {
            IERunVectorised([=, out = plane.Scanline(y) + part.x1] {
                for (int x = 0; x < count; ++x) {
                    const uint8_t chosen = range.Contains(TRGB { pixels[x].b, pixels[x].g, pixels[x].r }) ? 255 : 0;
                    out[x] = uint8_t((alpha & chosen) | (out[x] & ~chosen));
                }
            });
        });
    });
}

void IEFeatherAlphaEdges(TIEBitmap& bitmap, const TIEArea& area, int depth, bool smooth)
{
    const TIEArea part = area.ClippedTo(bitmap);
    if (!bitmap.HasAlphaChannel() || part.IsEmpty())
        return;
    IEEditAlpha(bitmap, [&](TIEBitmap& plane) {
        if (depth > 0)
            LimitRise(plane, part, std::max(256 / depth, 1));
        if (smooth || depth == 0)
            Smooth(plane, part);
    });
}
