#include "imaging/codecs/bmp/BmpHeader.h"

#include "imaging/io/streams/BufferedReadStream.h"

#include <algorithm>

namespace {

constexpr uint32_t CoreHeaderSize = 12;
constexpr int64_t MaximumSide = 0x7FFFFFFF;

TIOBMPVersion VersionOf(uint32_t headerSize)
{
    switch (headerSize) {
    case CoreHeaderSize:
        return ioBMP_BMOS2V1;
    case 40:
        return ioBMP_BM3;
    case 56:
        return ioBMP_V3;
    case 64:
        return ioBMP_BMOS2V2;
    case 108:
        return ioBMP_V4;
    case 124:
        return ioBMP_V5;
    default:
        return ioBMP_BM;
    }
}

bool IsKnownDepth(int bits)
{
    constexpr int Depths[] = { 1, 2, 4, 8, 16, 24, 32 };
    return std::find(std::begin(Depths), std::end(Depths), bits) != std::end(Depths);
}

bool HoldsMasks(uint32_t headerSize)
{
    return headerSize == 52 || headerSize == 56 || headerSize == 108 || headerSize == 124;
}

void ReadCoreHeader(TByteReader& block, TIEBMPHeader& header)
{
    header.Width = block.LE<uint16_t>();
    header.Height = block.LE<uint16_t>();
    block.Skip(2);
    header.Bits = block.LE<uint16_t>();
}

void ReadInfoHeader(TByteReader& block, TIEBMPHeader& header)
{
    header.Width = block.LE<int32_t>();
    header.Height = block.LE<int32_t>();
    header.TopDown = header.Height < 0;
    header.Height = std::abs(header.Height);
    block.Skip(2);
    header.Bits = block.LE<uint16_t>();
    // A header may end here: what is missing is 0.
    header.Coding = block.LE<uint32_t>();
    block.Skip(4);
    header.XPixelsPerMeter = block.LE<int32_t>();
    header.YPixelsPerMeter = block.LE<int32_t>();
    header.ColorsUsed = block.LE<uint32_t>();
    block.Skip(4);
    if (HoldsMasks(header.Size))
        for (uint32_t& mask : header.Masks)
            mask = block.LE<uint32_t>();
}

bool UsesMasks(const TIEBMPHeader& header)
{
    return (header.Coding == iebmpBitFields || header.Coding == iebmpAlphaFields)
        && (header.Bits == 16 || header.Bits == 32);
}

void ReadMasks(TIEBufferedReadStream& input, TIEBMPHeader& header)
{
    if (!UsesMasks(header)) {
        if (header.Bits == 16)
            header.Masks = { 0x7C00, 0x03E0, 0x001F, 0 };
        else
            header.Masks = { 0x00FF0000, 0x0000FF00, 0x000000FF, 0xFF000000 };
    } else if (!HoldsMasks(header.Size)) {
        for (size_t i = 0; i < 3; i++)
            header.Masks[i] = input.LE<uint32_t>();
        header.Masks[3] = header.Coding == iebmpAlphaFields ? input.LE<uint32_t>() : 0;
    }
}

void ReadPalette(TIEBufferedReadStream& input, int64_t pixelOffset, TIEBMPHeader& header)
{
    const int entrySize = header.Size == CoreHeaderSize ? 3 : 4;
    int64_t count = header.ColorsUsed <= 256 ? header.ColorsUsed : 0;
    if (header.Bits > 8) {
        if (pixelOffset == 0)
            input.Skip(count * entrySize); // colours that a device with a palette might want
        return;
    }
    if (count == 0)
        count = int64_t(1) << header.Bits;
    const int64_t room = (pixelOffset - input.Position()) / entrySize;
    if (room > 0)
        count = std::min(count, room);
    header.Palette.resize(size_t(count));
    for (TRGB& color : header.Palette) {
        uint8_t entry[4] = {};
        input.Read(entry, entrySize);
        color = { entry[0], entry[1], entry[2] };
    }
}

} // namespace

bool IEReadBMPHeader(TIEBufferedReadStream& input, int64_t pixelOffset, TIEBMPHeader& header)
{
    constexpr uint32_t LongestHeader = 124;
    const int64_t start = input.Position();
    header.Size = input.LE<uint32_t>();
    if (header.Size < CoreHeaderSize || header.Size > input.Size())
        return false;
    header.Version = VersionOf(header.Size);

    const QByteArray bytes = input.Bytes(std::min(header.Size, LongestHeader) - 4);
    TByteReader block(bytes);
    if (header.Size == CoreHeaderSize)
        ReadCoreHeader(block, header);
    else
        ReadInfoHeader(block, header);
    input.Seek(start + header.Size);

    if (header.Width < 0 || header.Width > MaximumSide || header.Height > MaximumSide || !IsKnownDepth(header.Bits))
        return false;
    ReadMasks(input, header);
    const int64_t palette = input.Position();
    ReadPalette(input, pixelOffset, header);
    // An offset that points at the palette is wrong: the pixels follow it.
    if (pixelOffset > palette || (pixelOffset != 0 && header.Palette.empty()))
        input.Seek(pixelOffset);
    return true;
}
