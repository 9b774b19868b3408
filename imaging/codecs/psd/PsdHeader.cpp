#include "imaging/codecs/psd/PsdHeader.h"

#include "imaging/bitmap/Vectorise.h"
#include "platform/ByteReader.h"

#include <cmath>

bool TPSDHeader::Read(const uint8_t* bytes)
{
    constexpr uint32_t Signature = 0x38425053; // "8BPS"
    constexpr int MostChannels = 24, Modes = 10, LargestSide = 300'000;
    TByteReader reader(bytes, Size);
    if (reader.BE<uint32_t>() != Signature)
        return false;
    Version = reader.BE<uint16_t>();
    reader.Skip(6);
    Channels = reader.BE<uint16_t>();
    const auto rows = reader.BE<uint32_t>(), columns = reader.BE<uint32_t>();
    Depth = reader.BE<uint16_t>();
    Mode = reader.BE<uint16_t>();
    Rows = int(std::min<uint32_t>(rows, LargestSide + 1));
    Columns = int(std::min<uint32_t>(columns, LargestSide + 1));
    return (Version == 1 || Version == 2) && Channels >= 1 && Channels <= MostChannels
        && ((Depth >= 1 && Depth <= 16) || Depth == 32) && Mode < Modes && Rows <= LargestSide
        && Columns <= LargestSide;
}

void TPSDHeader::Write(uint8_t* bytes) const
{
    std::memcpy(bytes, "8BPS", 4);
    IEStoreBE16(bytes + 4, uint16_t(Version));
    std::memset(bytes + 6, 0, 6);
    IEStoreBE16(bytes + 12, uint16_t(Channels));
    IEStoreBE32(bytes + 14, uint32_t(Rows));
    IEStoreBE32(bytes + 18, uint32_t(Columns));
    IEStoreBE16(bytes + 22, uint16_t(Depth));
    IEStoreBE16(bytes + 24, uint16_t(Mode));
}

namespace {

void StoreBits(const uint8_t* const* channels, void* pixels, int width)
{
    auto* out = static_cast<uint8_t*>(pixels);
    for (int i = 0; i < (width + 7) / 8; ++i)
        out[i] = uint8_t(~channels[0][i]); // 1 is black in the file
}

void StoreBytes(const uint8_t* const* channels, void* pixels, int width)
{
    std::memcpy(pixels, channels[0], size_t(width));
}

IE_VECTORISED void StoreRGB(const uint8_t* const* channels, void* pixels, int width)
{
    auto* out = static_cast<TRGB*>(pixels);
    const uint8_t *red = channels[0], *green = channels[1], *blue = channels[2];
    for (int x = 0; x < width; ++x)
        out[x] = { blue[x], green[x], red[x] };
}

// Of 16-bit channels the high bytes.
template <size_t Step> void StoreCMYK(const uint8_t* const* channels, void* pixels, int width)
{
    auto* out = static_cast<TCMYK*>(pixels);
    for (size_t x = 0; x < size_t(width); ++x)
        out[x] = { channels[0][x * Step], channels[1][x * Step], channels[2][x * Step], channels[3][x * Step] };
}

template <size_t Step> void StoreLab(const uint8_t* const* channels, void* pixels, int width)
{
    auto* out = static_cast<TCIELab*>(pixels);
    for (size_t x = 0; x < size_t(width); ++x)
        out[x] = { channels[0][x * Step], int8_t(channels[1][x * Step] - 128), int8_t(channels[2][x * Step] - 128) };
}

uint16_t Word(const uint8_t* channel, int x)
{
    return IELoadBE16(channel + size_t(x) * 2);
}

// Floating point values are amounts of light.
double Shown(const uint8_t* channel, int x)
{
    const double light = double(IELoad<float>(channel + size_t(x) * 4, std::endian::big));
    return light > 0 ? std::pow(std::min(light, 1.0), 1 / 2.2) : 0; // not a number: 0
}

uint16_t ShownWord(const uint8_t* channel, int x)
{
    return uint16_t(Shown(channel, x) * 65535);
}

template <uint16_t (*Value)(const uint8_t*, int)>
void StoreGray16(const uint8_t* const* channels, void* pixels, int width)
{
    for (int x = 0; x < width; ++x)
        static_cast<uint16_t*>(pixels)[x] = Value(channels[0], x);
}

template <uint16_t (*Value)(const uint8_t*, int)>
void StoreRGB48(const uint8_t* const* channels, void* pixels, int width)
{
    for (int x = 0; x < width; ++x)
        static_cast<TRGB48*>(pixels)[x] = { Value(channels[0], x), Value(channels[1], x), Value(channels[2], x) };
}

constexpr TPSDPixelKind PixelKinds[] = {
    { 1, iepsdBitmap, ie1g, 1, false, StoreBits },
    { 8, iepsdGray, ie8g, 1, true, StoreBytes },
    { 8, iepsdIndexed, ie8p, 1, false, StoreBytes },
    { 8, iepsdRGB, ie24RGB, 3, true, StoreRGB },
    { 8, iepsdCMYK, ieCMYK, 4, true, StoreCMYK<1> },
    { 8, iepsdMultichannel, ie8g, 1, false, StoreBytes }, // the others are inks too
    { 8, iepsdDuotone, ie8g, 1, true, StoreBytes },
    { 8, iepsdLab, ieCIELab, 3, true, StoreLab<1> },
    { 16, iepsdGray, ie16g, 1, true, StoreGray16<Word> },
    { 16, iepsdRGB, ie48RGB, 3, true, StoreRGB48<Word> },
    { 16, iepsdCMYK, ieCMYK, 4, true, StoreCMYK<2> },
    { 16, iepsdMultichannel, ie16g, 1, false, StoreGray16<Word> },
    { 16, iepsdDuotone, ie16g, 1, true, StoreGray16<Word> },
    { 16, iepsdLab, ieCIELab, 3, true, StoreLab<2> },
    { 32, iepsdGray, ie16g, 1, true, StoreGray16<ShownWord> },
    { 32, iepsdRGB, ie48RGB, 3, true, StoreRGB48<ShownWord> },
};

} // namespace

const TPSDPixelKind* IEPSDPixelKind(const TPSDHeader& header)
{
    for (const TPSDPixelKind& kind : PixelKinds)
        if (kind.Depth == header.Depth && kind.Mode == header.Mode)
            return &kind;
    return nullptr;
}

void IEStorePSDAlpha(const uint8_t* channel, int depth, uint8_t* values, int width)
{
    switch (depth) {
    case 16:
        for (size_t x = 0; x < size_t(width); ++x)
            values[x] = channel[x * 2];
        break;
    case 32:
        for (int x = 0; x < width; ++x)
            values[x] = uint8_t(Shown(channel, x) * 255);
        break;
    default:
        std::memcpy(values, channel, size_t(width));
    }
}
