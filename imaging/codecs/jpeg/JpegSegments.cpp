#include "imaging/codecs/jpeg/JpegSegments.h"

#include "imaging/codecs/jpeg/JpegSplice.h"
#include "imaging/io/blocks/MarkerList.h"
#include "imaging/io/blocks/PhotoshopResources.h"
#include "imaging/io/libjpeg/JpegEngine.h"
#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/io/metadata/ExifEdit.h"
#include "imaging/io/metadata/ExtendedXmp.h"
#include "imaging/io/metadata/Twins.h"
#include "imaging/io/metadata/XmpBlock.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/streams/BufferedReadStream.h"

#include <algorithm>

namespace {

using TChanges = std::vector<TJpegChange>;

constexpr qint64 LongestPreamble = 150;
constexpr qsizetype CopySize = 1 << 20;
constexpr qsizetype BehindSOI = 2;

// `plan` answers false when the metadata finds no room.
bool Rewrite(QIODevice& input, QIODevice& output, TProgressRec& progress,
    const std::function<bool(const TJpegLayout&, TChanges&)>& plan)
{
    const qint64 start = input.pos();
    const QByteArray bytes = input.readAll();
    if (!input.isSequential() && start + bytes.size() < input.size())
        return progress.Abort(
            QStringLiteral("The file can't be read to its end. Others may have changed it, or its drive fails."));
    const TJpegLayout file(bytes);
    if (file.IsDamaged())
        return progress.AbortDamaged(QStringLiteral("its segments are not those of a JPEG image"));
    TChanges changes;
    if (!plan(file, changes))
        return progress.Abort(QStringLiteral("There is no room for this much metadata in the JPEG file."));

    const QByteArray changed = IESpliceJpeg(file, std::move(changes));
    for (qsizetype done = 0; done < changed.size();) {
        const qsizetype count = std::min(CopySize, changed.size() - done);
        if (!IECheckedWrite(output, changed.constData() + done, count, progress))
            return false;
        done += count;
        if (!progress.Report(int(done * 100 / changed.size())))
            return false;
    }
    return true;
}

// ---- EXIF

qsizetype PlaceForEXIF(const std::vector<TJpegSegment>& head)
{
    const auto first = std::ranges::find_if(
        head, [](const TJpegSegment& segment) { return segment.Marker == iejmAPP0 || segment.Marker == iejmAPP1; });
    return first == head.end() ? BehindSOI : first->End;
}

QByteArray BlockOf(const TJpegLayout& file, const TJpegSegment& segment)
{
    return file.Data(segment).toByteArray().mid(IEExifHeader.size());
}

bool IsWholeBlock(const QByteArray& block)
{
    return block.startsWith("II") || block.startsWith("MM");
}

// Further blocks stay, unless they would still tell a place that the record no longer has.
bool EditEXIF(const TJpegLayout& file, std::span<const TJpegSegment> old, const TIOParams& params, TChanges& changes)
{
    constexpr qsizetype Largest = TIEMarkerList::MaxLength - IEExifHeader.size();
    QByteArray blockOfFile = BlockOf(file, old[0]);
    size_t next = 1;
    // A block in several segments is joined, as the reader does it. One that is too large for that keeps its size.
    const auto continues = [&] {
        return next < old.size() && old[next].Begin == old[next - 1].End && IEIsExifContinuation(file.Data(old[next]));
    };
    while (continues() && blockOfFile.size() + BlockOf(file, old[next]).size() <= Largest)
        blockOfFile += BlockOf(file, old[next++]);
    const bool goesOn = continues();
    std::optional<QByteArray> block = IEEditExifBlockOfFile(params, blockOfFile, goesOn ? blockOfFile.size() : Largest);
    if (!block)
        return false;
    if (goesOn)
        block->resize(blockOfFile.size(), '\0');
    const QByteArray header = file.Data(old[0]).first(IEExifHeader.size()).toByteArray();
    changes.push_back({ old[0].Begin, old[next - 1].End, IEMakeJpegSegment(iejmAPP1, header + *block) });

    const auto hasPlace = [&](const TJpegSegment& segment) {
        TIOParams read;
        return IELoadEXIFFromBuffer(BlockOf(file, segment), read, false) && !read.EXIF_GPSVersionID.isEmpty();
    };
    if (next < old.size() && params.EXIF_GPSVersionID.isEmpty() && hasPlace(old[0]))
        for (const TJpegSegment& segment : old.subspan(next))
            if (hasPlace(segment))
                changes.push_back({ segment.Begin, segment.End, {} });
    return true;
}

bool PlanEXIF(const TJpegLayout& file, const TIOParams& params, TChanges& changes)
{
    const std::vector<TJpegSegment> old = file.Find(iejmAPP1, "Exif");
    const auto first =
        std::ranges::find_if(old, [&](const TJpegSegment& segment) { return IsWholeBlock(BlockOf(file, segment)); });
    if (params.EXIF_HasEXIFData && !params.EXIF_Block.isEmpty() && first != old.end())
        return EditEXIF(file, { first, old.end() }, params, changes);

    for (const TJpegSegment& segment : old)
        changes.push_back({ segment.Begin, segment.End, {} });
    if (!params.EXIF_HasEXIFData)
        return true;
    const QByteArray block = BuildExifBlock(params, true, TIEMarkerList::MaxLength);
    const qsizetype place = PlaceForEXIF(file.Head());
    changes.push_back({ place, place, IEMakeJpegSegment(iejmAPP1, block) });
    return block.size() <= TIEMarkerList::MaxLength;
}

// ---- IPTC

// Behind the first APPn segments.
qsizetype PlaceForIPTC(const std::vector<TJpegSegment>& head)
{
    for (size_t i = 0; i < head.size(); ++i) {
        const uint8_t marker = head[i].Marker;
        const uint8_t next = i + 1 < head.size() ? head[i + 1].Marker : 0;
        if (marker == iejmAPP13 || marker == iejmDQT)
            return head[i].Begin;
        if (marker >= iejmAPP0 && marker < iejmAPP13 && !(next >= iejmAPP0 && next <= iejmAPP13))
            return head[i].End;
    }
    return BehindSOI;
}

bool PlanIPTC(const TJpegLayout& file, const TIEIPTCInfoList& info, TChanges& changes)
{
    const std::vector<TJpegSegment> old = file.Find(iejmAPP13, IEPhotoshopHeader);
    std::vector<QByteArray> segments;
    for (const TJpegSegment& segment : old)
        segments.push_back(file.Data(segment).toByteArray());
    if (!IEReplaceIPTCRecords(segments, info))
        return false;
    // The segments take the old places in their order, and what is more follows the last.
    const qsizetype end = old.empty() ? PlaceForIPTC(file.Head()) : old.back().End;
    for (size_t i = 0; i < std::max(old.size(), segments.size()); ++i) {
        const QByteArray bytes = i < segments.size() ? IEMakeJpegSegment(iejmAPP13, segments[i]) : QByteArray();
        changes.push_back(
            i < old.size() ? TJpegChange { old[i].Begin, old[i].End, bytes } : TJpegChange { end, end, bytes });
    }
    return true;
}

// ---- XMP

// What the record's changes mean for the packet, which may be in several segments.
void PlanXMP(const TJpegLayout& file, const TIEPacketEdit& edit, TChanges& changes)
{
    std::vector<TJpegSegment> old;
    TIOParams record;
    for (const TJpegSegment& segment : file.Head())
        if (segment.Marker == iejmAPP1 && IEJpegIsXMP(file.Data(segment))) {
            old.push_back(segment);
            record.JPEG_MarkerList->AddMarker(iejmAPP1, file.Data(segment).toByteArray());
            if (record.XMP_Info.isEmpty())
                IEReadXMPFromBuffer(file.Data(segment), record);
        }
    IEJpegTakeExtendedXMP(*record.JPEG_MarkerList, record);
    const QByteArray packet = record.XMP_Info;
    record.SetXMP_Info(edit(packet));
    if (!IEJpegEditFurtherXMP(*record.JPEG_MarkerList, record, edit) && record.XMP_Info == packet)
        return;
    IEJpegPutXMP(*record.JPEG_MarkerList, record);
    QByteArray segments;
    for (int i = 0; i < record.JPEG_MarkerList->Count(); ++i)
        segments += IEMakeJpegSegment(iejmAPP1, record.JPEG_MarkerList->MarkerData(i));
    for (const TJpegSegment& segment : old)
        changes.push_back({ segment.Begin, segment.End, std::exchange(segments, {}) });
}

TIEPacketEdit Following(const TIOParams& params)
{
    return [&params](const QByteArray& packet) { return IEFollowTwins(packet, params); };
}

} // namespace

