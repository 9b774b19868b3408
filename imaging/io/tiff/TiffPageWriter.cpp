#include "imaging/io/tiff/TiffPageWriter.h"

#include "imaging/io/streams/StreamHelpers.h"
#include "imaging/io/tiff/TagsHandler.h"
#include "platform/ByteReader.h"
#include "platform/CopyRange.h"

#include <algorithm>
#include <limits>

namespace {

constexpr auto Damaged = "The file is damaged: it can't be changed without losing a part of it.";
constexpr auto UnknownSize = "The file doesn't tell the size of its images: its pages can't be moved.";

constexpr auto NotWritten = "The file could not be written.";

constexpr uint64_t PieceSize = 64 << 20; // after which the copying can be stopped
constexpr uint64_t MostCopies = 4;
constexpr int TagPhotometric = 262;
constexpr int PhotometricCFA = 32803, PhotometricLinearRaw = 34892;

// Lists of unused places, which a new file doesn't have.
constexpr int ObsoleteTags[] = { 288, 289 };
// The tables of the oldest way to store JPEG data. Each value is the place of one table.
enum TJPEGTables : int { tagQTables = 519, tagDCTables = 520, tagACTables = 521 };
// Private data of cameras, with places in it that only their makers know.
constexpr int CameraTags[] = { 34310, 46275, 50706, 50740, 50933 };

bool IsCameraRaw(const TTIFFDirectory& directory, std::endian order)
{
    if (const TTIFFTag* photometric = directory.Find(TagPhotometric)) {
        const std::vector<uint64_t> value = photometric->Numbers(order);
        if (!value.empty() && (value[0] == PhotometricCFA || value[0] == PhotometricLinearRaw))
            return true;
    }
    char signature[4] = {};
    if (directory.Source && directory.Source->Data.ReadAt(8, signature, 4) && std::memcmp(signature, "CR\2\0", 4) == 0)
        return true;
    return std::ranges::any_of(CameraTags, [&](int tag) { return directory.Find(tag); });
}

std::vector<uint64_t> LengthsOf(const std::vector<uint64_t>& offsets, const TTIFFImageData& parts,
    const TTIFFDirectory& directory, std::endian order)
{
    const auto numbers = [&](int code) {
        const TTIFFTag* const tag = directory.Find(code);
        return tag ? tag->Numbers(order) : std::vector<uint64_t>();
    };
    std::vector<uint64_t> lengths = numbers(parts.ByteCounts);
    const bool isJPEG = parts.Offsets == IETIFFImageData[0].Offsets && offsets.size() == 1;
    if (!isJPEG || (!lengths.empty() && lengths[0] > 0))
        return lengths;
    // A JPEG stream without a length reaches to the end of the strips in it.
    const std::vector<uint64_t> strips = numbers(273), stripLengths = numbers(279);
    uint64_t end = offsets[0];
    for (size_t i = 0; i < std::min(strips.size(), stripLengths.size()); ++i)
        end = std::max(end, strips[i] + stripLengths[i]);
    return { end - offsets[0] };
}

// 0 when it isn't all there.
uint64_t JPEGTableLength(const TTIFFSource& source, uint64_t position, int tag)
{
    constexpr int Quantizers = 64, CodeLengths = 16;
    if (tag == tagQTables)
        return source.Data.BytesFrom(position) >= Quantizers ? Quantizers : 0;
    uint8_t counts[CodeLengths];
    if (!source.Data.ReadAt(position, counts, CodeLengths))
        return 0;
    uint64_t length = CodeLengths;
    for (const uint8_t count : counts)
        length += count;
    return uint64_t(source.Data.BytesFrom(position)) >= length ? length : 0;
}

} // namespace

TTIFFPageWriter::TTIFFPageWriter(QIODevice& output, std::endian order, int version, const TProgressRec& progress)
    : fOutput(output)
    , fBase(output.pos())
    , fOrder(order)
    , fVersion(version)
    , fProgress(progress)
{ }

bool TTIFFPageWriter::Fail(const char* reason)
{
    if (fError.isEmpty())
        fError = QString::fromUtf8(reason);
    return false;
}

void TTIFFPageWriter::Write(QByteArrayView bytes)
{
    if (!IECheckedWrite(fOutput, bytes.data(), bytes.size(), fProgress))
        Fail(NotWritten);
}

