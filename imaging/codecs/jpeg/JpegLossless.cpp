#include "imaging/codecs/jpeg/JpegLossless.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/codecs/jpeg/JpegCodec.h"
#include "imaging/codecs/jpeg/JpegLayout.h"
#include "imaging/codecs/jpeg/JpegMetadata.h"
#include "imaging/codecs/jpeg/JpegSegments.h"
#include "imaging/io/blocks/MarkerList.h"
#include "imaging/io/metadata/TrueRecord.h"
#include "imaging/io/metadata/XmpPacket.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/processing/geometry/Orientation.h"
#include "platform/Streams.h"

namespace {

constexpr int ThumbnailSize = 160;
constexpr int CoefficientBits = 48; // of a pixel

// The EXIF orientation that does the same to a picture.
int OrientationOf(TIEJpegTransform transform)
{
    switch (transform) {
    case iejtFlipHorz:
        return 2;
    case iejtRotate180:
        return 3;
    case iejtFlipVert:
        return 4;
    case iejtTranspose:
        return 5;
    case iejtRotate90:
        return 6;
    case iejtTransverse:
        return 7;
    case iejtRotate270:
        return 8;
    default:
        return 1;
    }
}

bool IsTransposing(const TJpegLosslessOptions& options)
{
    return OrientationOf(options.Transform) >= 5;
}

bool Transform(TIEGenericJPEG& engine, QIODevice& input, QIODevice& output, const TProgressRec& progress,
    const TJpegLosslessOptions& options, QSize& size)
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
    size = { engine.Decomp_GetImageWidth(), engine.Decomp_GetImageHeight() };
    if (!IEClaimDecoded(engine.Decomp_GetImageWidth(), engine.Decomp_GetImageHeight(), CoefficientBits, progress))
        return false;
    engine.JTransformRequestWorkspace();
    engine.ReadCoefficients();
    if (options.RefuseDamaged && engine.GetNumWarnings() > 0)
        return progress.AbortDamaged(QStringLiteral("a part of its picture would be lost"));
    engine.CopyCriticalParameters();
    engine.JTransformAdjustParameters();
    if (IsTransposing(options))
        engine.Comp_SetDensity(
            engine.Decomp_GetDensityUnit(), engine.Decomp_GetYDensity(), engine.Decomp_GetXDensity());
    engine.WriteCoefficients();
    engine.JCopyMarkersExecute();
    engine.JTransformExecuteTransformation();
    engine.Comp_FinishCompress();
    return true;
}

// What is cut off for the sake of whole blocks lies at the right and at the bottom of the old picture.
TIEPictureChange ChangeBy(const TJpegLosslessOptions& options, QSize before, QSize after)
{
    TIEPictureChange change;
    const int orientation = OrientationOf(options.Transform);
    QTransform move = IEOrientedPlaces(orientation, orientation < 5 ? after : after.transposed());
    if (options.Transform == iejtCut) { // it begins with a whole block
        const QRect cut = options.Cut & QRect({}, before);
        move.translate(after.width() - cut.right() - 1, after.height() - cut.bottom() - 1);
    }
    change.Moved(move, before, after);
    change.Pixels |= options.ForceGrayscale;
    return change;
}

// A small copy of the picture, as it lies in the file.
bool ReadPreview(QIODevice& file, TIEBitmap& preview, TProgressRec& progress)
{
    TIOParams params;
    params.JPEG_Scale = ioJPEG_AUTOCALC;
    params.LoadToWidth = params.LoadToHeight = ThumbnailSize;
    params.SetEnableAdjustOrientation(false);
    params.EnableCMS = false;
    ReadJpegStream(file, preview, params, progress);
    file.seek(0);
    return !progress.Aborted();
}

// With what its maker puts around it. Its place is counted from the end of the file. Further pictures stand before it.
QByteArray FilmBehind(QIODevice& photo)
{
    const QByteArray file = photo.readAll();
    QByteArrayView rest = file;
    while (rest.startsWith("\xFF\xD8\xFF"))
        rest = rest.sliced(TJpegLayout(rest).ImageEnd());
    return rest.contains("ftyp") ? rest.toByteArray() : QByteArray();
}

