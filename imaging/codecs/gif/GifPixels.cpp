#include "imaging/codecs/gif/GifPixels.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/codecs/lzw/Lzw.h"
#include "imaging/io/streams/BufferedReadStream.h"

bool TIEGIFPixels::Read(TIEBufferedReadStream& input, const TIEGIFStructure& file, const TIEGIFFrame& frame)
{
    const TIEGIFTable& table = frame.Table.Bits ? frame.Table : file.Table;
    Colors = IEReadGIFColors(input, table);
    ColorCount = table.Bits ? 1 << table.Bits : 0;
    input.Seek(frame.Data);
    const int minimumCodeSize = input.Byte();
    const QByteArray codes = IEJoinGIFBlocks(input);

    const int64_t size = int64_t(frame.Width) * frame.Height;
    if (size == 0)
        return false;
    const bool large = size >= IEGlobalSettings().MinFileSize;
    if (!fIndexes.Allocate(size_t(size), large ? ieFile : ieMemory))
        return false;
    fWidth = frame.Width;
    fHeight = frame.Height;
    fInterlaced = frame.Interlaced;
    if (frame.HasTransparency && frame.TransparentIndex != 0)
        std::fill_n(fIndexes.Data(), size, frame.TransparentIndex);
    Complete = IEGIFLZWDecompress(codes, minimumCodeSize, { fIndexes.Data(), size_t(size) });
    return true;
}

bool TIEGIFPixels::IsBlackAndWhite() const
{
    return ColorCount == 2 && Colors[0] == TRGB { 0, 0, 0 } && Colors[1] == TRGB { 255, 255, 255 };
}

// Interlaced frames hold every eighth row first, then those halfway between, and so on.
int TIEGIFPixels::StoredRow(int y) const
{
    if (!fInterlaced)
        return y;
    if (y % 8 == 0)
        return y / 8;
    if (y % 8 == 4)
        return (fHeight + 7) / 8 + y / 8;
    if (y % 4 == 2)
        return (fHeight + 3) / 4 + y / 4;
    return (fHeight + 1) / 2 + y / 2;
}
