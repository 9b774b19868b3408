#include "imaging/codecs/metafile/MetafileTests.h"
#include "imaging/io/registry/FileFormats.h"

void IERegisterMetafileFormats(TIEFileFormats& formats)
{
    formats.SetCodec(ioWMF, {}, {}, IsWMFStream);
    formats.SetCodec(ioEMF, {}, {}, IsEMFStream);
}
