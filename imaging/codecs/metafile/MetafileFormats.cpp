#include "imaging/codecs/metafile/MetafileTests.h"
#include "imaging/io/metafile/MetafileImport.h"
#include "imaging/io/registry/FileFormats.h"

namespace {

void ReadMetafile(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    if (paramsOnly)
        IEDescribeMetafile(TIEMetafile(stream, progress), params, progress);
    else
        IEReadMetafile(stream, bitmap, params, progress);
}

} // namespace

void IERegisterMetafileFormats(TIEFileFormats& formats)
{
    formats.SetCodec(ioWMF, ReadMetafile, {}, IsWMFStream);
    formats.SetCodec(ioEMF, ReadMetafile, {}, IsEMFStream);
}
