#include "imaging/codecs/pcx/PcxCodec.h"
#include "imaging/io/registry/FileFormats.h"

void IERegisterPcxFormats(TIEFileFormats& formats)
{
    formats.SetCodec(ioPCX, ReadPCXStream, WritePCXStream);
    formats.SetCodec(ioDCX, ReadDCXStream, WriteDCXStream, IsDCXStream, IEDCXGetPageCount);
}
