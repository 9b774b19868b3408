#include "imaging/io/hub/EqualizeDPI.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/processing/resample/Resample.h"

namespace {

void StretchInPlace(TIEBitmap& bitmap, int width, int height)
{
    TIEBitmap stretched;
    if (!stretched.Allocate(width, height, bitmap.PixelFormat()))
        return;
    bitmap.CopyPaletteTo(stretched);
    IEBmpStretchTo(bitmap, stretched);
    if (const TIEBitmap* alpha = bitmap.AlphaChannelOpt())
        IEBmpStretchTo(*alpha, stretched.AlphaChannel());
    bitmap.SwitchTo(stretched);
}

} // namespace

void IEEqualizeDPI(TIEBitmap& bitmap, TIOParams& params, bool filtered)
{
    const auto [lowest, highest] = std::minmax(params.DpiX, params.DpiY);
    constexpr int MostUnequal = 10;
    if (lowest == highest || lowest < 1 || highest > int64_t(lowest) * MostUnequal || bitmap.IsEmpty()
        || params.Width < 1 || params.Height < 1)
        return;
    const QSize before(bitmap.Width(), bitmap.Height());
    int width = params.Width, height = params.Height;
    const int dpi = height < width ? params.DpiX : params.DpiY;
    if (height < width)
        height = std::max(1, int(double(height) / params.DpiY * dpi));
    else
        width = std::max(1, int(double(width) / params.DpiX * dpi));

    if (filtered) {
        bitmap.SetPixelFormat(ie24RGB);
        IEResampleBitmapInPlace(bitmap, IEGlobalSettings().DefaultResampleFilter, width, height);
    } else
        StretchInPlace(bitmap, width, height);
    bitmap.Change.Moved(QTransform::fromScale(double(width) / before.width(), double(height) / before.height()), before,
        { width, height });
    params.Width = width;
    params.Height = height;
    params.DpiX = params.DpiY = dpi;
}
