#include "imaging/codecs/jpeg/JpegSegments.h"

#include "imaging/codecs/jpeg/JpegMetadata.h"
#include "imaging/codecs/jpeg/PhotoshopResources.h"
#include "imaging/io/libjpeg/JpegEngine.h"
#include "imaging/io/streams/BufferedReadStream.h"

#include <algorithm>
#include <optional>

namespace {

constexpr qint64 LongestPreamble = 150;
constexpr qint64 CopySize = 1 << 20;

bool HasLength(uint8_t marker)
{
    return marker >= 0xC0 && marker != 0xFF && !(marker >= 0xD0 && marker <= iejmEOI);
}

// A segment of the file's head: its bytes from the marker on.
struct TSegment
{
    uint8_t Marker;
    qsizetype Begin;
    qsizetype End;
};

class TJpegFile
{
public:
    explicit TJpegFile(QByteArrayView bytes)
        : fBytes(bytes)
    {
        qsizetype at = 0;
        while (ParseSegment(at)) { }
    }

    bool IsDamaged() const { return fDamaged; }
    const std::vector<TSegment>& Head() const { return fHead; } // what stands before the compressed data
    QByteArrayView Data(const TSegment& segment) const
    {
        return fBytes.sliced(segment.Begin + 4, segment.End - segment.Begin - 4);
    }

private:
    bool ParseSegment(qsizetype& at)
    {
        if (at >= fBytes.size())
            return false;
        const void* found = std::memchr(fBytes.data() + at, 0xFF, size_t(fBytes.size() - at));
        if (!found)
            return false;
        at = static_cast<const char*>(found) - fBytes.data();
        if (at + 1 >= fBytes.size())
            return false;
        const uint8_t marker = uint8_t(fBytes[at + 1]);
        if (marker == 0xFF) { // any number of these may stand before a marker
            ++at;
            return true;
        }
        if (marker == iejmEOI)
            return false; // whatever follows isn't this image
        if (!HasLength(marker)) {
            at += 2;
            fDamaged = marker > 0x01 && marker < 0xC0;
            return !fDamaged;
        }
        const qsizetype length = at + 4 <= fBytes.size() ? IELoadBE16(fBytes.data() + at + 2) : 0;
        if (length < 2 || at + 2 + length > fBytes.size()) {
            fDamaged = !fInScan;
            return false;
        }
        fInScan = fInScan || marker == iejmSOS;
        if (!fInScan)
            fHead.push_back({ marker, at, at + 2 + length });
        at += 2 + length;
        return true;
    }

    QByteArrayView fBytes;
    std::vector<TSegment> fHead;
    bool fInScan = false;
    bool fDamaged = false;
};

QByteArray MakeSegment(uint8_t marker, QByteArrayView data)
{
    QByteArray segment("\xFF\0\0\0", 4);
    segment[1] = char(marker);
    IEStoreBE16(segment.data() + 2, uint16_t(data.size() + 2));
    return segment += data;
}

// The file with some segments left out and something new at one place.
bool WriteChanged(QByteArrayView file, const std::vector<TSegment>& dropped, qsizetype place, QByteArrayView added,
    QIODevice& output, TProgressRec& progress)
{
    std::vector<QByteArrayView> pieces;
    qsizetype from = 0;
    const auto keepUpTo = [&](qsizetype to) {
        pieces.push_back(file.sliced(from, to - from));
        from = to;
    };
    bool isPlaced = false;
    const auto placeBefore = [&](qsizetype position) {
        if (!isPlaced && place <= position) {
            keepUpTo(place);
            pieces.push_back(added);
            isPlaced = true;
        }
    };
    for (const TSegment& segment : dropped) {
        placeBefore(segment.Begin);
        keepUpTo(segment.Begin);
        from = segment.End;
    }
    placeBefore(file.size());
    keepUpTo(file.size());

    qint64 done = 0;
    for (QByteArrayView piece : pieces)
        while (!piece.isEmpty()) {
            const qint64 count = std::min(CopySize, qint64(piece.size()));
            if (!IECheckedWrite(output, piece.data(), count, progress))
                return false;
            piece = piece.sliced(count);
            done += count;
            if (!progress.Report(int(done * 100 / (file.size() + added.size()))))
                return false;
        }
    return true;
}

// Behind the first APPn segments or, where the file has one, in place of the old block.
std::optional<qsizetype> PlaceForIPTC(const std::vector<TSegment>& head)
{
    for (size_t i = 0; i < head.size(); ++i) {
        const uint8_t marker = head[i].Marker;
        const uint8_t next = i + 1 < head.size() ? head[i + 1].Marker : 0;
        if (marker == iejmAPP13 || marker == iejmDQT)
            return head[i].Begin;
        if (marker >= iejmAPP0 && marker < iejmAPP13 && !(next >= iejmAPP0 && next <= iejmAPP13))
            return head[i].End;
    }
    return {};
}

} // namespace

