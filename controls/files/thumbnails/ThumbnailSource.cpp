#include "controls/files/thumbnails/ThumbnailSource.h"

#include "imaging/io/hub/EqualizeDPI.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/metadata/MetadataBlocks.h"
#include "imaging/io/params/ExifValues.h"
#include "imaging/io/params/Resolution.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/streams/MemoryTurn.h"
#include "imaging/processing/geometry/Orientation.h"
#include "imaging/processing/resample/Resample.h"
#include "platform/TrimmedBlanks.h"
#include "platform/desktop/DesktopThumbnails.h"

namespace {

constexpr int LargestExifBox = 160; // pixels; what cameras put into a file is too coarse for more

bool IsTurned(const TIOParams& params)
{
    return params.EXIF_Orientation > 1 && params.EXIF_Orientation <= 8;
}

TPictureFacts FactsOf(const TIOParams& params, bool upright)
{
    TPictureFacts facts;
    facts.Size = QSize(params.Width, params.Height);
    if (upright && IELiesOnItsSide(params.EXIF_Orientation))
        facts.Size.transpose();
    facts.Taken = EXIF_DateTimeOriginal2(params);
    facts.Camera = QString::fromUtf8(params.EXIF_Model).trimmed();
    facts.Rating = params.EXIF_XPRating;
    facts.Label = TrimmedBlanks(params.EXIF_UserComment).toString();
    return facts;
}

// The small picture inside the file, without the black bars that many cameras give it to reach their 4 : 3. Null when
// it isn't good enough.
QImage ExifThumbnail(TIOParams& params, QSize picture, QSize box)
{
    if (!params.EXIF_Bitmap || std::max(box.width(), box.height()) > LargestExifBox || picture.isEmpty())
        return {};
    TIEBitmap small = *params.EXIF_Bitmap;
    IEFinishColors(small, params);
    QImage image = small.ToQImage();
    QSize inner = picture.scaled(image.size(), Qt::KeepAspectRatio);
    QSize wanted = picture.scaled(box, Qt::KeepAspectRatio).boundedTo(picture);
    bool largeEnough = inner.width() * 10 >= wanted.width() * 9 && inner.height() * 10 >= wanted.height() * 9;
    if (!largeEnough)
        return {};
    QSize bars = image.size() - inner;
    return image.copy(QRect(QPoint(bars.width() / 2, bars.height() / 2), inner));
}

// In its shape: a fax has oblong pixels. The samples of a DICOM picture are measurements.
QSize SizeAsSeen(const TIEBitmap& bitmap, const TIOParams& params)
{
    const QSize size(bitmap.Width(), bitmap.Height());
    return params.FileType != ioDICOM && IEHasOblongPixels(params)
        ? IEEqualizedSize(size, IEResolutionAfter(bitmap.Change, params))
        : size;
}

// A copy in any case: the pixels of a bitmap go with it.
QImage Reduced(TIEBitmap& bitmap, QSize size, QSize box)
{
    if (size.width() > box.width() || size.height() > box.height())
        size = size.scaled(box, Qt::KeepAspectRatio).expandedTo({ 1, 1 });
    if (size != QSize(bitmap.Width(), bitmap.Height()))
        IEResampleBitmapInPlace(bitmap, rfFastLinear, size.width(), size.height());
    return bitmap.ToQImage().copy();
}

} // namespace

TThumbnail ReadThumbnail(const TThumbnailRequest& request, const std::atomic<bool>& stopped)
{
    TThumbnail result;
    if (request.UseShellExtraction && !request.Size.isEmpty())
        result.Image = DesktopThumbnail(request.Path, request.Size);
    if (!IsKnownImageFormat(request.Path) || stopped)
        return result;
    TZidarUdIO io;
    io.OnProgress = [&](int) {
        if (stopped)
            io.Abort();
    };
    bool known = io.ParamsFromFile(request.Path);
    result.File = io.Params().FileId;
    result.Facts = FactsOf(io.Params(), request.UseExifOrientation);
    if ((known && request.Size.isEmpty()) || !result.Image.isNull())
        return result;
    if (known && request.UseExifThumbnail && (request.UseExifOrientation || !IsTurned(io.Params())))
        result.Image = ExifThumbnail(io.Params(), result.Facts.Size, request.Size);
    if (!result.Image.isNull())
        return result;

    if (request.UseSubsampling)
        io.Params().OptimizeLoadingParams(request.Size.width(), request.Size.height(), request.UseExifThumbnail);
    io.Params().SetJPEG_GetExifThumbnail(false); // it was looked at above
    io.Params().SetEnableAdjustOrientation(request.UseExifOrientation);
    TIEMemoryTurn turn(stopped);
    bool complete = io.LoadFromFile(request.Path);
    if (io.Failure().Kind == iefkNoMemory && turn.WaitForOthers())
        complete = io.LoadFromFile(request.Path);
    if (io.Params().FileId.Number != result.File.Number) // another one got the name after the facts were read
        result.File.Number = 0;
    if (!complete)
        result.Error = io.Error().isEmpty() ? QObject::tr("The picture is damaged.") : io.Error();
    if (TIEBitmap* bitmap = io.IEBitmap(); bitmap && !bitmap->IsEmpty())
        result.Image =
            Reduced(*bitmap, SizeAsSeen(*bitmap, io.Params()), request.Size); // of a damaged file, what could be read
    return result;
}
