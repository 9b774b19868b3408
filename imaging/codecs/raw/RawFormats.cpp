#include "imaging/codecs/raw/RawBitmap.h"
#include "imaging/io/registry/FileFormats.h"

void IERegisterRawFormats(TIEFileFormats& formats)
{
    formats.SetCodec(ioBMPRAW, ReadBMPRAWStream, WriteBMPRAWStream);
}
