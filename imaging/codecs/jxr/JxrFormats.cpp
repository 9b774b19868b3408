#include "imaging/codecs/jxr/JxrCodec.h"
#include "imaging/codecs/tiff/TiffCodec.h"
#include "imaging/io/registry/FileFormats.h"

void IERegisterJxrFormats(TIEFileFormats& formats)
{
    formats.SetCodec(ioHDP, ReadHDPStream, WriteHDPStream, IsHDPStream, IEHDPFrameCount);
}
