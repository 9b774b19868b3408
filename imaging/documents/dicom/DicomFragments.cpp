#include "imaging/documents/dicom/DicomFragments.h"

#include "platform/ByteReader.h"

#include <QIODevice>

#include <algorithm>

namespace {

constexpr int ItemHeadSize = 8;
constexpr int64_t NoItem = -1;

// Leaves the stream at the item's value.
int64_t ItemLength(QIODevice& stream, int64_t position)
{
    char head[ItemHeadSize];
    const bool isItem = position < stream.size() && stream.seek(position)
        && stream.read(head, ItemHeadSize) == ItemHeadSize && IELoadLE32(head) == 0xE000'FFFE;
    return isItem ? IELoadLE32(head + 4) : NoItem;
}

bool BeginsImage(const QByteArray& start)
{
    constexpr QByteArrayView RunLengthHeader("\0\0\0\x40\0\0\0", 7); // behind the count of its segments
    return start.startsWith("\xFF\xD8\xFF") || start.startsWith("\xFF\x4F\xFF")
        || (start.mid(1) == RunLengthHeader && start[0] >= 1 && start[0] <= 15);
}

} // namespace

bool TDicomFragments::TakeOffsetTable(QIODevice& stream, int64_t first, const QByteArray& table, int frameCount)
{
    if (table.size() / 4 < frameCount)
        return false;
    for (TByteReader offsets(table); std::ssize(fOffsets) < frameCount;)
        fOffsets.push_back(offsets.LE<uint32_t>());
    return std::ranges::adjacent_find(fOffsets, std::greater_equal()) == fOffsets.end()
        && ItemLength(stream, first + fOffsets.back()) != NoItem;
}

// A fragment for each frame, unless there are more and their first bytes tell where frames begin.
void TDicomFragments::CountItems(QIODevice& stream, int64_t first, int frameCount)
{
    fOffsets.clear();
    std::vector<int64_t> images;
    for (int64_t offset = 0, length; (length = ItemLength(stream, first + offset)) != NoItem;
         offset += ItemHeadSize + length) {
        fOffsets.push_back(offset);
        if (BeginsImage(stream.read(std::min<int64_t>(length, 8))))
            images.push_back(offset);
    }
    if (std::ssize(fOffsets) > frameCount && !images.empty())
        fOffsets = std::move(images);
}

QByteArray TDicomFragments::ReadFrame(QIODevice& stream, int64_t position, int index, int frameCount)
{
    if (fTableLength < 0) {
        fTableLength = std::max<int64_t>(0, ItemLength(stream, position));
        const int64_t first = position + ItemHeadSize + fTableLength;
        const QByteArray table =
            stream.read(std::min({ fTableLength, int64_t(stream.size()), int64_t(frameCount) * 4 }));
        if (frameCount == 1)
            fOffsets = { 0 };
        else if (!TakeOffsetTable(stream, first, table, frameCount))
            CountItems(stream, first, frameCount);
    }
    const auto frame = size_t(index);
    if (frame >= fOffsets.size())
        return {};
    const int64_t first = position + ItemHeadSize + fTableLength;
    const int64_t end = frame + 1 < fOffsets.size() ? first + fOffsets[frame + 1] : stream.size();
    QByteArray data;
    for (int64_t at = first + fOffsets[frame], length; at < end && (length = ItemLength(stream, at)) != NoItem;
         at += ItemHeadSize + length) {
        if (length > stream.bytesAvailable())
            return {};
        data += stream.read(length);
    }
    return data;
}
