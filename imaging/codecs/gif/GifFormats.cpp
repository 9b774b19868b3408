#include "imaging/codecs/gif/GifCodec.h"
#include "imaging/io/registry/FileFormats.h"

void IERegisterGifFormats(TIEFileFormats& formats)
{
    formats.SetCodec(ioGIF, ReadGIFStream, WriteGIFStream, IsGIFStream, IEGIFFrameCount);
}
