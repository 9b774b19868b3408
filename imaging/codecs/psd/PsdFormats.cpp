#include "imaging/codecs/psd/PsdCodec.h"
#include "imaging/io/registry/FileFormats.h"

void IERegisterPsdFormats(TIEFileFormats& formats)
{
    formats.SetCodec(ioPSD, ReadPSDStream, WritePSDStream, IsPSDStream);
}
