#include "imaging/codecs/tga/TgaCodec.h"
#include "imaging/io/registry/FileFormats.h"

void IERegisterTgaFormats(TIEFileFormats& formats)
{
    formats.SetCodec(ioTGA, ReadTGAStream, WriteTGAStream, IsTGAStream);
}
