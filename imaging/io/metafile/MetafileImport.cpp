#include "imaging/io/metafile/MetafileImport.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/io/streams/DecodingBudget.h"

#include <cmath>

namespace {

// What still has this colour after drawing wasn't painted.
constexpr QRgb SmoothKey = qRgb(255, 254, 253);
constexpr QRgb SharpKey = qRgb(3, 2, 1);

int Proportional(int side, int numerator, int denominator)
{
    return int(std::clamp<int64_t>(int64_t(side) * numerator / denominator, 1, INT_MAX));
}

QSize WantedSize(const TIEMetafile& metafile, int width, int height, bool maintainAR)
{
    const int ownWidth = metafile.Width(), ownHeight = metafile.Height();
    if (width > 0 && height > 0 && !maintainAR)
        return { width, height };
    const bool isBoxed = width > 0 && height > 0;
    if (isBoxed ? int64_t(width) * ownHeight > int64_t(height) * ownWidth : width < 0 && height > 0)
        return { Proportional(ownWidth, height, ownHeight), height };
    if (isBoxed || (height < 0 && width > 0))
        return { width, Proportional(ownHeight, width, ownWidth) };
    return { ownWidth, ownHeight };
}

QSize WithLongestSide(QSize size, int limit)
{
    const int longer = std::max(size.width(), size.height());
    return longer <= limit
        ? size
        : QSize(Proportional(size.width(), limit, longer), Proportional(size.height(), limit, longer));
}

// The canvas and the picture that is made of it leave a third of the memory to the bitmaps in the drawing.
QSize Limited(QSize size, const TProgressRec& progress)
{
    constexpr double BytesOfPixel = 8;
    const TIEIOSettings& settings = IEIOSettings();
    const double most =
        std::min(double(settings.MaxImageEMFMatrixSize), IEDecodableBytes(progress) * 2 / 3 / BytesOfPixel);
    const double excess = double(size.width()) * size.height() / std::max(most, 1.0);
    if (excess > 1)
        size = QSize(IETrunc(size.width() / std::sqrt(excess)), IETrunc(size.height() / std::sqrt(excess)))
                   .expandedTo({ 1, 1 });
    return WithLongestSide(size, settings.MaxImageEMFSize);
}

QRgb BackgroundOf(const TIEMetafileImport& import)
{
    TColor color = import.BackgroundFill;
    for (const TColor next : { IEIOSettings().EMFBackgroundColor, import.LastResort })
        color = color == clNone ? next : color;
    const TRGB rgb = TColor2TRGB(color);
    return qRgb(rgb.r, rgb.g, rgb.b);
}

void SetSize(TIOParams& params, QSize size)
{
    params.Width = params.OriginalWidth = size.width();
    params.Height = params.OriginalHeight = size.height();
}

QImage CanvasOn(TIEBitmap& work, QImage::Format format = QImage::Format_RGB32)
{
    return { work.Scanline(0), work.Width(), work.Height(), qsizetype(work.RowLen()), format };
}

void Play(const TIEMetafile& metafile, TIEBitmap& work, QRgb background, bool smooth, TProgressRec& progress)
{
    QImage canvas = CanvasOn(work);
    canvas.fill(background);
    metafile.Draw(canvas, canvas.rect(), smooth, progress);
}

std::span<QRgb> RowOf(TIEBitmap& work, int y)
{
    return { work.Scanline<QRgb>(y), size_t(work.Width()) };
}

void CopyColors(TIEBitmap& work, TIEBitmap& bitmap)
{
    for (int y = 0; y < work.Height(); ++y)
        std::ranges::transform(RowOf(work, y), bitmap.Scanline<TRGB>(y), [](QRgb pixel) {
            return TRGB { uint8_t(qBlue(pixel)), uint8_t(qGreen(pixel)), uint8_t(qRed(pixel)) };
        });
}

void KeyToAlpha(TIEBitmap& work, QRgb key, TIEBitmap& bitmap)
{
    TIEBitmap& alpha = bitmap.AlphaChannel();
    for (int y = 0; y < alpha.Height(); ++y)
        std::ranges::transform(RowOf(work, y), alpha.Scanline(y), [key](QRgb pixel) { return pixel == key ? 0 : 255; });
    alpha.SyncFull();
}

// What isn't painted at all keeps the colour of the background.
void PlayWithAlpha(
    const TIEMetafile& metafile, TIEBitmap& work, QRgb background, TIEBitmap& bitmap, TProgressRec& progress)
{
    QImage canvas = CanvasOn(work, QImage::Format_ARGB32_Premultiplied);
    canvas.fill(0);
    metafile.Draw(canvas, canvas.rect(), true, progress);
    TIEBitmap& alpha = bitmap.AlphaChannel();
    for (int y = 0; y < work.Height(); ++y) {
        std::ranges::transform(RowOf(work, y), alpha.Scanline(y), [](QRgb pixel) { return uint8_t(qAlpha(pixel)); });
        for (QRgb& pixel : RowOf(work, y))
            pixel = qAlpha(pixel) ? qUnpremultiply(pixel) : background;
    }
    alpha.SyncFull();
}

} // namespace

