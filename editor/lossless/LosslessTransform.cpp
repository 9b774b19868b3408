#include "editor/lossless/LosslessTransform.h"

#include "imaging/codecs/jpeg/JpegLayout.h"
#include "imaging/codecs/jpeg/JpegLossless.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "imaging/processing/geometry/Orientation.h"
#include "platform/Failure.h"
#include "platform/SafeFile.h"
#include "suite/metadata/ClearMetadata.h"

#include <QBuffer>

#include <fcntl.h>
#include <sys/stat.h>

namespace {

struct TStoredPicture
{
    int Orientation = 0; // 1 to 8; 0: it can't be read
    QSize Size;
};

TStoredPicture StoredPicture(QIODevice& source)
{
    TZidarUdIO io;
    const qint64 start = source.pos();
    const bool isRead = io.ParamsFromStream(source, ioJPEG);
    source.seek(start);
    const TIOParams& params = io.Params();
    const bool isTurned = params.EXIF_Orientation > 1 && params.EXIF_Orientation <= 8;
    return { !isRead ? 0 : isTurned ? params.EXIF_Orientation : 1, { params.OriginalWidth, params.OriginalHeight } };
}

// One that does the same as to turn the picture upright first.
TIEJpegTransform AfterUpright(int orientation, TIEJpegTransform transform)
{
    constexpr TIEJpegTransform ByOrientation[] = { iejtNone, iejtNone, iejtFlipHorz, iejtRotate180, iejtFlipVert,
        iejtTranspose, iejtRotate90, iejtTransverse, iejtRotate270 };
    const auto places = [](auto number) { return IEOrientedPlaces(int(number), { 1, 1 }); };
    const QTransform wanted = places(orientation) * places(std::ranges::find(ByOrientation, transform) - ByOrientation);
    int both = 1;
    while (places(both) != wanted)
        ++both;
    return ByOrientation[both];
}

// What was chosen is meant for the photo as it is seen: upright.
TJpegLosslessOptions OptionsForStored(QIODevice& source, const TLosslessOptions& chosen)
{
    TJpegLosslessOptions options { .Transform = chosen.Transform.value_or(iejtNone),
        .Cut = chosen.Cut,
        .ForceGrayscale = chosen.Grayscale,
        .CopyMarkers = chosen.CopyMarkers,
        .UpdateEXIF = chosen.UpdateEXIF || !chosen.Transform,
        .RefuseDamaged = !chosen.KeepOriginal,
        .KeepFilm = chosen.KeepsFilm() };
    const auto [orientation, size] = StoredPicture(source);
    if (orientation <= 1 || (options.Transform == iejtNone && !options.UpdateEXIF)) // it stays as it lies
        return options;
    if (options.Transform == iejtCut) {
        options.Cut = IEOrientedPlaces(orientation, size).inverted().mapRect(QRectF(options.Cut)).toRect();
        return options;
    }
    options.Transform = AfterUpright(orientation, options.Transform);
    options.UpdateEXIF |= options.Transform == iejtNone; // only the orientation becomes another
    return options;
}

// Markers that aren't copied take nothing of the picture's look with them.
bool StripMarkers(QIODevice& source, TIEJpegCopyMarkers copied, QBuffer& stripped)
{
    if (copied == jcCopyAll)
        return false;
    const qint64 start = source.pos();
    const QByteArray file = source.readAll();
    source.seek(start);
    if (TJpegLayout(file).IsDamaged())
        return false;
    stripped.setData(WithoutMetadata(file, copied == jcCopyComments));
    return stripped.open(QIODevice::ReadOnly);
}

QSize TransformStream(QIODevice& file, QIODevice& destination, const TLosslessOptions& options)
{
    QBuffer stripped;
    const bool isStripped = StripMarkers(file, options.CopyMarkers, stripped);
    QIODevice& source = isStripped ? stripped : file;
    std::atomic<bool> aborting = false;
    TIEFailure failure;
    TIEDecodingBudget budget(source.size());
    TProgressRec progress(aborting);
    progress.Failure = &failure;
    progress.Budget = &budget;
    TJpegLosslessOptions forStored = OptionsForStored(source, options);
    if (isStripped)
        forStored.CopyMarkers = jcCopyAll;
    const QSize trimmed = IEJpegTransformStream(source, destination, progress, forStored);
    if (aborting)
        Fail(failure.Reason);
    return trimmed;
}

} // namespace

QString TLosslessResult::Remark() const
{
    return Trimmed.width() > 0 || Trimmed.height() > 0 ? QObject::tr(
               "Cut off where the edges can't be moved without loss: %1 pixel(s) of the width, %2 of the height.")
                                                             .arg(Trimmed.width())
                                                             .arg(Trimmed.height())
                                                       : QString();
}

bool IsAsWanted(const QString& path, const TLosslessOptions& options)
{
    QFile file(path);
    const bool changesMore = options.Grayscale || options.CopyMarkers != jcCopyAll;
    return !options.Transform && !changesMore && IEOpenForReading(file) && StoredPicture(file).Orientation == 1;
}

QString LosslessResultPath(const QString& path, const TLosslessOptions& options)
{
    return options.KeepOriginal
        ? QString(path).insert(path.size() - IEExtractFileExt(path).size(), "_LosslessTransform")
        : path;
}

TLosslessResult JpegLosslessTransformFile(const QString& path, const TLosslessOptions& options)
{
    TLosslessResult result { LosslessResultPath(path, options) };
    QFile source(path);
    TSafeFile file(result.Path, options.OnlyNewFile ? TSafeFile::New : TSafeFile::Known);
    if (options.KeepOriginal && !IEOpenForReading(source))
        Fail(QObject::tr("Can't read %1").arg(path));
    if (!file.Open() || (!options.KeepOriginal && !file.ReadOld(source)))
        Fail(file.Error());
    struct stat before;
    fstat(source.handle(), &before);
    try {
        result.Trimmed = TransformStream(source, file.Device(), options);
    } catch (const std::exception& failure) {
        Fail(file.Error().isEmpty() ? failure.what() : file.Error()); // a full disk comes first
    }
    if (!file.Commit())
        Fail(file.Error());
    result.Written = file.Written();
    const timespec times[] = { { 0, UTIME_OMIT }, before.st_mtim };
    if (options.KeepModified && utimensat(AT_FDCWD, QFile::encodeName(result.Path), times, 0) == 0)
        result.Written.Time = IEStampOfFile(result.Path).Time;
    return result;
}
