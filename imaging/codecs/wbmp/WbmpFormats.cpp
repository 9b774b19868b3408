#include "imaging/codecs/wbmp/WbmpCodec.h"
#include "imaging/io/registry/FileFormats.h"

// Nothing in such a file tells what it is: only its extension does.
void IERegisterWbmpFormats(TIEFileFormats& formats)
{
    formats.SetCodec(ioWBMP, ReadWBMPStream, WriteWBMPStream);
}
