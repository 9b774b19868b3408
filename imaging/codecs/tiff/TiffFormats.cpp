#include "imaging/codecs/tiff/TiffCodec.h"
#include "imaging/codecs/tiff/TiffDocument.h"
#include "imaging/codecs/tiff/TiffInjection.h"
#include "imaging/io/registry/FileFormats.h"

void IERegisterTiffFormats(TIEFileFormats& formats)
{
    const auto isImage = [](QIODevice& stream) { return IsTIFFStream(stream) && !IsTIFFRawStream(stream); };
    TIECodecSlots& slots = formats.SetCodec(ioTIFF, ReadTIFFStream, WriteTIFFStream, isImage, IETIFFGetPageCount);
    slots.MakeFrameWriter = IEMakeTIFFFrameWriter;
    slots.PutFrame = IEPutTIFFPage;
    slots.InjectEXIF = IEInjectTIFFEXIF;
}
