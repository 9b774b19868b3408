#include "imaging/codecs/jpeg2000/SizeHeader.h"

#include "imaging/codecs/jpeg2000/Jp2Boxes.h"
#include "imaging/codecs/jpeg2000/Jpeg2000Codec.h"
#include "imaging/io/streams/BufferedReadStream.h"
#include "platform/ByteReader.h"

#include <QIODevice>

namespace {

// What the library keeps, in bytes.
constexpr double PerTile = 10'000, PerTileComponent = 1'200, PerSample = 4;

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

} // namespace

std::optional<TJpeg2000Demand> IEReadJpeg2000Demand(QIODevice& stream)
{
    constexpr uint32_t StartAndSize = 0xFF4FFF51;
    const bool isFile = IsJP2Stream(stream);
    TIEBufferedReadStream input(stream, 1024, true);
    const int paletteChannels = isFile ? SkipBoxes(input) : 1;
    if (input.BE<uint32_t>() != StartAndSize)
        return {};
    input.Skip(4); // length, capabilities
    std::array<double, 8> values;
    for (double& value : values)
        value = input.BE<uint32_t>();
    const auto [right, bottom, left, top, tileWidth, tileHeight, tileLeft, tileTop] = values;
    const int components = input.BE<uint16_t>();
    if (right <= std::max(left, tileLeft) || bottom <= std::max(top, tileTop) || tileWidth == 0 || tileHeight == 0)
        return {};

    double samples = 0;
    for (int i = 0; i < components; ++i) {
        input.Skip(1); // depth
        const int stepX = std::max(input.Byte(), 1), stepY = std::max(input.Byte(), 1);
        samples += std::ceil((right - left) / stepX) * std::ceil((bottom - top) / stepY);
    }
    const double tiles = std::ceil((right - tileLeft) / tileWidth) * std::ceil((bottom - tileTop) / tileHeight);
    return TJpeg2000Demand { tiles * (PerTile + components * PerTileComponent), samples * paletteChannels * PerSample };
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