uint64_t TTIFFPageWriter::Align()
{
    if ((fOutput.pos() - fBase) % 2)
        Write(QByteArrayView("\0", 1));
    return uint64_t(fOutput.pos() - fBase);
}

void TTIFFPageWriter::StoreOffset(char* to, uint64_t offset) const
{
    if (IsBig())
        IEStore(to, offset, fOrder);
    else
        IEStore(to, uint32_t(offset), fOrder);
}

void TTIFFPageWriter::Patch(uint64_t position, uint64_t offset)
{
    char bytes[8];
    StoreOffset(bytes, offset);
    const int64_t end = fOutput.pos();
    fOutput.seek(fBase + int64_t(position));
    Write(QByteArrayView(bytes, OffsetSize()));
    fOutput.seek(end);
}

// ---- Whole files

void TTIFFPageWriter::WriteHeader()
{
    QByteArray header(IsBig() ? 16 : 8, '\0');
    header.replace(0, 2, fOrder == std::endian::little ? "II" : "MM");
    IEStore(header.data() + 2, uint16_t(fVersion), fOrder);
    if (IsBig())
        IEStore(header.data() + 4, uint16_t(8), fOrder); // bytes of an offset
    Write(header);
    fLink = uint64_t(header.size() - OffsetSize());
}

bool TTIFFPageWriter::AddPage(const TTIFFDirectory& page)
{
    if (fLink == 0)
        WriteHeader();
    if (IsCameraRaw(page, fOrder))
        return Fail("The pages of camera files can't be changed.");
    uint64_t nextLink = 0;
    const uint64_t position = WriteDirectory(page, nextLink);
    if (!fError.isEmpty())
        return false;
    Patch(fLink, position);
    fLink = nextLink;
    return fError.isEmpty();
}

bool TTIFFPageWriter::AddPageIfMovable(const TTIFFDirectory& page)
{
    const int64_t end = fOutput.pos();
    const uint64_t link = fLink;
    if (AddPage(page))
        return true;
    fOutput.seek(end);
    IEResizeStream(fOutput, end);
    fLink = link;
    fError.clear();
    std::erase_if(fCopied, [end = uint64_t(end - fBase)](const auto& copy) { return copy.second.NewPosition >= end; });
    return false;
}

bool TTIFFPageWriter::AddFile(QIODevice& file)
{
    const std::shared_ptr<const TTIFFSource> source = IEOpenTIFF(file, file.pos());
    if (!source || source->Order() != fOrder)
        return Fail("The image could not be written.");
    for (const TTIFFDirectory& page : IEReadTIFFPages(source))
        AddPage(page);
    return fError.isEmpty();
}

bool TTIFFPageWriter::WriteTagData(const TTIFFTag& tag, const TTIFFDirectory& directory)
{
    uint64_t link = 0;
    const TTIFFImageData* const parts = IEFindTIFFImageData(tag.Code);
    if (tag.IsDamaged) {
        Fail(Damaged);
    } else if (!tag.SubIFDs.empty()) {
        for (const TTIFFDirectory& sub : tag.SubIFDs)
            WriteDirectory(sub, link);
    } else if (parts) {
        const TTIFFTag* const lengths = directory.Find(parts->ByteCounts);
        const std::vector<uint64_t> places = tag.Numbers(fOrder);
        const std::vector<uint64_t> sizes = lengths ? lengths->Numbers(fOrder) : std::vector<uint64_t>();
        for (size_t i = 0; i < places.size() && i < sizes.size() && tag.Source; ++i)
            CopyBytes(*tag.Source, places[i], sizes[i]);
    } else if (tag.Position) {
        CopyBytes(*tag.Source, tag.Position, tag.Length());
    } else {
        Write(tag.Bytes);
    }
    return fError.isEmpty();
}

uint64_t TTIFFPageWriter::Copy(const TSource& source, uint64_t position, uint64_t length)
{
    const auto after = fCopied.upper_bound({ source, position });
    if (after != fCopied.begin()) {
        const auto& [place, copy] = *std::prev(after);
        const uint64_t inside = position - place.second;
        if (place.first == source && length <= copy.Length && inside <= copy.Length - length)
            return copy.NewPosition + inside;
    }
    // Data that overlaps in many ways could make a huge file of a small one.
    fTaken[source] += std::min(length, uint64_t(source->Data.BytesFrom(0)));
    if (fTaken[source] / MostCopies > uint64_t(source->Data.BytesFrom(0)))
        Fail(Damaged);
    const uint64_t newPosition = Align();
    fCopied[{ source, position }] = { length, newPosition };
    if (fError.isEmpty())
        CopyBytes(*source, position, length);
    return newPosition;
}

