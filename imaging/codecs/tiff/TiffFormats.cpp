#include "imaging/codecs/tiff/TiffCodec.h"
#include "imaging/io/registry/FileFormats.h"

void IERegisterTiffFormats(TIEFileFormats& formats)
{
    const auto isImage = [](QIODevice& stream) { return IsTIFFStream(stream) && !IsTIFFRawStream(stream); };
    formats.SetCodec(ioTIFF, ReadTIFFStream, WriteTIFFStream, isImage, IETIFFGetPageCount);
}
