#include "imaging/io/hub/EqualizeDPI.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/params/Resolution.h"
#include "imaging/io/streams/MemoryTurn.h"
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

bool IEMayBeEqualized(QSize size)
{
    constexpr int Channels = 3;
    return int64_t(size.width()) * size.height() * Channels <= TIEMemoryTurn::Shared() / 8;
}

void IEEqualizeDPI(TIEBitmap& bitmap, TIOParams& params, bool filtered)
{
    if (!IEHasOblongPixels(params) || bitmap.IsEmpty() || params.Width < 1 || params.Height < 1)
        return;
    const QSize before(bitmap.Width(), bitmap.Height()), resolution = IEResolutionAfter(bitmap.Change, params);
    const QSize size = IEEqualizedSize(before, resolution);
    if (!IEMayBeEqualized(size))
        return;
    if (filtered) {
        bitmap.SetPixelFormat(ie24RGB);
        IEResampleBitmapInPlace(bitmap, IEGlobalSettings().DefaultResampleFilter, size.width(), size.height());
    } else
        StretchInPlace(bitmap, size.width(), size.height());
    bitmap.Change.Moved(
        QTransform::fromScale(double(size.width()) / before.width(), double(size.height()) / before.height()), before,
        size);
    const QSize stated = IEEqualizedSize({ params.Width, params.Height }, resolution); // of a picture decoded smaller
    params.DpiX = params.DpiY = stated.width() == params.Width ? resolution.width() : resolution.height();
    params.Width = stated.width();
    params.Height = stated.height();
}