void TTIFFPageWriter::CopyBytes(const TTIFFSource& source, uint64_t position, uint64_t length)
{
    if (uint64_t(source.Data.BytesFrom(position)) < length) {
        Fail("A part of the file is missing.");
        return;
    }
    if (!source.Stream) {
        QByteArray bytes(qsizetype(length), Qt::Uninitialized);
        source.Data.ReadAt(position, bytes.data(), bytes.size());
        Write(bytes);
        return;
    }
    const int64_t from = source.Data.StreamBase + int64_t(position);
    for (uint64_t done = 0; done < length && fError.isEmpty(); done += PieceSize)
        if (fProgress.Aborted()
            || !IECopyRange(*source.Stream, from + int64_t(done), fOutput, int64_t(std::min(length - done, PieceSize))))
            Fail(NotWritten);
}

// ---- Directories

uint64_t TTIFFPageWriter::WriteDirectory(const TTIFFDirectory& directory, uint64_t& linkPosition)
{
    if (directory.IsIncomplete || (!IsBig() && directory.Tags.size() > 0xFFFF))
        Fail(Damaged);
    std::vector<const TTIFFTag*> tags;
    for (const TTIFFTag& tag : directory.Tags)
        if (std::ranges::find(ObsoleteTags, tag.Code) == std::end(ObsoleteTags))
            tags.push_back(&tag);
    std::ranges::stable_sort(tags, {}, &TTIFFTag::Code);

    const uint64_t position = Align();
    QByteArray layout(CountSize() + qsizetype(tags.size()) * EntrySize() + OffsetSize(), '\0');
    linkPosition = position + uint64_t(layout.size() - OffsetSize());
    if (IsBig())
        IEStore(layout.data(), uint64_t(tags.size()), fOrder);
    else
        IEStore(layout.data(), uint16_t(tags.size()), fOrder);
    Write(layout);

    const auto store = [&](size_t index) {
        layout.replace(CountSize() + qsizetype(index) * EntrySize(), EntrySize(), Entry(*tags[index], directory));
    };
    const size_t jpeg = size_t(std::ranges::find(tags, directory.Find(IETIFFImageData[0].Offsets)) - tags.begin());
    if (jpeg < tags.size())
        store(jpeg);
    for (size_t i = 0; i < tags.size() && fError.isEmpty(); ++i)
        if (i != jpeg)
            store(i);

    const int64_t end = fOutput.pos();
    if (!IsBig() && end - fBase > std::numeric_limits<uint32_t>::max())
        Fail("The file would be too large for its format.");
    fOutput.seek(fBase + int64_t(position));
    Write(layout);
    fOutput.seek(end);
    return position;
}

QByteArray TTIFFPageWriter::LinkEntry(int code, int type, uint64_t count, uint64_t position) const
{
    QByteArray entry(EntrySize(), '\0');
    IEStore(entry.data(), uint16_t(code), fOrder);
    IEStore(entry.data() + 2, uint16_t(type), fOrder);
    if (IsBig())
        IEStore(entry.data() + 4, count, fOrder);
    else
        IEStore(entry.data() + 4, uint32_t(count), fOrder);
    StoreOffset(entry.data() + EntrySize() - OffsetSize(), position);
    return entry;
}

QByteArray TTIFFPageWriter::DataEntry(int code, int type, uint64_t count, const QByteArray& data)
{
    if (data.size() <= OffsetSize()) {
        QByteArray entry = LinkEntry(code, type, count, 0);
        return entry.replace(EntrySize() - OffsetSize(), data.size(), data);
    }
    const uint64_t position = Align();
    Write(data);
    return LinkEntry(code, type, count, position);
}