qint64 IEFindJpegSOI(QIODevice& stream, bool search)
{
    const qint64 begin = stream.pos();
    const QByteArray bytes = stream.read(search ? LongestPreamble + 2 : 3);
    stream.seek(begin);
    const qsizetype found = bytes.indexOf("\xFF\xD8\xFF");
    const auto isOf = [&](int fileType) {
        const TIEFileFormatInfo* const format = IEFileFormatInfoOf(fileType);
        return format && format->TryFunction && format->TryFunction(stream);
    };
    return found < 0 || (found > 0 && (isOf(ioPSD) || isOf(ioIEN))) ? -1 : begin + found;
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
            if (byte >= 0 && IEJpegMarkerHasLength(uint8_t(byte))) {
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
    return Rewrite(input, output, progress, [&](const TJpegLayout& file, TChanges& changes) {
        PlanXMP(file, Following(params), changes);
        if (PlanEXIF(file, params, changes))
            return true;
        if (!params.EXIF_Block.isEmpty() && !IEEditExifBlockOfFile(params, params.EXIF_Block, INT32_MAX))
            progress.AbortDamaged(QStringLiteral("its EXIF data can't be changed without harm"));
        return false;
    });
}

bool IEJpegReplaceIPTC(QIODevice& input, QIODevice& output, const TIOParams& params, TProgressRec& progress)
{
    return Rewrite(input, output, progress, [&](const TJpegLayout& file, TChanges& changes) {
        PlanXMP(file, Following(params), changes);
        return PlanIPTC(file, *params.IPTC_Info, changes);
    });
}

bool IEJpegReplaceXMP(QIODevice& input, QIODevice& output, const TIEPacketEdit& edit, TProgressRec& progress)
{
    return Rewrite(input, output, progress, [&](const TJpegLayout& file, TChanges& changes) {
        PlanXMP(file, edit, changes);
        return true;
    });
}

bool IEJpegReplaceMarkers(QIODevice& input, QIODevice& output, const TIEMarkerList& markers, TProgressRec& progress)
{
    return Rewrite(input, output, progress, [&](const TJpegLayout& file, TChanges& changes) {
        qsizetype place = BehindSOI;
        for (const TJpegSegment& segment : file.Head()) {
            if (segment.Marker == iejmAPP0 && file.Data(segment).startsWith("JFIF"))
                place = segment.End;
            else if ((segment.Marker >= iejmAPP0 && segment.Marker <= iejmAPP15) || segment.Marker == iejmCOM)
                changes.push_back({ segment.Begin, segment.End, {} });
        }
        QByteArray segments;
        for (int i = 0; i < markers.Count(); ++i)
            segments += IEMakeJpegSegment(markers.MarkerType(i), markers.MarkerData(i));
        changes.push_back({ place, place, segments });
        return true;
    });
}
