#include "imaging/processing/alpha/Shadow.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/filters/GaussianBlur.h"
#include "imaging/processing/pixels/Area.h"
#include "imaging/processing/pixels/BitRows.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>

namespace {

// The blurred alpha plane, moved by an offset; 0 where nothing was moved to.
class TMovedShadow
{
public:
    TMovedShadow(TIEBitmap alpha, double radius, int offsetX, int offsetY, const TIEProgressEvent& onProgress)
        : fPlane(std::move(alpha))
        , fOffsetX(offsetX)
        , fOffsetY(offsetY)
    {
        IEGaussianBlur(fPlane, radius, onProgress);
    }

    int At(int x, int y) const
    {
        const int64_t fromX = x - fOffsetX, fromY = y - fOffsetY;
        const bool inside = fromX >= 0 && fromX < fPlane.Width() && fromY >= 0 && fromY < fPlane.Height();
        return inside ? fPlane.Scanline(int(fromY))[fromX] : 0;
    }

private:
    TIEBitmap fPlane;
    int64_t fOffsetX, fOffsetY;
};

void GrowCentred(TIEBitmap& bitmap, int margin, int fillAlpha)
{
    IECheckMemory(bitmap.Resize(margin / 2, margin / 2, margin - margin / 2, margin - margin / 2, clBlack, fillAlpha));
}

// A partly transparent pixel over its shadow, each as far as it shows; answers the alpha of both.
uint8_t LayOverShadow(TRGB& pixel, int own, TRGB shadowColor, int shadow)
{
    const int kept = 255 * own, added = (255 - own) * shadow, all = kept + added;
    const auto mix = [&](int channel, int shadowChannel) {
        return uint8_t((channel * kept + shadowChannel * added) / all);
    };
    pixel = { mix(pixel.b, shadowColor.b), mix(pixel.g, shadowColor.g), mix(pixel.r, shadowColor.r) };
    return uint8_t(all / 255);
}

} // namespace

int IEShadowMargin(int offsetX, int offsetY, double radius)
{
    const double offset = std::max(std::abs(double(offsetX)), std::abs(double(offsetY)));
    return std::max(IETrunc(2 * offset + IETrunc(5 * radius)), 1);
}

void IEAddSoftShadow(TIEBitmap& bitmap, double radius, int offsetX, int offsetY, int intensity, bool adaptSize,
    TRGB shadowColor, int bgAlphaThreshold, const TIEProgressEvent& onProgress)
{
    if (bitmap.IsEmpty() || !bitmap.CheckFormat_Exception({ ie1g, ie24RGB }))
        return;
    if (adaptSize)
        GrowCentred(bitmap, IEShadowMargin(offsetX, offsetY, radius), 0);
    TIEBitmap& plane = bitmap.AlphaChannel();
    plane.SetFull(false);
    const TMovedShadow shadow(plane, radius, offsetX, offsetY, onProgress);
    const int divisorPercent = 300 - 2 * std::clamp(intensity, 0, 100);
    const bool colored = bitmap.PixelFormat() == ie24RGB;
    IEForRows(TIEArea::Of(bitmap), {}, [&](int y) {
        uint8_t* alpha = plane.Scanline(y);
        for (int x = 0, width = bitmap.Width(), threshold = bgAlphaThreshold; x < width; ++x) {
            const int own = alpha[x] < threshold ? 0 : alpha[x];
            if (own == 255)
                continue;
            const int cast = shadow.At(x, y) * 100 / divisorPercent;
            if (own > 0) {
                if (colored)
                    alpha[x] = LayOverShadow(bitmap.Scanline<TRGB>(y)[x], own, shadowColor, cast);
                continue;
            }
            alpha[x] = uint8_t(cast);
            if (cast > 0 && colored)
                bitmap.Scanline<TRGB>(y)[x] = shadowColor;
            else if (cast > 0)
                IESetBit(bitmap.Scanline(y), size_t(x), false);
        }
    });
}

void IEAddInnerShadow(
    TIEBitmap& bitmap, double radius, int offsetX, int offsetY, TRGB shadowColor, const TIEProgressEvent& onProgress)
{
    if (bitmap.IsEmpty() || !bitmap.CheckFormat_Exception(ie24RGB))
        return;
    const int margin = IEShadowMargin(offsetX, offsetY, radius);
    bitmap.AlphaChannel().SetFull(false);
    TIEBitmap silhouette = bitmap.AlphaChannel();
    GrowCentred(silhouette, margin, 255);
    const TMovedShadow light(std::move(silhouette), radius, offsetX, offsetY, onProgress);
    IEForRows(TIEArea::Of(bitmap), {}, [&](int y) {
        TRGB* row = bitmap.Scanline<TRGB>(y);
        for (int x = 0; x < bitmap.Width(); ++x) {
            const int shade = 255 - light.At(x + margin / 2, y + margin / 2);
            const auto tint = [shade](int channel, int to) { return uint8_t(channel + ((to - channel) * shade >> 8)); };
            if (shade > 0)
                row[x] = { tint(row[x].b, shadowColor.b), tint(row[x].g, shadowColor.g),
                    tint(row[x].r, shadowColor.r) };
        }
    });
}
