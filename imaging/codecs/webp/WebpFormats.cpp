#include "imaging/codecs/webp/WebpCodec.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/settings/IOSettings.h"

void IERegisterWebpFormats(TIEFileFormats& formats)
{
    TIECodecSlots& slots = formats.SetCodec(ioWEBP, ReadWebPStream, WriteWebPStream, IsWebPStream, IEWebPFrameCount);
    slots.CanReadNow = slots.CanWriteNow = [] { return IEIOSettings().ActiveWebPEngine != ieenNone; };
}
