#include "imaging/codecs/postscript/PsWriter.h"
#include "imaging/io/registry/FileFormats.h"

void IERegisterPsFormats(TIEFileFormats& formats)
{
    formats.SetCodec(ioPS, {}, WritePSStream);
}
