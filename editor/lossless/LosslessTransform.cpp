#include "editor/lossless/LosslessTransform.h"

#include "imaging/codecs/jpeg/JpegSegments.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "platform/SafeFile.h"
#include "platform/Streams.h"

#include <fcntl.h>
#include <sys/stat.h>

namespace {

constexpr int ThumbnailSide = 160;

[[noreturn]] void Fail(const QString& reason)
{
    throw std::runtime_error(reason.toStdString());
}

TIEJpegTransform UprightOf(QIODevice& source)
{
    constexpr TIEJpegTransform ByOrientation[] = { iejtNone, iejtNone, iejtFlipHorz, iejtRotate180, iejtFlipVert,
        iejtTranspose, iejtRotate90, iejtTransverse, iejtRotate270 };
    TZidarUdIO io;
    const qint64 start = source.pos();
    const auto orientation = size_t(io.ParamsFromStream(source, ioJPEG) ? io.Params().EXIF_Orientation : 1);
    source.seek(start);
    return orientation < std::size(ByOrientation) ? ByOrientation[orientation] : iejtNone;
}

void MoveBlocks(QIODevice& source, QIODevice& destination, const TLosslessOptions& options)
{
    const std::unique_ptr<TIEGenericJPEG> jpeg = IECreateJpegEngine();
    if (!jpeg)
        Fail("Native JPEG not available");
    std::atomic<bool> aborting = false;
    TIEFailure failure;
    TIEDecodingBudget budget(source.size());
    TProgressRec progress(aborting);
    progress.Failure = &failure;
    progress.Budget = &budget;
    jpeg->CreateErrorManager(progress);
    jpeg->Decomp_CreateDecompress();
    jpeg->Comp_CreateCompress();
    jpeg->Decomp_SetupReadStream(source);
    jpeg->JCopyMarkersSetup(options.CopyMarkers);
    jpeg->Decomp_ReadHeader(true);
    if (!IEClaimDecoded(jpeg->Decomp_GetImageWidth(), jpeg->Decomp_GetImageHeight(), 48, progress))
        Fail(failure.Reason);
    const QRect& cut = options.Cut;
    jpeg->CreateTransformOption(*options.Transform, options.Grayscale, cut.x(), cut.y(), cut.width(), cut.height());
    jpeg->JTransformRequestWorkspace();
    jpeg->ReadCoefficients();
    if (jpeg->GetNumWarnings() > 0 && !options.KeepOriginal) // what couldn't be read would be gone
        Fail(QObject::tr("The image is damaged, so it isn't replaced. Keep the original to transform a copy."));
    jpeg->CopyCriticalParameters();
    jpeg->JTransformAdjustParameters();
    jpeg->Comp_SetupWriteStream(destination);
    jpeg->WriteCoefficients();
    jpeg->JCopyMarkersExecute();
    jpeg->JTransformExecuteTransformation();
    jpeg->Comp_FinishCompress();
    jpeg->Decomp_FinishDecompress();
}

void CopyWithNewEXIF(QIODevice& result, QIODevice& destination, bool isUpright)
{
    TZidarUdIO io;
    TIOParams& params = io.Params();
    params.SetWidth(ThumbnailSide);
    params.SetHeight(ThumbnailSide);
    params.JPEG_Scale = ioJPEG_AUTOCALC;
    if (!result.seek(0) || !io.LoadFromStream(result, ioJPEG))
        Fail(io.Error());
    if (isUpright)
        params.SetOrientation(1);
    if (params.EXIF_ExifImageWidth > 0) {
        params.EXIF_ExifImageWidth = params.OriginalWidth;
        params.EXIF_ExifImageHeight = params.OriginalHeight;
    }
    params.EXIF_HasEXIFData = true;
    params.UpdateEXIFThumbnail(ThumbnailSide, ThumbnailSide, rfTriangle, true);
    if (!result.seek(0) || !io.InjectJpegEXIF(result, destination))
        Fail(io.Error());
}

} // namespace

void JpegLosslessTransformStream(QIODevice& source, QIODevice& destination, TLosslessOptions options)
{
    const qint64 start = IEFindJpegSOI(source);
    if (start < 0 || !source.seek(start))
        Fail(QObject::tr("The file holds no JPEG image."));
    if (!options.Transform) {
        options.Transform = UprightOf(source);
        options.UpdateEXIF = true;
    }
    if (!options.UpdateEXIF)
        return MoveBlocks(source, destination, options);
    TIEMemoryStream result;
    MoveBlocks(source, result, options);
    CopyWithNewEXIF(result, destination, options.Transform != iejtCut);
}

QString JpegLosslessTransformFile(const QString& path, const TLosslessOptions& options)
{
    const QString result = options.KeepOriginal
        ? QString(path).insert(path.size() - IEExtractFileExt(path).size(), "_LosslessTransform")
        : path;
    QFile source(path);
    struct stat before;
    if (!IEOpenForReading(source) || fstat(source.handle(), &before) != 0)
        Fail(QObject::tr("Can't read %1").arg(path));
    TSafeFile file(result);
    if (!file.Open())
        Fail(file.Error());
    try {
        JpegLosslessTransformStream(source, file.Device(), options);
    } catch (const std::exception& failure) {
        Fail(file.Error().isEmpty() ? failure.what() : file.Error()); // a full disk comes first
    }
    if (!file.Commit())
        Fail(file.Error());
    const timespec times[] = { { 0, UTIME_OMIT }, before.st_mtim };
    if (options.KeepModified)
        utimensat(AT_FDCWD, QFile::encodeName(result), times, 0);
    return result;
}

bool IsJpegName(const QString& path)
{
    return IEMatchesPatterns(IEExtractFileExt(path), "*.jpg;*.jpeg;*.jpe");
}
