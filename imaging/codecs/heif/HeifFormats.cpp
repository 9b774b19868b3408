#include "imaging/codecs/heif/HeifCodec.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/settings/IOSettings.h"

void IERegisterHeifFormats(TIEFileFormats& formats)
{
    TIECodecSlots& slots = formats.SetCodec(ioHEIF, ReadHeifStream, WriteHeifStream, IsHeifStream, IEHeifFrameCount);
    slots.CanReadNow = slots.CanWriteNow = [] { return IEIOSettings().ActiveHeifEngine != ieenNone; };
}
