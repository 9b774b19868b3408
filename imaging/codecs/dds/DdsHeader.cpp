#include "imaging/codecs/dds/DdsHeader.h"

#include "platform/ByteReader.h"

#include <QIODevice>

namespace {

enum TPixelFlags : uint32_t { HasAlpha = 0x1, HasFourCC = 0x4, IsRGB = 0x40, IsLuminance = 0x20000 };

struct TNamedLayout
{
    const char* Name;
    TDdsLayout Layout;
};
constexpr TNamedLayout LayoutsByName[] = {
    { "DXT1", { DecodeBC1, 8 } },
    { "DXT2", { DecodeBC2, 16 } },
    { "DXT3", { DecodeBC2, 16 } },
    { "DXT4", { DecodeBC3, 16 } },
    { "DXT5", { DecodeBC3, 16 } },
    { "ATI1", { DecodeBC4, 8 } },
    { "BC4U", { DecodeBC4, 8 } },
    { "BC4S", { DecodeBC4Signed, 8 } },
    { "ATI2", { DecodeBC5, 16 } },
    { "BC5U", { DecodeBC5, 16 } },
    { "BC5S", { DecodeBC5Signed, 16 } },
};

constexpr TDdsLayout Plain(int bytes, uint32_t red, uint32_t green, uint32_t blue, uint32_t alpha)
{
    return { nullptr, 0, bytes, { red, green, blue, alpha } };
}

struct TNumberedLayouts
{
    uint32_t First, Last; // of the numbers that differ only in how a program is to use the values
    TDdsLayout Layout;
};
constexpr TNumberedLayouts LayoutsByNumber[] = {
    { 24, 24, Plain(4, 0x3FF, 0x3FF << 10, 0x3FF << 20, 3u << 30) },
    { 27, 30, Plain(4, 0xFF, 0xFF00, 0xFF0000, 0xFF000000) },
    { 49, 49, Plain(2, 0xFF, 0xFF00, 0, 0) },
    { 61, 61, { nullptr, 0, 1, { 0xFF }, true } },
    { 70, 72, { DecodeBC1, 8 } },
    { 73, 75, { DecodeBC2, 16 } },
    { 76, 78, { DecodeBC3, 16 } },
    { 79, 80, { DecodeBC4, 8 } },
    { 81, 81, { DecodeBC4Signed, 8 } },
    { 82, 83, { DecodeBC5, 16 } },
    { 84, 84, { DecodeBC5Signed, 16 } },
    { 85, 85, Plain(2, 0xF800, 0x7E0, 0x1F, 0) },
    { 86, 86, Plain(2, 0x7C00, 0x3E0, 0x1F, 0x8000) },
    { 87, 87, Plain(4, 0xFF0000, 0xFF00, 0xFF, 0xFF000000) },
    { 88, 88, Plain(4, 0xFF0000, 0xFF00, 0xFF, 0) },
    { 90, 91, Plain(4, 0xFF0000, 0xFF00, 0xFF, 0xFF000000) },
    { 92, 93, Plain(4, 0xFF0000, 0xFF00, 0xFF, 0) },
    { 94, 95, { DecodeBC6H, 16 } },
    { 96, 96, { DecodeBC6HSigned, 16 } },
    { 97, 99, { DecodeBC7, 16 } },
    { 115, 115, Plain(2, 0xF00, 0xF0, 0xF, 0xF000) },
};

TDdsLayout LayoutNamed(QByteArrayView name)
{
    const auto found = std::ranges::find_if(LayoutsByName, [&](const auto& layout) { return name == layout.Name; });
    return found == std::end(LayoutsByName) ? TDdsLayout() : found->Layout;
}

TDdsLayout LayoutNumbered(uint32_t number)
{
    const auto found = std::ranges::find_if(
        LayoutsByNumber, [=](const auto& layout) { return number >= layout.First && number <= layout.Last; });
    return found == std::end(LayoutsByNumber) ? TDdsLayout() : found->Layout;
}

TDdsLayout LayoutWithMasks(uint32_t flags, uint32_t bits, std::array<uint32_t, 4> masks)
{
    if (!(flags & HasAlpha))
        masks[3] = 0;
    if (flags & IsLuminance) // some writers leave the masks and even the depth undefined
        return bits == 16 && masks[3] ? TDdsLayout { nullptr, 0, 2, { 0xFF, 0, 0, 0xFF00 }, true }
                                      : TDdsLayout { nullptr, 0, 1, { 0xFF }, true };
    const bool isUsable =
        (flags & IsRGB) && bits >= 8 && bits <= 32 && bits % 8 == 0 && (masks[0] | masks[1] | masks[2]);
    return isUsable ? TDdsLayout { nullptr, 0, int(bits / 8), masks } : TDdsLayout();
}

} // namespace

qint64 TDdsLayout::RowSize(int width) const
{
    return Decoder ? qint64(width + 3) / 4 * BlockSize : qint64(width) * BytesPerPixel;
}

bool TDdsHeader::Read(QIODevice& stream)
{
    constexpr int HeaderSize = 128, ExtensionSize = 20;
    constexpr uint32_t LargestSide = 1 << 30, CubeFaces = 0xFC00, Volume = 0x200000;
    const QByteArray header = stream.read(HeaderSize);
    TByteReader reader(header);
    if (reader.Bytes(4) != "DDS ")
        return false;
    reader.Skip(8); // size, flags
    const uint32_t height = reader.LE<uint32_t>(), width = reader.LE<uint32_t>();
    reader.Skip(4); // row size
    const uint32_t depth = reader.LE<uint32_t>();
    Levels = int(std::clamp(reader.LE<uint32_t>(), 1u, 32u));
    reader.Skip(48);
    const uint32_t flags = reader.LE<uint32_t>();
    const QByteArrayView name = reader.Bytes(4);
    const uint32_t bits = reader.LE<uint32_t>();
    std::array<uint32_t, 4> masks;
    for (uint32_t& mask : masks)
        mask = reader.LE<uint32_t>();
    reader.Skip(4);
    const uint32_t shape = reader.LE<uint32_t>();
    if (reader.Failed() || width > LargestSide || height > LargestSide)
        return false;
    Size = QSize(int(width), int(height));
    IsVolume = shape & Volume;
    int64_t count = IsVolume ? depth : std::max(std::popcount(shape & CubeFaces), 1);
    if (!(flags & HasFourCC)) {
        Layout = LayoutWithMasks(flags, bits, masks);
    } else if (name == "DX10") {
        const QByteArray extension = stream.read(ExtensionSize);
        TByteReader more(extension);
        Layout = LayoutNumbered(more.LE<uint32_t>());
        more.Skip(8); // dimension, flags
        count *= std::clamp(more.LE<uint32_t>(), 1u, 2048u);
    } else {
        Layout = LayoutNamed(name);
    }
    if (Size.isEmpty())
        return false;
    if (Layout.IsKnown()) { // only those that begin in the file
        const double there = std::ceil(double(stream.size() - stream.pos()) / PictureOffset(1));
        Count = int(std::clamp(std::min(double(count), there), 1.0, double(INT_MAX)));
    }
    return true;
}

double TDdsHeader::LevelBytes(int level) const
{
    return double(Layout.RowSize(std::max(Size.width() >> level, 1)))
        * Layout.RowCount(std::max(Size.height() >> level, 1));
}

double TDdsHeader::PictureOffset(int index) const
{
    double bytes = 0;
    for (int level = 0; level < (IsVolume ? 1 : Levels); level++)
        bytes += LevelBytes(level);
    return bytes * index;
}
