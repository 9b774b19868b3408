#include "imaging/codecs/jpeg2000/Jpeg2000Codec.h"
#include "imaging/io/registry/FileFormats.h"

void IERegisterJpeg2000Formats(TIEFileFormats& formats)
{
    const auto writer = [](TIEJPEG2000Format format) {
        return [format](QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress) {
            WriteJPEG2000Stream(stream, bitmap, params, progress, format);
        };
    };
    formats.SetCodec(ioJP2, ReadJPEG2000Stream, writer(iej2JP2), IsJP2Stream);
    formats.SetCodec(ioJ2K, ReadJPEG2000Stream, writer(iej2CodeStream), IsJ2KStream);
}