qint64 IEFindJpegSOI(QIODevice& stream, bool search)
{
    const qint64 begin = stream.pos();
    const QByteArray bytes = stream.read(search ? LongestPreamble + 2 : 3);
    stream.seek(begin);
    const qsizetype found = bytes.indexOf("\xFF\xD8\xFF");
    return found < 0 ? -1 : begin + found;
}

qint64 IEJpegStreamLength(QIODevice& stream)
{
    const qint64 begin = stream.pos();
    qint64 length = 0;
    {
        TIEBufferedReadStream input(stream, 65536);
        int byte = input.Byte();
        while (byte >= 0) {
            if (byte != 0xFF) {
                byte = input.Byte();
                continue;
            }
            byte = input.Byte();
            if (byte == iejmEOI)
                break;
            if (byte >= 0 && HasLength(uint8_t(byte))) {
                input.Skip(std::max(0, input.BE<uint16_t>() - 2));
                byte = input.Byte();
            }
        }
        length = input.Position() - begin;
    }
    stream.seek(begin);
    return length;
}

bool IEJpegReplaceEXIF(QIODevice& input, QIODevice& output, const TIOParams& params, TProgressRec& progress)
{
    QByteArray block;
    const QByteArray bytes = input.readAll();
    const TJpegFile file(bytes);
    if (file.IsDamaged() || !IEJpegBuildEXIF(params, block))
        return false;

    std::vector<TSegment> dropped;
    qsizetype place = -1;
    for (const TSegment& segment : file.Head()) {
        if (place < 0 && (segment.Marker == iejmAPP0 || segment.Marker == iejmAPP1))
            place = segment.End;
        if (segment.Marker == iejmAPP1 && file.Data(segment).startsWith("Exif"))
            dropped.push_back(segment);
    }
    if (place < 0)
        return false;
    const QByteArray added = block.isEmpty() ? block : MakeSegment(iejmAPP1, block);
    return WriteChanged(bytes, dropped, place, added, output, progress);
}

bool IEJpegReplaceIPTC(QIODevice& input, QIODevice& output, const TIEIPTCInfoList& info, TProgressRec& progress)
{
    const QByteArray bytes = input.readAll();
    const TJpegFile file(bytes);
    const std::optional<qsizetype> place = PlaceForIPTC(file.Head());
    if (file.IsDamaged() || !place)
        return false;

    std::vector<TSegment> dropped;
    std::vector<QByteArray> blocks;
    for (const TSegment& segment : file.Head())
        if (segment.Marker == iejmAPP13 && IEIsPhotoshopData(file.Data(segment))) {
            dropped.push_back(segment);
            blocks.push_back(file.Data(segment).toByteArray());
        }
    if (!IEReplaceIPTCRecords(blocks, info))
        return false;
    QByteArray added;
    for (const QByteArray& block : blocks)
        added += MakeSegment(iejmAPP13, block);
    return WriteChanged(bytes, dropped, *place, added, output, progress);
}
