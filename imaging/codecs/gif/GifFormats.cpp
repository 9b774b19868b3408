#include "imaging/codecs/gif/GifAnimation.h"
#include "imaging/codecs/gif/GifCodec.h"
#include "imaging/codecs/gif/GifReader.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"

void IERegisterGifFormats(TIEFileFormats& formats)
{
    TIECodecSlots& slots = formats.SetCodec(ioGIF, ReadGIFStream, WriteGIFStream, IsGIFStream, IEGIFFrameCount);
    slots.Background = [](const TIOParams& params) {
        return TRGB2TColor(params.GIF_FlagTranspColor ? params.GIF_TranspColor : params.GIF_Background);
    };
    slots.MakeFrameReader = [] { return std::make_unique<TIEGIFReader>(); };
    slots.MakeFrameWriter = [](QIODevice& stream, const TIEFramesToWrite& frames) {
        return std::make_unique<TIEGIFAnimationWriter>(stream, frames.Screen);
    };
    slots.PutFrame = IEPutGIFFrame;
}
