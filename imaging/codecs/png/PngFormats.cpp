#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/png/PngCodec.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/processing/pixels/TwoColors.h"
#include "platform/ByteReader.h"

#include <QIODevice>

namespace {

// One bit for each pixel leaves no room for transparency.
TIEPixelFormats PixelsToWrite(const TIOParams&, const TIEBitmap& bitmap)
{
    if (bitmap.PixelFormat() != ie1g || !bitmap.HasAlphaChannel(true))
        return {};
    return IEHasPartialAlpha(bitmap) ? ie24RGB : ie8p;
}

} // namespace

int IEPNGFrameCount(QIODevice& stream)
{
    constexpr int Signature = 8, Checksum = 4;
    const qint64 start = stream.pos();
    int frames = 1;
    stream.seek(start + Signature);
    for (QByteArray chunk = stream.read(8); chunk.size() == 8 && !chunk.endsWith("IDAT"); chunk = stream.read(8)) {
        const qint64 next = stream.pos() + IELoadBE32(chunk.constData()) + Checksum;
        if (chunk.endsWith("acTL"))
            if (const QByteArray count = stream.read(4); count.size() == 4)
                frames = std::max(int(IELoadBE32(count.constData())), 1);
        stream.seek(next);
    }
    stream.seek(start);
    return frames;
}

void IERegisterPngFormats(TIEFileFormats& formats)
{
    TIECodecSlots& slots = formats.SetCodec(ioPNG, ReadPNGStream, WritePNGStream, IsPNGStream);
    slots.PixelsToWrite = PixelsToWrite;
    slots.Background = [](const TIOParams& params) { return TRGB2TColor(params.PNG_Background); };
}
