#include "imaging/codecs/icon/IconDirectory.h"

#include "imaging/codecs/icon/IconCodec.h"
#include "imaging/io/streams/BufferedReadStream.h"

#include <QIODevice>

namespace {

// The number of images, or -1 when anything contradicts the kind.
int CountImages(QIODevice& stream, TIEIconKind wantedKind)
{
    constexpr int SmallestFile = IEIconHeaderSize + IEIconEntrySize;
    const qint64 start = stream.pos();
    int count = -1;
    {
        TIEBufferedReadStream input(stream, 512, true);
        if (input.Size() > SmallestFile && input.LE<uint16_t>() == 0) {
            input.Seek(0);
            TIEIconKind kind = {};
            const std::vector<TIEIconEntry> entries = IEReadIconDirectory(input, kind);
            const auto isSound = [&entries](const TIEIconEntry& entry) {
                const int64_t behind = IEIconHeaderSize + (&entry - entries.data() + 1) * IEIconEntrySize;
                return entry.Reserved == 0 && entry.DataSize != 0 && entry.DataOffset >= behind;
            };
            input.Seek(4);
            if (kind == wantedKind && !entries.empty() && entries.size() == input.LE<uint16_t>()
                && std::all_of(entries.begin(), entries.end(), isSound))
                count = int(entries.size());
        }
    }
    stream.seek(start);
    return count;
}

} // namespace

std::vector<TIEIconEntry> IEReadIconDirectory(TIEBufferedReadStream& input, TIEIconKind& kind)
{
    input.Skip(2);
    kind = TIEIconKind(input.LE<uint16_t>());
    const int64_t count = std::min<int64_t>(input.LE<uint16_t>(), input.Left() / IEIconEntrySize);
    std::vector<TIEIconEntry> entries(static_cast<size_t>(count));
    for (TIEIconEntry& entry : entries) {
        entry.Width = input.LE<uint8_t>();
        entry.Height = input.LE<uint8_t>();
        entry.ColorCount = input.LE<uint8_t>();
        entry.Reserved = input.LE<uint8_t>();
        entry.PlanesOrHotSpotX = input.LE<uint16_t>();
        entry.BitsOrHotSpotY = input.LE<uint16_t>();
        entry.DataSize = input.LE<uint32_t>();
        entry.DataOffset = input.LE<uint32_t>();
    }
    return entries;
}

bool IsICOStream(QIODevice& stream)
{
    return CountImages(stream, iekiIcon) > 0;
}

int IECURFindEntry(QIODevice& stream)
{
    return CountImages(stream, iekiCursor);
}

bool IsCURStream(QIODevice& stream)
{
    return IECURFindEntry(stream) >= 0;
}

int IEICOGetImageCount(QIODevice& stream)
{
    const QByteArray header = stream.peek(IEIconHeaderSize);
    return header.size() == IEIconHeaderSize ? IELoadLE16(header.constData() + 4) : 0;
}
