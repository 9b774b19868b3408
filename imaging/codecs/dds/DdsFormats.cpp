#include "imaging/codecs/dds/DdsCodec.h"
#include "imaging/io/registry/FileFormats.h"

void IERegisterDdsFormats(TIEFileFormats& formats)
{
    formats.SetCodec(ioDDS, ReadDDSStream, WriteDDSStream, IsDDSStream, IEDDSFrameCount);
}
