// Operations that scale the image or change its canvas.
#include "imaging/processing/engine/Proc.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/geometry/Crop.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/resample/Resample.h"
#include "imaging/processing/resample/ResampleSize.h"

#include <QRegion>
#include <QTransform>

namespace {

// Band by band, since a huge canvas takes its time.
void PutOnCanvas(TIEBitmap& bitmap, const QRect& canvas, TColor background, int fillAlpha, const TIEProgressEvent& told)
{
    constexpr int64_t PixelsAtOnce = int64_t(16) << 20;
    const int rows = int(std::max<int64_t>(PixelsAtOnce / canvas.width(), 1));
    const QRect picture(-canvas.topLeft(), QSize(bitmap.Width(), bitmap.Height()));
    TIEBitmap result = IEWorkBitmapLike(bitmap, canvas.width(), canvas.height());
    TProgressRec progress;
    progress.OnProgress = told;
    progress.Start(canvas.height());
    for (int y = 0; y < canvas.height(); y += rows) {
        const QRect band(0, y, canvas.width(), std::min(rows, canvas.height() - y));
        if (const QRect part = band & picture; !part.isEmpty())
            bitmap.CopyRectTo(result, part.x() - picture.x(), part.y() - picture.y(), part.x(), part.y(), part.width(),
                part.height());
        for (const QRect& margin : QRegion(band) - picture) {
            result.FillRect(margin.left(), margin.top(), margin.right(), margin.bottom(), background);
            if (fillAlpha < 255 || bitmap.HasAlphaChannel())
                result.AlphaFillRect(margin.left(), margin.top(), margin.right(), margin.bottom(), fillAlpha);
        }
        progress.Step(band.bottom() + 1);
    }
    bitmap.SwitchTo(result);
}

QString CanvasCaption(int width, int height)
{
    return QStringLiteral("Resize Canvas to %1x%2").arg(width).arg(height);
}

// What a new view holds before it is given an image.
bool IsPlaceholder(const TIEBitmap& bitmap)
{
    return bitmap.Width() < 2 && bitmap.Height() < 2;
}

} // namespace

void TZidarUdProc::Resample(int newWidth, int newHeight, TResampleFilter filter, bool maintainAspectRatio)
{
    if (!PrepareBitmap({}, true) || fIEBitmap->IsEmpty())
        return;
    IEResolveResampleSize(newWidth, newHeight, fIEBitmap->Width(), fIEBitmap->Height(), maintainAspectRatio);
    if (newWidth < 1 || (newWidth == fIEBitmap->Width() && newHeight == fIEBitmap->Height()))
        return;
    ProcessWholeImage("Resize Image", ieopResample, ietResampling, [&](TIEBitmap& bitmap) {
        TIEBitmap scaled;
        ResampleTo(scaled, newWidth, newHeight, filter);
        const TIEPixelFormat format = bitmap.PixelFormat();
        scaled.DitherMethod = bitmap.DitherMethod;
        if (AutoConvertFormat && (format == ie1g || format == ie32RGB))
            IECheckMemory(scaled.SetPixelFormat(format));
        const QSizeF before(bitmap.Width(), bitmap.Height());
        bitmap.SwitchTo(scaled);
        TellPictureMoved(QTransform::fromScale(newWidth / before.width(), newHeight / before.height()));
    });
}

void TZidarUdProc::Resample(double scaleBy, TResampleFilter filter)
{
    if (!PrepareBitmap({}, true) || !(scaleBy > 0))
        return;
    const auto scaled = [scaleBy](int side) { return std::max(IERound(scaleBy * side), 1); };
    Resample(scaled(fIEBitmap->Width()), scaled(fIEBitmap->Height()), filter);
}

void TZidarUdProc::ResampleTo(
    TIEBitmap& dest, int destWidth, int destHeight, TResampleFilter filter, bool maintainAspectRatio)
{
    if (!PrepareBitmap({}, true) || fIEBitmap->IsEmpty())
        return;
    IEResolveResampleSize(destWidth, destHeight, fIEBitmap->Width(), fIEBitmap->Height(), maintainAspectRatio);
    if (destWidth < 1)
        return;
    TIEBitmap scaled = IEWorkBitmap(destWidth, destHeight, fIEBitmap->PixelFormat());
    SetProgressTask(ietResampling);
    IEResampleBitmapInto(*fIEBitmap, scaled, filter, OnProgress);
    dest.SwitchTo(scaled);
    FinishWork();
}

void TZidarUdProc::ImageResize(
    int newWidth, int newHeight, TIEHAlign horizontal, TIEVAlign vertical, int fillAlpha, TColor background)
{
    if (newWidth < 1 || newHeight < 1 || !PrepareBitmap({}, true)
        || (newWidth == fIEBitmap->Width() && newHeight == fIEBitmap->Height()))
        return;
    ProcessWholeImage(CanvasCaption(newWidth, newHeight), ieopResizeCanvas, ietUnknown, [&](TIEBitmap& bitmap) {
        if (IsPlaceholder(bitmap))
            bitmap.Fill(Background());
        const QPoint place =
            IEPlaceOnCanvas({ bitmap.Width(), bitmap.Height() }, { newWidth, newHeight }, horizontal, vertical);
        PutOnCanvas(bitmap, { -place, QSize(newWidth, newHeight) }, OrBackground(background), fillAlpha, OnProgress);
        TellPictureMoved(QTransform::fromTranslate(place.x(), place.y()));
    });
}

void TZidarUdProc::ImageResize(int addLeft, int addTop, int addRight, int addBottom, int fillAlpha, TColor background)
{
    if (!PrepareBitmap({}, true) || !(addLeft || addTop || addRight || addBottom))
        return;
    const int width = IETrunc(double(fIEBitmap->Width()) + addLeft + addRight);
    const int height = IETrunc(double(fIEBitmap->Height()) + addTop + addBottom);
    if (IsPlaceholder(*fIEBitmap))
        ImageResize(width, height, iehLeft, ievTop, fillAlpha);
    else if (width > 0 && height > 0)
        ProcessWholeImage(CanvasCaption(width, height), ieopResizeCanvas, ietUnknown, [&](TIEBitmap& bitmap) {
            const QRect canvas(-addLeft, -addTop, width, height);
            PutOnCanvas(bitmap, canvas, OrBackground(background), fillAlpha, OnProgress);
            TellPictureMoved(QTransform::fromTranslate(addLeft, addTop));
        });
}
