// Operations on the frequencies of the image.
#include "imaging/processing/engine/Proc.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/fourier/FtImage.h"
#include "imaging/processing/pixels/HiddenColors.h"
#include "imaging/processing/resample/Resample.h"

namespace {

TIEBitmap Stretched(const TIEBitmap& bitmap, int width, int height)
{
    if (width < 0)
        width = IETrunc(double(height) * bitmap.Width() / bitmap.Height());
    else if (height < 0)
        height = IETrunc(double(width) * bitmap.Height() / bitmap.Width());
    TIEBitmap copy = IEWorkBitmap(std::max(width, 1), std::max(height, 1), bitmap.PixelFormat());
    IEBmpStretchTo(bitmap, copy);
    return copy;
}

} // namespace

std::unique_ptr<TIEFtImage> TZidarUdProc::FTCreateImage(TIEFtImageType imageType, int newWidth, int newHeight)
{
    std::unique_ptr<TIEFtImage> transform;
    AnalyseWholeImage(ie24RGB, [&](const TIEBitmap& bitmap) {
        TIEBitmap visible;
        if (bitmap.HasAlphaChannel(true)) {
            visible = bitmap;
            const TIEHiddenColors hidden(visible);
        }
        const TIEBitmap& seen = visible.IsEmpty() ? bitmap : visible;
        transform = std::make_unique<TIEFtImage>();
        transform->OnProgress = OnProgress;
        if (bitmap.IsEmpty() || (newWidth < 0 && newHeight < 0))
            transform->BuildFT(seen, imageType);
        else
            transform->BuildFT(Stretched(seen, newWidth, newHeight), imageType);
    });
    return transform;
}

void TZidarUdProc::FTConvertFrom(const TIEFtImage& ft)
{
    ProcessWholeImage({}, { ieopNoUndo, iehpInStep }, ietUnknown, [&](TIEBitmap& bitmap) { ft.BuildBitmap(bitmap); });
}

void TZidarUdProc::FTDisplayFrom(const TIEFtImage& ft)
{
    ProcessWholeImage({}, { ieopNoUndo, iehpInStep }, ietUnknown, [&](TIEBitmap& bitmap) { ft.GetFTImage(bitmap); });
}

void TZidarUdProc::FTClearZone(int tx1, int ty1, int tx2, int ty2, bool grayScale)
{
    ProcessRegion("Clear FFT Zone", ieopFTClearZone, ie24RGB,
        [&](TIEBitmap& bitmap) { IEFTClearZone(bitmap, tx1, ty1, tx2, ty2, grayScale, OnProgress); });
}