// As it stands in its old file. Of a list of what is behind the photo the further pictures go.
void TellOfFilm(TIOParams& record, const QByteArray& oldPacket)
{
    constexpr TXmpName WhatItIs = { { "http://ns.google.com/photos/1.0/container/item/", "Item" }, "Semantic" };
    TXmpPacket old(oldPacket);
    for (const TXmpNode* list : old.Properties({ Xmp::Container, "Directory" }))
        old.RemoveItems(*list, [&](const TXmpNode& item) {
            const TXmpNode* const what = item.Find(WhatItIs);
            return what && what->Text != u"Primary" && what->Text != u"MotionPhoto";
        });
    const TXmpPacket kept(old.Result());
    std::vector<const TXmpNode*> told = kept.Properties();
    std::erase_if(told, [](const TXmpNode* property) {
        return property->Space != QLatin1String(Xmp::Container.Uri)
            && property->Space != QLatin1String(Xmp::GoogleCamera.Uri);
    });
    if (told.empty())
        return;
    TXmpPacket packet(record.XMP_Info);
    packet.Add(kept, told);
    record.SetXMP_Info(packet.Result());
}

// The markers were copied as they are.
bool CopyWithTrueRecord(QIODevice& transformed, QIODevice& output, QSize before, const QByteArray& film,
    TProgressRec& progress, const TJpegLosslessOptions& options)
{
    TIOParams params;
    TIEBitmap preview;
    params.EnableCMS = false;
    ReadJpegStream(transformed, preview, params, progress, true);
    transformed.seek(0);
    if (IsTransposing(options)) // the other metadata are those of the old picture
        std::swap(params.DpiX, params.DpiY);
    params.UpdateDpi(-1, -1);
    const QSize size(params.OriginalWidth, params.OriginalHeight);
    if (progress.Aborted() || !ReadPreview(transformed, preview, progress))
        return false;
    if (options.UpdateEXIF && options.Transform != iejtCut)
        params.SetOrientation(1);
    const std::unique_ptr<TIOParams> record = IETrueRecord(params, ChangeBy(options, before, size), preview, size);
    if (!film.isEmpty())
        TellOfFilm(*record, params.XMP_Info);
    if (options.UpdateEXIF) {
        record->EXIF_HasEXIFData = true;
        record->EXIF_Bitmap =
            IEMakeThumbnail(preview, { ThumbnailSize, ThumbnailSize }, rfTriangle, record->TIFF_Orientation);
    }
    TIEMarkerList& markers = *record->JPEG_MarkerList;
    if (!IEJpegUpdateMarkers(*record))
        return progress.Abort(QStringLiteral("The metadata is too large for a JPEG file."));
    markers.Sort();
    return IEJpegReplaceMarkers(transformed, output, markers, progress)
        && IECheckedWrite(output, film.constData(), film.size(), progress);
}

} // namespace

QSize IEJpegTransformStream(
    QIODevice& input, QIODevice& output, TProgressRec& progress, const TJpegLosslessOptions& options)
{
    const qint64 begin = IEFindJpegSOI(input);
    const std::unique_ptr<TIEGenericJPEG> engine = IECreateJpegEngine();
    if (!engine)
        throw EIEException("Native JPEG not available");
    if (begin < 0 || !input.seek(begin)) {
        progress.Abort(QStringLiteral("This is no JPEG file."));
        return {};
    }
    TIEMemoryStream transformed;
    QSize size;
    try {
        engine->CreateErrorManager(progress);
        if (!Transform(*engine, input, transformed, progress, options, size))
            return {};
    } catch (const EIEJpegException&) {
        progress.Abort(QStringLiteral("The image can't be turned or cut without loss."));
        return {};
    }
    transformed.seek(0);
    input.seek(begin);
    const QByteArray film = options.KeepFilm ? FilmBehind(input) : QByteArray();
    if (!CopyWithTrueRecord(transformed, output, size, film, progress, options))
        progress.Abort(QStringLiteral("The metadata could not be written."));
    return engine->JTransformTrimmed();
}
