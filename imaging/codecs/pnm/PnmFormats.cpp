#include "imaging/codecs/pnm/PnmCodec.h"
#include "imaging/io/registry/FileFormats.h"

void IERegisterPnmFormats(TIEFileFormats& formats)
{
    formats.SetCodec(ioPXM, ReadPXMStream, WritePXMStream, IsPXMStream);
}
