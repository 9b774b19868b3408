#include "imaging/codecs/icon/IconCodec.h"
#include "imaging/io/registry/FileFormats.h"

void IERegisterIconFormats(TIEFileFormats& formats)
{
    formats.SetCodec(ioICO, ReadICOStream, WriteICOStream, IsICOStream, IEICOGetImageCount).MakeFrameWriter =
        IEMakeICOFrameWriter;
    formats.SetCodec(ioCUR, ReadCURStream, {}, IsCURStream, IECURFindEntry);
}