void IEReadMetafile(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, TColor lastResort)
{
    const bool isScaled = params.AutoScaleImport || params.Filename.isEmpty(); // a stream always is
    const auto side = [&](int wanted) { return isScaled && wanted > 0 ? wanted : -1; };
    TIEMetafileImport import = { side(params.LoadToWidth), side(params.LoadToHeight),
        IEIOSettings().EMFBackgroundColor == clNone };
    import.LastResort = lastResort;
    IEImportMetafile(TIEMetafile(stream, progress), import, bitmap, params, progress);
}

bool IEDescribeMetafile(const TIEMetafile& metafile, TIOParams& params, const TProgressRec& progress)
{
    if (!metafile.CheckNotEmpty(progress))
        return false;
    params.FileType = metafile.IsEnhanced() ? ioEMF : ioWMF;
    params.BitsPerSample = 8;
    params.SamplesPerPixel = 3;
    SetSize(params, { metafile.Width(), metafile.Height() });
    params.ImageCount = 1;
    params.UpdateDpi(dpiResetToDefault);
    params.ColorMap.clear();
    return true;
}

void IEImportMetafile(const TIEMetafile& metafile, const TIEMetafileImport& import, TIEBitmap& bitmap,
    TIOParams& params, TProgressRec& progress)
{
    if (!IEDescribeMetafile(metafile, params, progress))
        return;
    const QSize size = Limited(WantedSize(metafile, import.Width, import.Height, import.MaintainAR), progress);
    SetSize(params, size);
    TIEBitmap work;
    if (!IEAllocateDecoded(work, size.width(), size.height(), ie32RGB, progress)
        || !IEAllocateDecoded(bitmap, size.width(), size.height(), ie24RGB, progress, import.WithAlpha))
        return;
    const QRgb background = BackgroundOf(import);
    const bool hasSmoothAlpha = import.WithAlpha && import.Smooth;
    if (!hasSmoothAlpha) {
        Play(metafile, work, background, import.Smooth, progress);
    } else if (metafile.IsPlusOnly()) {
        PlayWithAlpha(metafile, work, background, bitmap, progress);
    } else {
        Play(metafile, work, SmoothKey, true, progress);
        KeyToAlpha(work, SmoothKey, bitmap);
        for (int y = 0; y < work.Height(); ++y)
            std::ranges::replace(RowOf(work, y), SmoothKey, background);
    }
    CopyColors(work, bitmap);
    if (import.WithAlpha && !import.Smooth) {
        TProgressRec silent = progress.Silent();
        Play(metafile, work, SharpKey, false, silent);
        KeyToAlpha(work, SharpKey, bitmap);
    }
    if (hasSmoothAlpha && params.NativePixelFormat && !bitmap.SetPixelFormat(ie32RGB))
        progress.AbortNoMemory();
}

void IEMergeMetafile(
    const TIEMetafile& metafile, TIEBitmap& bitmap, int x, int y, int width, int height, TProgressRec& progress)
{
    constexpr int LongestSide = 16000;
    if (!metafile.CheckNotEmpty(progress))
        return;
    const QSize size = WithLongestSide(WantedSize(metafile, width, height, false), LongestSide);
    // The drawing's last column and row are left out.
    const QRect area =
        (QRectF(x, y, size.width() - 1, size.height() - 1) & QRectF(0, 0, bitmap.Width(), bitmap.Height())).toRect();
    if (area.isEmpty())
        return;
    TIEBitmap part, work;
    if (!part.Allocate(area.width(), area.height(), ie24RGB) || !work.Allocate(area.width(), area.height(), ie32RGB)) {
        progress.AbortNoMemory();
        return;
    }
    bitmap.CopyRectTo(part, area.x(), area.y(), 0, 0, area.width(), area.height(), false);
    for (int row = 0; row < area.height(); ++row)
        std::ranges::transform(std::span(part.Scanline<TRGB>(row), size_t(area.width())), RowOf(work, row).begin(),
            [](TRGB c) { return qRgb(c.r, c.g, c.b); });
    QImage canvas = CanvasOn(work);
    metafile.Draw(canvas, QRectF(QPointF(x, y) - area.topLeft(), size), false, progress);
    if (progress.Aborted())
        return;
    CopyColors(work, part);
    part.CopyRectTo(bitmap, 0, 0, area.x(), area.y(), area.width(), area.height(), false);
}
