#include "imaging/processing/resample/Resample.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/resample/AreaResample.h"
#include "imaging/processing/resample/OneBitResample.h"
#include "imaging/processing/resample/ProjectResample.h"
#include "imaging/processing/resample/SeparableResample.h"

#include <cstring>

namespace {

// The scaler of the system that the last five filters once stood for, in terms of the others.
TResampleFilter OwnFilter(TResampleFilter filter)
{
    switch (filter) {
    case rfWICNearestNeighbor:
        return rfNearest;
    case rfWICLinear:
        return rfLinear;
    case rfWICCubic:
        return rfBicubic;
    case rfWICFant:
        return rfFastLinear;
    case rfWICCubicHQ:
        return rfMitchell;
    default:
        return filter;
    }
}

bool IsProjection(TResampleFilter filter)
{
    return filter == rfProjectBW || filter == rfProjectWB;
}

bool ByArea(TResampleFilter filter)
{
    return filter == rfBilinear || filter == rfBicubic;
}

// What takes the place of a filter that doesn't know the image's format.
TResampleFilter FallbackFilter()
{
    const TResampleFilter filter = IEGlobalSettings().DefaultResampleFilter;
    return TIEResampleAxis::HasKernel(filter) || IsProjection(filter) ? filter : rfFastLinear;
}

QRect AreaOf(const TIEBitmap& target, const QRect& clip)
{
    if (clip.isNull())
        return { 0, 0, target.Width(), target.Height() };
    const auto limited = [&](QPoint p) {
        return QPoint(std::clamp(p.x(), 0, target.Width() - 1), std::clamp(p.y(), 0, target.Height() - 1));
    };
    return { limited(clip.topLeft()), limited(clip.bottomRight()) };
}

bool IsOnePixel(const TIEBitmap& bitmap)
{
    return bitmap.Width() == 1 && bitmap.Height() == 1;
}

void FillWithItsPixel(const TIEBitmap& source, TIEBitmap& target)
{
    if (source.PixelFormat() != target.PixelFormat()) {
        target.Fill(TRGB2TColor(source.GetPixels(0, 0)));
        return;
    }
    IEBmpStretchTo(source, target);
}

void ResampleGray(const TIEBitmap& source, TIEBitmap& target, TResampleFilter filter, const QRect& clip)
{
    const int width = source.Width(), height = source.Height();
    const bool kernel = TIEResampleAxis::HasKernel(filter);
    if (!kernel && width == target.Width() && height == target.Height()) {
        for (int y = 0; y < height; ++y)
            std::memcpy(target.Scanline(y), source.Scanline(y), target.RowLen());
        return;
    }
    if (kernel)
        IEResampleGrayLevels(source, target, TIEResampleAxis::Kernel(width, target.Width(), filter),
            TIEResampleAxis::Kernel(height, target.Height(), filter), AreaOf(target, {}));
    else
        IEResampleGrayLevels(source, target, TIEResampleAxis::FastLinearGrayColumns(width, target.Width()),
            TIEResampleAxis::FastLinearGrayRows(height, target.Height()), AreaOf(target, clip));
}

void ResampleColors(const TIEBitmap& source, TIEBitmap& target, TResampleFilter filter,
    const TIEProgressEvent& onProgress, const QRect& clip)
{
    if (!target.SetPixelFormat(ie24RGB))
        return;
    const int width = source.Width(), height = source.Height();
    if (TIEResampleAxis::HasKernel(filter)) {
        IEResampleColors(source, target, TIEResampleAxis::Kernel(width, target.Width(), filter),
            TIEResampleAxis::Kernel(height, target.Height(), filter), AreaOf(target, {}), onProgress);
    } else if (width == target.Width() && height == target.Height()) {
        for (int y = 0; y < height; ++y)
            source.CopyColorRow(y, target.Scanline<TRGB>(y));
    } else {
        IEResampleColors(source, target, TIEResampleAxis::FastLinearColumns(width, target.Width()),
            TIEResampleAxis::FastLinearRows(height, target.Height()), AreaOf(target, clip), onProgress);
    }
}

// The source's alpha as a plane, wherever it lives; `made` holds it where it had to be made.
const TIEBitmap* AlphaPlaneOf(const TIEBitmap& source, TIEBitmap& made)
{
    if (source.PixelFormat() != ie32RGB || source.AlphaChannelOpt())
        return source.AlphaChannelOpt();
    if (!source.HasAlphaChannel(true))
        return nullptr;
    IECheckMemory(made.Allocate(source.Width(), source.Height(), ie8g));
    for (int y = 0; y < source.Height(); ++y)
        source.CopyAlphaRow(y, made.Scanline(y));
    return &made;
}

void ResampleAlpha(const TIEBitmap& source, TIEBitmap& target, TResampleFilter filter)
{
    TIEBitmap made;
    const TIEBitmap* alpha = AlphaPlaneOf(source, made);
    if (!alpha)
        return;
    TIEBitmap& plane = target.AlphaChannel();
    if (alpha->Full()) {
        plane.Fill(clWhite);
    } else if (filter == rfNone) {
        IEBmpStretchTo(*alpha, plane);
    } else {
        IEResampleGray8(*alpha, plane, filter);
    }
    plane.SetFull(alpha->Full());
    target.SynchronizeRGBA(false);
}

} // namespace

