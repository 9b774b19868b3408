#include "imaging/codecs/webp/WebpContainer.h"

#include "imaging/io/streams/BufferedReadStream.h"

#include <QIODevice>

#include <webp/decode.h>

namespace {

constexpr int FileHeaderSize = 12; // "RIFF", size, "WEBP"
constexpr int FrameHeaderSize = 16, PlaceOfDuration = 12; // of 24 bits
constexpr int AnimationSize = 6, PlaceOfRuns = 4;

QByteArray* BlockFor(const QByteArray& chunk, TIEMetadataBlocks& blocks)
{
    if (chunk == "EXIF")
        return &blocks.EXIF;
    if (chunk == "XMP ")
        return &blocks.XMP;
    return chunk == "ICCP" ? &blocks.ICC : nullptr;
}

} // namespace

bool TWebPContainer::Read(QIODevice& stream)
{
    constexpr int EnoughForFeatures = 64;
    const QByteArray head = stream.peek(EnoughForFeatures);
    WebPBitstreamFeatures features;
    if (!head.startsWith("RIFF")
        || WebPGetFeatures(reinterpret_cast<const uint8_t*>(head.data()), size_t(head.size()), &features)
            != VP8_STATUS_OK)
        return false;
    Width = features.width;
    Height = features.height;
    HasAlpha = features.has_alpha;
    IsAnimation = features.has_animation;

    const qint64 start = stream.pos();
    {
        TIEBufferedReadStream input(stream, 8192, true);
        input.Seek(4);
        Size = std::min<qint64>(8 + qint64(input.LE<uint32_t>()), input.Size());
        input.Seek(FileHeaderSize);
        while (input.Left() >= 8 && input.Position() < Size) {
            const QByteArray chunk = input.Bytes(4);
            const uint32_t size = input.LE<uint32_t>();
            const int64_t next = input.Position() + size + (size & 1);
            IsLossless |= chunk == "VP8L";
            if (chunk == "ANMF" && size >= FrameHeaderSize) {
                const QByteArray frame = input.Bytes(FrameHeaderSize);
                Durations.push_back(int(IELoadLE32(frame.constData() + PlaceOfDuration) & 0xFFFFFF));
            } else if (chunk == "ANIM" && size >= AnimationSize) {
                Runs = IELoadLE16(input.Bytes(AnimationSize).constData() + PlaceOfRuns);
            }
            QByteArray* block = BlockFor(chunk, Metadata);
            if (block && block->isEmpty() && size <= input.Left())
                *block = input.Bytes(size);
            input.Seek(next);
        }
    }
    stream.seek(start);
    FrameCount = IsAnimation ? int(Durations.size()) : 1;
    return !IsAnimation || FrameCount > 0;
}
