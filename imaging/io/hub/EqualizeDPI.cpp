#include "imaging/io/hub/EqualizeDPI.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/params/Resolution.h"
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

QSize IEEqualizedSize(QSize size, QSize resolution)
{
    const double ratio = double(resolution.width()) / resolution.height();
    if (size.height() < size.width())
        return { size.width(), std::max(1, int(size.height() * ratio)) };
    return { std::max(1, int(size.width() / ratio)), size.height() };
}

void IEEqualizeDPI(TIEBitmap& bitmap, TIOParams& params, bool filtered)
{
    if (!IEHasOblongPixels(params) || bitmap.IsEmpty() || params.Width < 1 || params.Height < 1)
        return;
    const QSize before(bitmap.Width(), bitmap.Height()), stated(params.Width, params.Height);
    const QSize resolution = IEResolutionAfter(bitmap.Change, params), size = IEEqualizedSize(stated, resolution);
    if (filtered) {
        bitmap.SetPixelFormat(ie24RGB);
        IEResampleBitmapInPlace(bitmap, IEGlobalSettings().DefaultResampleFilter, size.width(), size.height());
    } else
        StretchInPlace(bitmap, size.width(), size.height());
    bitmap.Change.Moved(
        QTransform::fromScale(double(size.width()) / before.width(), double(size.height()) / before.height()), before,
        size);
    params.Width = size.width();
    params.Height = size.height();
    params.DpiX = params.DpiY = size.width() == stated.width() ? resolution.width() : resolution.height();
}
