#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/png/PngCodec.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/processing/pixels/TwoColors.h"

namespace {

// One bit for each pixel leaves no room for transparency.
TIEPixelFormats PixelsToWrite(const TIOParams&, const TIEBitmap& bitmap)
{
    if (bitmap.PixelFormat() != ie1g || !bitmap.HasAlphaChannel(true))
        return {};
    return IEHasPartialAlpha(bitmap) ? ie24RGB : ie8p;
}

} // namespace

void IERegisterPngFormats(TIEFileFormats& formats)
{
    TIECodecSlots& slots = formats.SetCodec(ioPNG, ReadPNGStream, WritePNGStream, IsPNGStream);
    slots.PixelsToWrite = PixelsToWrite;
    slots.Background = [](const TIOParams& params) { return TRGB2TColor(params.PNG_Background); };
}
