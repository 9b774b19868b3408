#include "imaging/codecs/jpeg/JpegCodec.h"
#include "imaging/codecs/jpeg/JpegMetadata.h"
#include "imaging/io/registry/FileFormats.h"

namespace {

void WriteWithMetadata(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    if (IEJpegUpdateMarkers(params))
        WriteJpegStream(stream, bitmap, params, progress);
    else
        progress.Abort();
}

} // namespace

void IERegisterJpegFormats(TIEFileFormats& formats)
{
    formats.SetCodec(ioJPEG, ReadJpegStream, WriteWithMetadata, IsJpegStream);
}
