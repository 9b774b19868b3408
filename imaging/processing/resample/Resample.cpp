#include "imaging/processing/resample/Resample.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/processing/pixels/AlphaPlane.h"
#include "imaging/processing/pixels/ColorRows.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/resample/ProjectResample.h"
#include "imaging/processing/resample/SeparableResample.h"

#include <cstring>

namespace {

bool IsProjection(TResampleFilter filter)
{
    return filter == rfProjectBW || filter == rfProjectWB;
}

// The filter in terms of those that are built here: the last five once stood for a scaler of the system, and what is to
// stay gray isn't projected.
TResampleFilter OwnFilter(const TIEBitmap& source, const TIEBitmap& target, TResampleFilter filter)
{
    constexpr TIEPixelFormats Grays = { ie8g, ie16g };
    if (IsProjection(filter) && Grays.Contains(source.PixelFormat()) && source.PixelFormat() == target.PixelFormat())
        return rfFastLinear;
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

// For filters that don't mix pixels, and where alpha is opaque.
void ResampleAlpha(const TIEBitmap& source, TIEBitmap& target, TResampleFilter filter)
{
    TIEBitmap made;
    const TIEBitmap* alpha = AlphaPlaneOf(source, made);
    if (!alpha)
        return;
    TIEBitmap& plane = target.AlphaChannel();
    if (alpha->Full())
        plane.Fill(clWhite);
    else
        IEResampleTo(*alpha, plane, filter);
    plane.SetFull(alpha->Full());
    target.SynchronizeRGBA(false);
}

bool HasWords(const TIEBitmap& bitmap)
{
    return bitmap.PixelFormat() == ie16g || bitmap.PixelFormat() == ie48RGB;
}

// With `alpha` also the source's, which is known to have transparent pixels.
void Mix(const TIEBitmap& source, TIEBitmap& target, bool withAlpha, TResampleFilter filter,
    const TIEProgressEvent& onProgress, const QRect& clip = {})
{
    const TIEResampleAxis columns = TIEResampleAxis::Between(source.Width(), target.Width(), filter);
    const TIEResampleAxis rows = TIEResampleAxis::Between(source.Height(), target.Height(), filter);
    const bool keepsFormat =
        source.PixelFormat() == target.PixelFormat() && (HasWords(source) || source.PixelFormat() == ie8g);
    if (!keepsFormat)
        IECheckMemory(target.SetPixelFormat(ie24RGB));
    const QRect area = AreaOf(target, clip);
    if (withAlpha || (keepsFormat && HasWords(source)))
        IEResampleWeighed(
            source, target, withAlpha ? &target.AlphaChannel() : nullptr, columns, rows, area, onProgress);
    else
        (keepsFormat || source.PixelFormat() == ie1g ? IEResampleGray : IEResampleColors)(
            source, target, columns, rows, area, onProgress);
}

// Transparent pixels take the colour that loses, so that hidden strokes don't win.
void Project(const TIEBitmap& source, TIEBitmap& target, bool whiteWins, const TIEProgressEvent& onProgress)
{
    const TIEPixelFormat wanted = target.PixelFormat();
    TIEBitmap laid, colors;
    const TIEBitmap& seen = IELaidOn(source, whiteWins ? clBlack : clWhite, laid);
    IEProjectResample(seen.PixelFormat() == ie1g ? seen : IEBitmapAs24(seen, colors), target, whiteWins, onProgress);
    if (wanted != ie1g)
        IECheckMemory(target.SetPixelFormat(wanted == ie48RGB ? ie48RGB : ie24RGB));
}

} // namespace

void IEResampleTo(const TIEBitmap& source, TIEBitmap& target, TResampleFilter filter,
    const TIEProgressEvent& onProgress, const QRect& clip)
{
    if (source.IsEmpty() || target.IsEmpty())
        return;
    if (IsOnePixel(source)) {
        FillWithItsPixel(source, target);
        return;
    }
    if (filter == rfNone || (filter == rfWICNearestNeighbor && target.PixelFormat() == source.PixelFormat())) {
        IEBmpStretchTo(source, target, onProgress);
        return;
    }
    filter = OwnFilter(source, target, filter);
    if (IsProjection(filter))
        Project(source, target, filter == rfProjectWB, onProgress);
    else
        Mix(source, target, false, filter, onProgress, clip);
}

void IEResampleTo_1g(const TIEBitmap& source, TIEBitmap& target, TResampleFilter filter)
{
    constexpr int Procedure = 6060075;
    if (source.CheckFormat_Exception(ie1g, Procedure) && target.CheckFormat_Exception({ ie1g, ie24RGB }, Procedure))
        IEResampleTo(source, target, filter);
}

void IEResampleGray8(const TIEBitmap& source, TIEBitmap& target, TResampleFilter filter, const QRect& clip)
{
    source.CheckFormat_Exception(ie8g, 6060013, true);
    target.CheckFormat_Exception(ie8g, 6060013, true);
    IEResampleTo(source, target, filter, {}, clip);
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
    if (HasWords(source) && target.PixelFormat() != source.PixelFormat()) {
        TIEBitmap bytes = source;
        IECheckMemory(bytes.SetPixelFormat(ie24RGB));
        return IEResampleBitmapInto(bytes, target, filter, onProgress);
    }
    const TIEPixelFormat wanted = target.PixelFormat();
    const TResampleFilter own = OwnFilter(source, target, filter);
    const bool mixes = filter != rfNone && filter != rfWICNearestNeighbor && !IsProjection(own);
    if (mixes && !IsOnePixel(source) && source.HasAlphaChannel(true)) {
        if (source.PixelFormat() == target.PixelFormat())
            IEBmpStretchTo(source, target); // hidden colours go along
        Mix(source, target, true, own, onProgress);
        target.AlphaChannel().SetFull(false);
    } else {
        IEResampleTo(source, target, filter, onProgress);
        ResampleAlpha(source, target, filter);
    }
    if (wanted == ie32RGB)
        IECheckMemory(target.SetPixelFormat(ie32RGB));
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
