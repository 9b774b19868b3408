#include "imaging/codecs/pcx/PcxCodec.h"
#include "imaging/io/registry/FileFormats.h"

void IERegisterPcxFormats(TIEFileFormats& formats)
{
    formats.SetCodec(ioPCX, ReadPCXStream, WritePCXStream);
    TIECodecSlots& slots = formats.SetCodec(ioDCX, ReadDCXStream, WriteDCXStream, IsDCXStream, IEDCXGetPageCount);
    slots.MakeFrameWriter = IEMakeDCXFrameWriter;
    slots.PutFrame = IEPutDCXPage;
}
