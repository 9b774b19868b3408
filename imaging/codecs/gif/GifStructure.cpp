#include "imaging/codecs/gif/GifStructure.h"

#include "imaging/io/streams/BufferedReadStream.h"
#include "platform/TextFile.h"

namespace {

enum TBlock : uint8_t { extension = 0x21, image = 0x2C, trailer = 0x3B };
enum TExtension : uint8_t { graphicControl = 0xF9, comment = 0xFE, application = 0xFF };

// The packed byte of a screen or image tells whether a table follows, and its size.
TIEGIFTable TableAt(int64_t position, uint8_t packed)
{
    return packed & 0x80 ? TIEGIFTable { position, (packed & 7) + 1 } : TIEGIFTable {};
}

// False when the file ends before the blocks do.
bool SkipBlocks(TIEBufferedReadStream& input)
{
    int size = input.Byte();
    for (; size > 0; size = input.Byte())
        input.Skip(size);
    return size == 0;
}

} // namespace

bool TIEGIFStructure::Read(TIEBufferedReadStream& input)
{
    uint8_t header[HeaderSize];
    if (input.Read(header, HeaderSize) != HeaderSize || std::memcmp(header, "GIF", 3) != 0)
        return false;
    Version = QByteArray(reinterpret_cast<const char*>(header), 6);
    Width = IELoadLE16(header + 6);
    Height = IELoadLE16(header + 8);
    BackgroundIndex = header[11];
    Ratio = header[12];
    Table = TableAt(input.Position(), header[10]);
    input.Skip(Table.Size());

    TIEGIFFrame next;
    for (;;) {
        End = input.Position();
        const int block = input.Byte();
        if (block < 0 || block == trailer) {
            Complete = true;
            return true;
        }
        if (block == extension) {
            ReadExtension(input, End, next);
            if (input.OverPosition())
                return true;
        } else if (block == image) {
            next.Begin = End;
            const bool complete = ReadImage(input, next);
            if (next.Data)
                Frames.push_back(next);
            if (!complete)
                return true;
            next = {};
        }
    }
}

void TIEGIFStructure::ReadExtension(TIEBufferedReadStream& input, int64_t begin, TIEGIFFrame& next)
{
    const int label = input.Byte();
    if (label == graphicControl) {
        ReadControl(input, next);
        next.ControlBegin = begin;
        next.ControlEnd = input.Position();
    } else if (label == comment) {
        ReadComments(input);
    } else if (label == application) {
        constexpr QByteArrayView Loop = "NETSCAPE2.0\x01";
        if (const QByteArray data = IEJoinGIFBlocks(input); data.startsWith(Loop)) {
            Loops.emplace_back(begin, input.Position());
            LoopCount = data.size() >= Loop.size() + 2 ? IELoadLE16(data.constData() + Loop.size()) : 0;
        }
    } else {
        SkipBlocks(input);
    }
}

// Each block is a line; one that fills its block goes on in the next.
void TIEGIFStructure::ReadComments(TIEBufferedReadStream& input)
{
    QByteArray line;
    for (int size = 255; size > 0;) {
        const bool goesOn = size == 255;
        size = input.Byte();
        if (!goesOn || size <= 0) {
            if (!line.isEmpty() && line[0] != 0)
                Comments += IEDecode8Bit(line);
            line.clear();
        }
        line += input.Bytes(std::max(size, 0));
    }
}

void TIEGIFStructure::ReadControl(TIEBufferedReadStream& input, TIEGIFFrame& next)
{
    const QByteArray control = IEJoinGIFBlocks(input);
    if (control.size() < 4)
        return;
    const auto packed = uint8_t(control[0]);
    const int action = packed >> 2 & 7;
    next.Action = action <= ioGIF_RestorePrev ? TIEGIFAction(action) : ioGIF_None;
    next.HasTransparency = packed & 1;
    next.DelayTime = IELoadLE16(control.constData() + 1);
    next.TransparentIndex = uint8_t(control[3]);
}

// False when the file ends before the image does.
bool TIEGIFStructure::ReadImage(TIEBufferedReadStream& input, TIEGIFFrame& frame)
{
    uint8_t descriptor[9];
    if (input.Read(descriptor, sizeof descriptor) != sizeof descriptor)
        return false;
    frame.X = IELoadLE16(descriptor);
    frame.Y = IELoadLE16(descriptor + 2);
    frame.Width = IELoadLE16(descriptor + 4);
    frame.Height = IELoadLE16(descriptor + 6);
    frame.Interlaced = descriptor[8] & 0x40;
    frame.Table = TableAt(input.Position(), descriptor[8]);
    input.Skip(frame.Table.Size());
    frame.Data = input.Position();
    input.Skip(1); // the minimum code size
    const bool complete = SkipBlocks(input);
    frame.End = input.Position();
    return complete;
}

std::array<TRGB, 256> IEReadGIFColors(TIEBufferedReadStream& input, const TIEGIFTable& table)
{
    std::array<TRGB, 256> colors = {};
    if (table.Bits) {
        input.Seek(table.Position);
        const QByteArray entries = input.Bytes(table.Size());
        for (qsizetype i = 0; i < entries.size() / 3; i++)
            colors[size_t(i)] = { uint8_t(entries[i * 3 + 2]), uint8_t(entries[i * 3 + 1]), uint8_t(entries[i * 3]) };
    }
    return colors;
}

QByteArray IEJoinGIFBlocks(TIEBufferedReadStream& input)
{
    QByteArray data;
    for (int size = input.Byte(); size > 0; size = input.Byte()) {
        const qsizetype before = data.size();
        data.resize(before + size);
        data.truncate(before + input.Read(data.data() + before, size));
    }
    return data;
}