QByteArray TTIFFPageWriter::Entry(const TTIFFTag& tag, const TTIFFDirectory& directory)
{
    if (tag.IsDamaged)
        Fail(Damaged);
    if (!tag.SubIFDs.empty())
        return SubIFDsEntry(tag);
    if (const TTIFFImageData* parts = IEFindTIFFImageData(tag.Code))
        return ImageDataEntry(tag, *parts, directory);
    if (tag.Code >= tagQTables && tag.Code <= tagACTables)
        return JPEGTablesEntry(tag);
    if (tag.Code == IETagMakerNote && tag.Position)
        return MakerNoteEntry(tag);

    if (!IsBig() && tag.Type >= ttLong8 && tag.Type <= ttIFD8) {
        // The classic form has no numbers of 8 bytes.
        QByteArray data;
        for (const uint64_t number : tag.Numbers(fOrder)) {
            if (number > std::numeric_limits<uint32_t>::max())
                Fail("A number is too large for the file's format.");
            char bytes[4];
            IEStore(bytes, uint32_t(number), fOrder);
            data.append(bytes, 4);
        }
        return DataEntry(tag.Code, tag.Type == ttSLong8 ? ttSLong : ttLong, tag.Count, data);
    }
    if (tag.Position && tag.Length() > uint64_t(OffsetSize()))
        return LinkEntry(tag.Code, tag.Type, tag.Count, Copy(tag.Source, tag.Position, tag.Length()));
    return DataEntry(tag.Code, tag.Type, tag.Count, tag.Data());
}

QByteArray TTIFFPageWriter::OffsetsEntry(const TTIFFTag& tag, const std::vector<uint64_t>& offsets)
{
    const bool isDirectory = tag.Type == ttLongOffset || tag.Type == ttIFD8;
    const int type = IsBig() ? (isDirectory ? ttIFD8 : ttLong8) : (isDirectory ? ttLongOffset : ttLong);
    QByteArray data(qsizetype(offsets.size()) * OffsetSize(), '\0');
    char* to = data.data();
    for (const uint64_t offset : offsets) {
        StoreOffset(to, offset);
        to += OffsetSize();
    }
    return DataEntry(tag.Code, type, offsets.size(), data);
}

QByteArray TTIFFPageWriter::ImageDataEntry(
    const TTIFFTag& tag, const TTIFFImageData& parts, const TTIFFDirectory& directory)
{
    std::vector<uint64_t> offsets = tag.Numbers(fOrder);
    const std::vector<uint64_t> lengths = LengthsOf(offsets, parts, directory, fOrder);
    if (lengths.size() < offsets.size() || !tag.Source) {
        Fail(UnknownSize);
        return {};
    }
    for (size_t i = 0; i < offsets.size() && fError.isEmpty(); ++i)
        if (lengths[i] > 0)
            offsets[i] = Copy(tag.Source, offsets[i], lengths[i]);
        else if (offsets[i] > 0) // without a place there is no data, and both are 0
            Fail(UnknownSize);
    return OffsetsEntry(tag, offsets);
}

QByteArray TTIFFPageWriter::JPEGTablesEntry(const TTIFFTag& tag)
{
    std::vector<uint64_t> offsets = tag.Numbers(fOrder);
    for (uint64_t& offset : offsets) {
        if (offset == 0)
            continue;
        const uint64_t length = tag.Source ? JPEGTableLength(*tag.Source, offset, tag.Code) : 0;
        if (length == 0) {
            Fail("A part of the file is missing.");
            break;
        }
        offset = Copy(tag.Source, offset, length);
    }
    return OffsetsEntry(tag, offsets);
}

// A note of a layout that nobody knows is taken to hold together by itself, as the notes of today do.
QByteArray TTIFFPageWriter::MakerNoteEntry(const TTIFFTag& tag)
{
    if (tag.Length() > TIETagsHandler::MaxLength) {
        Fail("The camera's notes are too large to be moved.");
        return {};
    }
    QByteArray note = tag.Data();
    const uint64_t position = Align();
    TIETagsHandler handler;
    if (tag.Position != position
        && handler.ReadFromBuffer(note, uint32_t(tag.Position), tag.Source->Data.LittleEndian)) {
        const TIETIFFIFDReader& ifd = handler.IFD();
        for (int i = 0; i < ifd.NumTags(); ++i)
            if (!ifd.HasAllData(i) && IETagTypeSize(ifd.GetDataType(i)) > 0)
                Fail("The camera's notes have parts elsewhere in the file, which can't be moved.");
        note = handler.WriteToBuffer(uint32_t(position));
    }
    Write(note);
    return LinkEntry(tag.Code, tag.Type, tag.Count, position);
}

QByteArray TTIFFPageWriter::SubIFDsEntry(const TTIFFTag& tag)
{
    std::vector<uint64_t> offsets;
    uint64_t link = 0;
    for (const TTIFFDirectory& sub : tag.SubIFDs)
        offsets.push_back(WriteDirectory(sub, link));
    return OffsetsEntry(tag, offsets);
}
