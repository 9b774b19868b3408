#include "imaging/codecs/tga/TgaHeader.h"

#include "platform/ByteReader.h"

#include <algorithm>

namespace {

constexpr uint8_t RunLengthBit = 8; // in the type
constexpr uint8_t RightToLeftBit = 0x10, TopDownBit = 0x20; // in the descriptor

} // namespace

bool TIETGAHeader::Read(const uint8_t* bytes)
{
    TextLength = bytes[0];
    HasColorMap = bytes[1] == 1;
    Type = TType(bytes[2] & ~RunLengthBit);
    RunLength = bytes[2] & RunLengthBit;
    FirstColor = IELoadLE16(bytes + 3);
    ColorCount = IELoadLE16(bytes + 5);
    ColorBits = bytes[7];
    X = IELoadLE16(bytes + 8);
    Y = IELoadLE16(bytes + 10);
    Width = IELoadLE16(bytes + 12);
    Height = IELoadLE16(bytes + 14);
    Depth = bytes[16];
    AlphaBits = bytes[17] & 15;
    RightToLeft = bytes[17] & RightToLeftBit;
    TopDown = bytes[17] & TopDownBit;
    constexpr int Depths[] = { 1, 4, 8, 16, 24, 32 };
    return bytes[1] <= 1 && Type >= Mapped && Type <= Gray && Width > 0 && Height > 0
        && std::ranges::find(Depths, Depth) != std::end(Depths);
}

void TIETGAHeader::Write(uint8_t* bytes) const
{
    std::fill_n(bytes, Size, uint8_t(0));
    bytes[0] = uint8_t(TextLength);
    bytes[1] = HasColorMap;
    bytes[2] = uint8_t(Type | (RunLength ? RunLengthBit : 0));
    IEStoreLE16(bytes + 3, uint16_t(FirstColor));
    IEStoreLE16(bytes + 5, uint16_t(ColorCount));
    bytes[7] = uint8_t(ColorBits);
    IEStoreLE16(bytes + 8, uint16_t(X));
    IEStoreLE16(bytes + 10, uint16_t(Y));
    IEStoreLE16(bytes + 12, uint16_t(Width));
    IEStoreLE16(bytes + 14, uint16_t(Height));
    bytes[16] = uint8_t(Depth);
    bytes[17] = uint8_t(AlphaBits | (RightToLeft ? RightToLeftBit : 0) | (TopDown ? TopDownBit : 0));
}
