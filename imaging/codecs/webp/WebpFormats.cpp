#include "imaging/codecs/webp/WebpCodec.h"
#include "imaging/io/registry/FileFormats.h"

void IERegisterWebpFormats(TIEFileFormats& formats)
{
    formats.SetCodec(ioWEBP, ReadWebPStream, WriteWebPStream, IsWebPStream, IEWebPFrameCount);
}
