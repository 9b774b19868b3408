#include "imaging/codecs/png/PngCodec.h"
#include "imaging/io/registry/FileFormats.h"

void IERegisterPngFormats(TIEFileFormats& formats)
{
    formats.SetCodec(ioPNG, ReadPNGStream, WritePNGStream, IsPNGStream);
}
