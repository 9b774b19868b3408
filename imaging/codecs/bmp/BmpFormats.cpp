#include "imaging/codecs/bmp/BmpCodec.h"
#include "imaging/io/registry/FileFormats.h"

void IERegisterBmpFormats(TIEFileFormats& formats)
{
    const auto read = [](QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress,
                          bool paramsOnly) { ReadBMPStream(stream, bitmap, params, progress, paramsOnly); };
    formats.SetCodec(ioBMP, read, WriteBMPStream, IsBMPStream);
}