void IEResampleTo(const TIEBitmap& source, TIEBitmap& target, TResampleFilter filter,
    const TIEProgressEvent& onProgress, const TIEBitmap* sourceAlpha, const QRect& clip)
{
    if (source.IsEmpty() || target.IsEmpty())
        return;
    if (IsOnePixel(source)) {
        FillWithItsPixel(source, target);
        return;
    }
    const TIEPixelFormat format = source.PixelFormat();
    const bool same = target.PixelFormat() == format;
    if (filter == rfNone || (filter == rfWICNearestNeighbor && same)) {
        IEBmpStretchTo(source, target, onProgress);
        return;
    }
    filter = OwnFilter(filter);
    if (ByArea(filter)) {
        if (same && TIEPixelFormats(ie8g, ie24RGB, ie32RGB, ie16g, ie48RGB).Contains(format)) {
            IEAreaResample(source, target, filter == rfBicubic, sourceAlpha, onProgress);
            return;
        }
        filter = FallbackFilter();
    }
    if (same && (format == ie8g || format == ie16g)) {
        ResampleGray(source, target, filter, clip);
    } else if (IsProjection(filter)) {
        if (format == ie24RGB) {
            IEProjectResample(source, target, filter == rfProjectWB, onProgress);
        } else {
            TIEBitmap colors(0, 0, ie24RGB);
            if (colors.CopyAndConvertFormat(source))
                IEProjectResample(colors, target, filter == rfProjectWB, onProgress);
        }
    } else {
        ResampleColors(source, target, filter, onProgress, clip);
    }
}

void IEResampleTo_1g(const TIEBitmap& source, TIEBitmap& target, TResampleFilter filter)
{
    constexpr int Procedure = 6060075;
    if (source.IsEmpty() || target.IsEmpty() || !source.CheckFormat_Exception(ie1g, Procedure)
        || !target.CheckFormat_Exception({ ie1g, ie24RGB }, Procedure))
        return;
    filter = OwnFilter(filter);
    if (IsProjection(filter)) {
        IEProjectResample(source, target, filter == rfProjectWB);
        return;
    }
    if (!target.SetPixelFormat(ie24RGB))
        return;
    if (!TIEResampleAxis::HasKernel(filter))
        IELinearResample1To24(source, target);
    else if (IsOnePixel(source))
        FillWithItsPixel(source, target);
    else
        IEResampleGrayLevels(source, target, TIEResampleAxis::Kernel(source.Width(), target.Width(), filter),
            TIEResampleAxis::Kernel(source.Height(), target.Height(), filter), AreaOf(target, {}));
}

void IEResampleGray8(const TIEBitmap& source, TIEBitmap& target, TResampleFilter filter, const QRect& clip)
{
    source.CheckFormat_Exception(ie8g, 6060013, true);
    target.CheckFormat_Exception(ie8g, 6060013, true);
    IEResampleTo(source, target, filter, {}, nullptr, clip);
}

void IEResampleGray16(const TIEBitmap& source, TIEBitmap& target, TResampleFilter filter)
{
    source.CheckFormat_Exception(ie16g, 6060014, true);
    target.CheckFormat_Exception(ie16g, 6060014, true);
    IEResampleTo(source, target, filter);
}

void IEResampleBitmapInto(
    const TIEBitmap& source, TIEBitmap& target, TResampleFilter filter, const TIEProgressEvent& onProgress)
{
    if (source.IsEmpty() || target.IsEmpty())
        return;
    if (source.Width() == target.Width() && source.Height() == target.Height()) {
        target.AssignEx(source);
        return;
    }
    if (filter == rfNone)
        IEBmpStretchTo(source, target, onProgress);
    else if (source.PixelFormat() == ie1g) {
        target.SetPixelFormat(IsProjection(filter) ? ie1g : ie24RGB);
        IEResampleTo_1g(source, target, filter);
    } else
        IEResampleTo(source, target, filter, onProgress, source.AlphaChannelOpt());
    if (target.PixelFormat() != ie32RGB) // there it was resampled with the colours
        ResampleAlpha(source, target, filter);
    if (target.PixelFormat() == source.PixelFormat()) {
        target.BlackValue = source.BlackValue;
        target.WhiteValue = source.WhiteValue;
    }
}

void IEResampleBitmapInPlace(
    TIEBitmap& bitmap, TResampleFilter filter, int width, int height, const TIEProgressEvent& onProgress)
{
    if (bitmap.IsEmpty() || (bitmap.Width() == width && bitmap.Height() == height))
        return;
    TIEBitmap resized;
    IECheckMemory(resized.Allocate(width, height, bitmap.PixelFormat()));
    IEResampleBitmapInto(bitmap, resized, filter, onProgress);
    bitmap.SwitchTo(resized);
}

void IESmoothByResampling(TIEBitmap& bitmap, TResampleFilter filter)
{
    if (bitmap.IsEmpty())
        return;
    TIEBitmap doubled;
    IECheckMemory(doubled.Allocate(bitmap.Width() * 2, bitmap.Height() * 2, bitmap.PixelFormat()));
    IEResampleBitmapInto(bitmap, doubled, rfNone);
    IEResampleBitmapInto(doubled, bitmap, filter);
}
