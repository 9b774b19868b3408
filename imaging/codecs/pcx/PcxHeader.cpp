#include "imaging/codecs/pcx/PcxHeader.h"

#include "platform/ByteReader.h"

namespace {

constexpr uint8_t Manufacturer = 10;
constexpr int PaletteOffset = 16;

} // namespace

bool TIEPCXHeader::Read(const uint8_t* bytes)
{
    Version = bytes[1];
    RunLength = bytes[2] == 1;
    Bits = bytes[3];
    Width = IELoadLE16(bytes + 8) - IELoadLE16(bytes + 4) + 1;
    Height = IELoadLE16(bytes + 10) - IELoadLE16(bytes + 6) + 1;
    DpiX = IELoadLE16(bytes + 12);
    DpiY = IELoadLE16(bytes + 14);
    for (size_t i = 0; i < Palette.size(); i++) {
        const uint8_t* entry = bytes + PaletteOffset + i * 3;
        Palette[i] = { entry[2], entry[1], entry[0] };
    }
    Planes = bytes[65];
    LineSize = IELoadLE16(bytes + 66);
    PaletteInfo = IELoadLE16(bytes + 68);

    const bool isKnown = Bits == 8 ? Planes == 1 || Planes == 3 || Planes == 4
                                   : (Bits == 1 || Bits == 2 || Bits == 4) && Planes >= 1 && BitsOfPixel() <= 4;
    return bytes[0] == Manufacturer && bytes[2] <= 1 && isKnown && Width > 0 && Height > 0
        && LineSize >= (Width * Bits + 7) / 8;
}

void TIEPCXHeader::Write(uint8_t* bytes) const
{
    const auto word = [](int value) { return uint16_t(std::clamp(value, 0, 0xFFFF)); };
    std::fill_n(bytes, Size, uint8_t(0));
    bytes[0] = Manufacturer;
    bytes[1] = uint8_t(Version);
    bytes[2] = RunLength;
    bytes[3] = uint8_t(Bits);
    IEStoreLE16(bytes + 8, word(Width - 1));
    IEStoreLE16(bytes + 10, word(Height - 1));
    IEStoreLE16(bytes + 12, word(DpiX));
    IEStoreLE16(bytes + 14, word(DpiY));
    for (size_t i = 0; i < Palette.size(); i++) {
        const uint8_t entry[3] = { Palette[i].r, Palette[i].g, Palette[i].b };
        std::copy_n(entry, 3, bytes + PaletteOffset + i * 3);
    }
    bytes[65] = uint8_t(Planes);
    IEStoreLE16(bytes + 66, word(LineSize));
    IEStoreLE16(bytes + 68, word(PaletteInfo));
}
