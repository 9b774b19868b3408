#include "imaging/codecs/icon/IconCodec.h"
#include "imaging/io/registry/FileFormats.h"

void IERegisterIconFormats(TIEFileFormats& formats)
{
    formats.SetCodec(ioICO, ReadICOStream, WriteICOStream, IsICOStream, IEICOGetImageCount);
    formats.SetCodec(ioCUR, ReadCURStream, {}, IsCURStream, IECURFindEntry);
}
