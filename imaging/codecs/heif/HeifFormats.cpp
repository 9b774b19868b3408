#include "imaging/codecs/heif/HeifCodec.h"
#include "imaging/io/registry/FileFormats.h"

void IERegisterHeifFormats(TIEFileFormats& formats)
{
    formats.SetCodec(ioHEIF, ReadHeifStream, WriteHeifStream, IsHeifStream, IEHeifFrameCount);
}
