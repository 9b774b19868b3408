#include "imaging/codecs/jpeg/JpegLossless.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/codecs/jpeg/JpegCodec.h"
#include "imaging/codecs/jpeg/JpegSegments.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "platform/Streams.h"

namespace {

constexpr int ThumbnailSize = 160;
constexpr int CoefficientBits = 48; // of a pixel

bool Transform(TIEGenericJPEG& engine, QIODevice& input, QIODevice& output, const TProgressRec& progress,
    const TJpegLosslessOptions& options)
{
    engine.Decomp_CreateDecompress();
    engine.Decomp_SetupReadStream(input);
    engine.Comp_CreateCompress();
    engine.Comp_SetupWriteStream(output);
    const QRect& cut = options.Cut;
    engine.CreateTransformOption(
        options.Transform, options.Trim, options.ForceGrayscale, cut.x(), cut.y(), cut.width(), cut.height());
    engine.JCopyMarkersSetup(options.CopyMarkers);
    engine.Decomp_ReadHeader(true);
    if (!IEClaimDecoded(engine.Decomp_GetImageWidth(), engine.Decomp_GetImageHeight(), CoefficientBits, progress))
        return false;
    engine.JTransformRequestWorkspace();
    engine.ReadCoefficients();
    if (options.RefuseDamaged && engine.GetNumWarnings() > 0)
        return progress.AbortDamaged(QStringLiteral("a part of its picture would be lost"));
    engine.CopyCriticalParameters();
    engine.JTransformAdjustParameters();
    engine.WriteCoefficients();
    engine.JCopyMarkersExecute();
    engine.JTransformExecuteTransformation();
    engine.Comp_FinishCompress();
    return true;
}

bool Turns(TIEJpegTransform transform)
{
    return transform != iejtNone && transform != iejtCut;
}

// Else other programs would turn the picture once more.
bool CopyWithNewOrientation(TIEMemoryStream& transformed, QIODevice& output, TProgressRec& progress)
{
    TIOParams params;
    TIEBitmap none;
    ReadJpegStream(transformed, none, params, progress, true);
    transformed.seek(0);
    if (progress.Aborted())
        return false;
    if (params.EXIF_Orientation < 2)
        return IECheckedWrite(output, transformed.data().constData(), transformed.size(), progress);
    params.SetOrientation(1);
    return IEJpegReplaceEXIF(transformed, output, params, progress);
}

bool CopyWithNewEXIF(
    QIODevice& transformed, QIODevice& output, TProgressRec& progress, const TJpegLosslessOptions& options)
{
    TIOParams params;
    TIEBitmap preview;
    params.JPEG_Scale = ioJPEG_AUTOCALC;
    params.LoadToWidth = params.LoadToHeight = ThumbnailSize;
    ReadJpegStream(transformed, preview, params, progress);
    if (progress.Aborted())
        return false;
    if (options.Transform != iejtCut)
        params.SetOrientation(1);
    if (params.EXIF_ExifImageWidth > 0) {
        params.EXIF_ExifImageWidth = params.OriginalWidth;
        params.EXIF_ExifImageHeight = params.OriginalHeight;
    }
    params.EXIF_HasEXIFData = true;
    params.EXIF_Bitmap = std::make_unique<TIEBitmap>(
        preview.ToQImage().scaled(ThumbnailSize, ThumbnailSize, Qt::KeepAspectRatio, Qt::SmoothTransformation));
    transformed.seek(0);
    return IEJpegReplaceEXIF(transformed, output, params, progress);
}

} // namespace

void IEJpegTransformStream(
    QIODevice& input, QIODevice& output, TProgressRec& progress, const TJpegLosslessOptions& options)
{
    const qint64 begin = IEFindJpegSOI(input);
    const std::unique_ptr<TIEGenericJPEG> engine = IECreateJpegEngine();
    if (!engine)
        throw EIEException("Native JPEG not available");
    if (begin < 0 || !input.seek(begin)) {
        progress.Abort(QStringLiteral("This is no JPEG file."));
        return;
    }
    TIEMemoryStream transformed;
    const bool changesEXIF = options.UpdateEXIF || Turns(options.Transform);
    try {
        engine->CreateErrorManager(progress);
        if (!Transform(*engine, input, changesEXIF ? transformed : output, progress, options))
            return;
    } catch (const EIEJpegException&) {
        progress.Abort(QStringLiteral("The image can't be turned or cut without loss."));
        return;
    }
    transformed.seek(0);
    if (changesEXIF
        && !(options.UpdateEXIF ? CopyWithNewEXIF(transformed, output, progress, options)
                                : CopyWithNewOrientation(transformed, output, progress)))
        progress.Abort(QStringLiteral("The metadata could not be written."));
}
