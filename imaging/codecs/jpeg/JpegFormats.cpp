#include "imaging/codecs/jpeg/JpegCodec.h"
#include "imaging/codecs/jpeg/JpegMetadata.h"
#include "imaging/codecs/jpeg/JpegSegments.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"

namespace {

void WriteWithMetadata(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    if (IEJpegUpdateMarkers(params))
        WriteJpegStream(stream, bitmap, params, progress);
    else
        progress.Abort(QStringLiteral("The metadata is too large for a JPEG file."));
}

} // namespace

void IERegisterJpegFormats(TIEFileFormats& formats)
{
    TIECodecSlots& slots = formats.SetCodec(ioJPEG, ReadJpegStream, WriteWithMetadata, IsJpegStream);
    slots.InjectEXIF = [](QIODevice& input, QIODevice& output, const TIOParams& params, int, TProgressRec& progress) {
        return IEJpegReplaceEXIF(input, output, params, progress);
    };
    slots.InjectIPTC = [](QIODevice& input, QIODevice& output, const TIOParams& params, int, TProgressRec& progress) {
        return IEJpegReplaceIPTC(input, output, params, progress);
    };
}
