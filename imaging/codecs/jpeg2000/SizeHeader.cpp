#include "imaging/codecs/jpeg2000/SizeHeader.h"

#include "imaging/codecs/jpeg2000/Jp2Boxes.h"
#include "imaging/codecs/jpeg2000/Jpeg2000Codec.h"
#include "imaging/io/streams/BufferedReadStream.h"
#include "platform/ByteReader.h"

#include <QIODevice>

namespace {

// What the library keeps, in bytes.
constexpr double PerTile = 10'000, PerTileComponent = 1'200, PerSample = 4, PerBlock = 600, PerPacket = 16;

constexpr int StartOfTilePart = 0xFF90;

struct TSizes
{
    double Samples = 0, Tiles = 0;
    int Components = 0;
    int PaletteChannels = 1; // made of one component
};

// Moves to the code stream. Answers the channels that a palette makes of one component.
int SkipBoxes(TIEBufferedReadStream& input)
{
    int channels = 1;
    for (TJp2Boxes boxes(input); boxes.Next() && boxes.Type != "jp2c";)
        if (boxes.Type == "pclr") {
            input.Skip(2);
            channels = std::max(channels, input.Byte());
        }
    return channels;
}

// Moves behind the SIZ segment.
std::optional<TSizes> ReadSizes(TIEBufferedReadStream& input, bool isFile)
{
    constexpr uint32_t StartAndSize = 0xFF4FFF51;
    TSizes sizes;
    if (isFile)
        sizes.PaletteChannels = SkipBoxes(input);
    if (input.BE<uint32_t>() != StartAndSize)
        return {};
    const int64_t start = input.Position(), length = input.BE<uint16_t>();
    input.Skip(2); // capabilities
    std::array<double, 8> values;
    for (double& value : values)
        value = input.BE<uint32_t>();
    const auto [right, bottom, left, top, tileWidth, tileHeight, tileLeft, tileTop] = values;
    if (right <= std::max(left, tileLeft) || bottom <= std::max(top, tileTop) || tileWidth == 0 || tileHeight == 0)
        return {};
    sizes.Tiles = std::ceil((right - tileLeft) / tileWidth) * std::ceil((bottom - tileTop) / tileHeight);
    sizes.Components = input.BE<uint16_t>();
    for (int i = 0; i < sizes.Components; ++i) {
        input.Skip(1); // depth
        const int stepX = std::max(input.Byte(), 1), stepY = std::max(input.Byte(), 1);
        sizes.Samples += std::ceil((right - left) / stepX) * std::ceil((bottom - top) / stepY);
    }
    input.Seek(start + length);
    return sizes;
}

// How finely the samples are divided: the most that any header asks for.
struct TPartition
{
    double BlocksPerSample = 0, PrecinctsPerSample = 0;
    int Layers = 1, Resolutions = 1;

    void ReadStyle(TIEBufferedReadStream& input, bool isDefault, int components);
    int ReadSegments(TIEBufferedReadStream& input, int components);
};

// A COD or COC segment (A.6.1, A.6.2).
void TPartition::ReadStyle(TIEBufferedReadStream& input, bool isDefault, int components)
{
    if (!isDefault)
        input.Skip(components > 256 ? 2 : 1); // which one
    const bool hasPrecincts = input.Byte() & 1;
    if (isDefault) {
        input.Skip(1); // order
        Layers = std::max<int>(Layers, input.BE<uint16_t>());
        input.Skip(1); // colours
    }
    const int levels = std::clamp(input.Byte(), 0, 32);
    const int blockWidth = (input.Byte() & 15) + 2, blockHeight = (input.Byte() & 15) + 2; // powers of 2, as all here
    input.Skip(2); // coding, transform
    double blocks = 0, precincts = 0;
    for (int resolution = 0; resolution <= levels; ++resolution) {
        const int size = hasPrecincts ? input.Byte() : 0xFF, width = size & 15, height = size >> 4 & 15;
        const int inBand = resolution > 0; // which has half of the resolution's sides
        const int samples = 2 * (resolution - levels);
        blocks += std::ldexp(1,
            samples - std::min(blockWidth, std::max(width - inBand, 0))
                - std::min(blockHeight, std::max(height - inBand, 0)));
        precincts += std::ldexp(1, samples - width - height);
    }
    Resolutions = std::max(Resolutions, levels + 1);
    BlocksPerSample = std::max(BlocksPerSample, blocks);
    PrecinctsPerSample = std::max(PrecinctsPerSample, precincts);
}

// Up to the first tile part, or to the data of this one. Answers the marker that it has read last.
int TPartition::ReadSegments(TIEBufferedReadStream& input, int components)
{
    constexpr int CodingDefault = 0xFF52, CodingOfComponent = 0xFF53, Data = 0xFF93;
    int marker = 0;
    while ((marker = input.BE<uint16_t>()) > 0xFF00 && marker != StartOfTilePart && marker != Data) {
        const int64_t start = input.Position(), length = input.BE<uint16_t>();
        if (marker == CodingDefault || marker == CodingOfComponent)
            ReadStyle(input, marker == CodingDefault, components);
        input.Seek(start + std::max<int64_t>(length, 2));
    }
    return marker;
}

} // namespace

std::optional<TJpeg2000Demand> IEReadJpeg2000Demand(QIODevice& stream)
{
    const bool isFile = IsJP2Stream(stream);
    TIEBufferedReadStream input(stream, 1024, true);
    const std::optional<TSizes> sizes = ReadSizes(input, isFile);
    if (!sizes)
        return {};
    return TJpeg2000Demand { sizes->Tiles * (PerTile + sizes->Components * PerTileComponent),
        sizes->Samples * sizes->PaletteChannels * PerSample };
}

double IEReadPartitionDemand(QIODevice& stream)
{
    constexpr int HeadSize = 12; // of a tile part, with its marker
    const bool isFile = IsJP2Stream(stream);
    TIEBufferedReadStream input(stream, 1024, true);
    const std::optional<TSizes> sizes = ReadSizes(input, isFile);
    if (!sizes)
        return 0;
    TPartition partition;
    for (int marker = partition.ReadSegments(input, sizes->Components); marker == StartOfTilePart;) {
        const int64_t start = input.Position() - 2;
        input.Skip(4); // length, tile
        const int64_t length = input.BE<uint32_t>();
        input.Skip(2); // which part of how many
        partition.ReadSegments(input, sizes->Components);
        if (length < HeadSize) // it is the last one
            break;
        input.Seek(start + length);
        marker = input.BE<uint16_t>();
    }
    const double precincts =
        sizes->Samples * partition.PrecinctsPerSample + sizes->Tiles * sizes->Components * partition.Resolutions;
    return sizes->Samples * partition.BlocksPerSample * PerBlock + precincts * partition.Layers * PerPacket;
}

// The parts of a damaged file can't be followed from one to the next. Their marker doesn't occur in coded data.
double IELongestTilePart(QIODevice& stream)
{
    constexpr QByteArrayView StartOfTile("\xFF\x90\0\x0A", 4);
    constexpr qsizetype PlaceOfLength = 6, HeadSize = 10, PieceSize = 1 << 20;
    uint32_t longest = 0;
    QByteArray bytes;
    for (QByteArray piece; !(piece = stream.read(PieceSize)).isEmpty();) {
        bytes = bytes.right(HeadSize) + piece;
        for (qsizetype at = -1; (at = bytes.indexOf(StartOfTile, at + 1)) >= 0 && at + HeadSize <= bytes.size();)
            longest = std::max(longest, IELoadBE32(bytes.constData() + at + PlaceOfLength));
    }
    return longest;
}
