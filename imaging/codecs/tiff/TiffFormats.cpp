#include "imaging/codecs/tiff/TiffCodec.h"
#include "imaging/codecs/tiff/TiffDocument.h"
#include "imaging/codecs/tiff/TiffInjection.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"

namespace {

TIEPixelFormats PixelsToWrite(const TIOParams& params, const TIEBitmap&)
{
    if (params.TIFF_Compression == ioTIFF_OLDJPEG || params.TIFF_Compression == ioTIFF_JPEG)
        return { ie1g, ie8g, ie16g, ie24RGB, ie32f, ieCMYK, ie48RGB };
    return { ie1g, ie8p, ie8g, ie16g, ie24RGB, ie32f, ieCMYK, ie48RGB };
}

} // namespace

void IERegisterTiffFormats(TIEFileFormats& formats)
{
    const auto isImage = [](QIODevice& stream) { return IsTIFFStream(stream) && !IsTIFFRawStream(stream); };
    TIECodecSlots& slots = formats.SetCodec(ioTIFF, ReadTIFFStream, WriteTIFFStream, isImage, IETIFFGetPageCount);
    slots.PixelsToWrite = PixelsToWrite;
    slots.MakeFrameWriter = IEMakeTIFFFrameWriter;
    slots.PutFrame = IEPutTIFFPage;
    slots.InjectEXIF = IEInjectTIFFEXIF;
}
