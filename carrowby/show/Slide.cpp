#include "carrowby/show/Slide.h"

#include "imaging/io/hub/IO.h"
#include "imaging/io/icc/PictureColors.h"
#include "imaging/io/params/Resolution.h"
#include "imaging/io/streams/MemoryTurn.h"
#include "imaging/processing/analysis/Averages.h"
#include "imaging/processing/analysis/ColorCounts.h"
#include "imaging/processing/geometry/Orientation.h"
#include "imaging/processing/geometry/Rotate.h"
#include "imaging/processing/resample/Resample.h"
#include "imaging/processing/transitions/TransitionEffects.h"
#include "suite/metadata/Tags.h"

#include <QFileInfo>

namespace {

bool IsLandscape(QSize size)
{
    return size.width() >= size.height();
}

int QuartersFor(const TTurn& turn, QSize upright)
{
    constexpr int Quarters[] = { 0, 3, 1 }; // by TRotateBy
    return (Quarters[IsLandscape(upright) ? turn.Landscape : turn.Portrait] + turn.Quarters) % 4;
}

// Enough for whichever way the picture is turned, and whichever monitor shows it.
QSize SizeToDecode(const TSlideWish& wish)
{
    const QSize size = wish.Target.Landscape.expandedTo(wish.Target.Portrait);
    return wish.Turn == TTurn() ? size : size.expandedTo(size.transposed());
}

int32_t MeasureColor(const QImage& picture, TMeasuredColor measure)
{
    if (measure == mcNone)
        return 0;
    const TIEBitmap bitmap(picture.convertToFormat(QImage::Format_RGB32));
    if (measure == mcAverage) {
        const TRGB average = IECalcAverageRGBAll(bitmap);
        return IEMakeColor(average.r, average.g, average.b);
    }
    const auto colors = IEGetDominantColors(bitmap, { 0, 0, bitmap.Width(), bitmap.Height() }, 1);
    return colors.empty() ? 0 : colors.front().Color;
}

// Turning follows the fitting, when the picture is small.
void Fit(TSlide& slide, TIEBitmap& bitmap, const TIOParams& params)
{
    const TSlideWish& wish = slide.Wish;
    const bool reduced = params.FileType == ioJPEG && params.JPEG_ScaleUsed > 1;
    const QSize pixels =
        reduced ? QSize(params.OriginalWidth, params.OriginalHeight) : QSize(bitmap.Width(), bitmap.Height());
    const QSize stored = IEHasOblongPixels(params) ? IESizeInSquarePixels(pixels, params) : pixels;
    const int orientation = wish.Turn.Upright ? params.EXIF_Orientation : 1;
    const bool liesOnItsSide = IELiesOnItsSide(orientation);
    slide.Quarters = QuartersFor(wish.Turn, liesOnItsSide ? stored.transposed() : stored);
    const bool isTransposed = liesOnItsSide != (slide.Quarters % 2 == 1);
    const auto turned = [isTransposed](QSize size) { return isTransposed ? size.transposed() : size; };
    slide.Size = turned(stored);
    const QSize target = IsLandscape(slide.Size) ? wish.Target.Landscape : wish.Target.Portrait;
    const QSize fitted = turned(FitImageToPlayer(slide.Size, target, wish.Small));
    if (fitted != QSize(bitmap.Width(), bitmap.Height()))
        IEResampleBitmapInPlace(bitmap, rfFastLinear, fitted.width(), fitted.height());
    IEApplyEXIFOrientation(bitmap, orientation);
    IETurnBitmap(bitmap, slide.Quarters);
    if (wish.IsForDesktop) {
        IEMatchColors(bitmap, {});
        bitmap.RemoveAlphaChannel(true, clWhite);
    }

    const QImage view = bitmap.ToQImage();
    const auto format = view.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32;
    slide.Picture = view.format() == format ? view.copy() : view.convertToFormat(format);
    if (slide.Picture.isNull())
        throw std::bad_alloc();
    slide.Picture.setDevicePixelRatio(wish.Target.PixelRatio);
}

TSlide Failed(const TSlideWish& wish, const QString& reason, bool tooLarge = false)
{
    const QFileInfo file(wish.Path);
    TSlide slide;
    slide.Wish = wish;
    slide.Reason = reason;
    if (tooLarge)
        slide.Failure = QObject::tr("Sorry, image too large to handle");
    else if (file.isFile() && file.isReadable())
        slide.Failure = QObject::tr("Sorry, image is not valid");
    else
        slide.Failure = QObject::tr("Sorry, cannot open image: Please select another folder or reload folder");
    return slide;
}

} // namespace

QSize FitImageToPlayer(QSize image, QSize target, TSmallImages small)
{
    const int w = image.width(), h = image.height(), W = target.width(), H = target.height();
    const QSize fullWidth(W, std::max(MulDiv(h, W, w), 1)), fullHeight(std::max(MulDiv(w, H, h), 1), H);
    if (w > W || h > H)
        return int64_t(H) * w > int64_t(W) * h ? fullWidth : fullHeight;
    if (w == W || h == H || small == siKeep)
        return image;
    constexpr int TallestFill = 4; // screens; the player shrinks it anyway, and a thin strip would take gigabytes
    if (small == siFill && fullWidth.height() > TallestFill * H)
        return { std::max(MulDiv(w, TallestFill * H, h), 1), TallestFill * H };
    return small == siFit ? target : fullWidth;
}

TSlide PrepareSlide(const TSlideWish& wish, const std::atomic<bool>& stop)
try {
    TSlide slide;
    slide.Wish = wish;
    const TIEMemoryTurn turn(stop);
    TZidarUdIO io;
    io.OnProgress = [&](int) {
        if (stop)
            io.Abort();
    };
    bool isLoaded = false;
    slide.File = TPictureFile::With(wish.Path, [&] {
        io.Params().SetWidth(SizeToDecode(wish).width());
        io.Params().SetHeight(SizeToDecode(wish).height());
        io.Params().JPEG_Scale = ioJPEG_AUTOCALC;
        isLoaded = io.LoadFromFile(wish.Path, true);
        return io.Params().FileStamp;
    });
    if (!isLoaded || io.IEBitmap()->Width() == 0 || stop)
        return Failed(wish, io.Error());
    Fit(slide, *io.IEBitmap(), io.Params());
    slide.DominantColor = MeasureColor(slide.Picture, wish.Measure);
    slide.Info = ExpandTags(wish.Mask, OverlayTags(), { .Path = wish.Path, .Position = wish.Position });
    return slide;
} catch (const std::bad_alloc&) {
    return Failed(wish, {}, true);
} catch (const std::exception& error) {
    return Failed(wish, QString::fromUtf8(error.what()));
}
