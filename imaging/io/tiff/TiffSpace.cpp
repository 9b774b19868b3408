#include "imaging/io/tiff/TiffSpace.h"

#include "imaging/io/tiff/TagsHandler.h"
#include "platform/ByteReader.h"

#include <cmath>

namespace {

// Bits per sample, the places and lengths of strips and tiles, palette, sample format, JPEG tables.
constexpr int ImageTags[] = { 258, 273, 279, 320, 324, 325, 339, 347, 519, 520, 521 };

constexpr uint64_t LongestSearch = 1 << 20; // of one stretch of unknown bytes
constexpr qsizetype ShortestRoom = 4;
constexpr qsizetype PaddingKept = 16; // the last bytes of whatever stands before padding may look like it
constexpr uint64_t EmptyDirectory = 16;

// Runs of one byte. Of a long stretch only the end is looked at.
TRanges FindRuns(const TTIFFSource& file, const TRanges& within, char byte, qsizetype skipped)
{
    TRanges runs;
    for (const auto& [begin, end] : within) {
        const uint64_t from = end - std::min(end - begin, LongestSearch);
        QByteArray bytes(qsizetype(end - from), Qt::Uninitialized);
        if (bytes.size() < ShortestRoom || !file.Data.ReadAt(from, bytes.data(), bytes.size()))
            continue;
        for (qsizetype at = bytes.indexOf(byte); at >= 0; at = bytes.indexOf(byte, at)) {
            const qsizetype first = at + skipped;
            while (at < bytes.size() && bytes[at] == byte)
                ++at;
            if (at - first >= ShortestRoom)
                runs.Add(from + uint64_t(first), from + uint64_t(at));
        }
    }
    return runs;
}

// Rows without compression are read whatever length their strips declare. Where the last of them would end.
double EndOfPlainRows(const TTIFFDirectory& page, std::endian order)
{
    enum { Width = 256, Height, Bits, Compression, Photometric = 262, Strips = 273, Samples = 277, Rows, Planar = 284 };
    const auto numbers = [&](int code) {
        return page.Find(code) ? page.Find(code)->Numbers(order) : std::vector<uint64_t>();
    };
    const auto number = [&](int code, double absent) {
        const std::vector<uint64_t> all = numbers(code);
        return all.empty() || all[0] == 0 ? absent : double(all[0]);
    };
    constexpr int Subsampled = 6; // YCbCr
    if (number(Compression, 1) != 1 || number(Photometric, 0) == Subsampled)
        return 0;
    const double height = number(Height, 1), rows = std::min(number(Rows, height), height);
    const double samples = number(Planar, 1) == 1 ? number(Samples, 1) : 1;
    const double rowBytes = std::ceil(number(Width, 0) * samples * number(Bits, 1) / 8);
    double end = 0, top = 0;
    for (const uint64_t place : numbers(Strips)) {
        if (place > 0)
            end = std::max(end, double(place) + std::min(rows, height - top) * rowBytes);
        top = top + rows < height ? top + rows : 0; // the next plane
    }
    return end;
}

} // namespace

TTIFFUsage::TTIFFUsage(const TTIFFSource& file, std::span<const TTIFFDirectory> pages)
    : fFile(file)
{
    Tables.Add(0, file.Data.IsBigTIFF ? 16 : 8);
    for (const TTIFFDirectory& page : pages)
        AddDirectory(page);
    if (!pages.empty())
        LooseEnds.push_back(pages.back().NextIFD);
}

bool TTIFFUsage::AddData(uint64_t position, uint64_t length)
{
    const uint64_t there = std::min(length, uint64_t(fFile.Data.BytesFrom(position)));
    Data.Add(position, position + there);
    return there == length;
}

void TTIFFUsage::AddDirectory(const TTIFFDirectory& directory)
{
    const TIETIFFIFDReader& data = fFile.Data;
    IsImageCut |= directory.IsIncomplete || EndOfPlainRows(directory, fFile.Order()) > double(data.BytesFrom(0));
    if (directory.Source.get() == &fFile && !directory.IsChanged) {
        const uint64_t size = data.TableSize(directory.Tags.size());
        Tables.Add(
            directory.Position, directory.Position + std::min(size, uint64_t(data.BytesFrom(directory.Position))));
    }
    for (const TTIFFTag& tag : directory.Tags) {
        if (tag.Source.get() == &fFile)
            AddValue(tag);
        for (const TTIFFDirectory& sub : tag.SubIFDs)
            AddDirectory(sub);
    }
    for (const TTIFFImageData& parts : IETIFFImageData)
        AddImage(directory, parts);
}

// A value whose length can't be true claims nothing.
void TTIFFUsage::AddValue(const TTIFFTag& tag)
{
    if (tag.Code == IETagMakerNote && tag.Position)
        AddMakerNote(tag);
    else if (!tag.IsDamaged)
        AddData(tag.Position, tag.Position ? tag.Length() : 0);
    else if (IEIsSubIFDTag(tag.Code, tag.Type) && tag.Bytes.size() == 4)
        LooseEnds.push_back(TByteReader(tag.Bytes, fFile.Order()).Number<uint32_t>());
    else
        IsImageCut |= std::ranges::find(ImageTags, tag.Code) != std::end(ImageTags);
}

void TTIFFUsage::AddImage(const TTIFFDirectory& directory, const TTIFFImageData& parts)
{
    const TTIFFTag* const offsets = directory.Find(parts.Offsets);
    const TTIFFTag* const counts = directory.Find(parts.ByteCounts);
    if (!offsets || offsets->Source.get() != &fFile)
        return;
    const std::vector<uint64_t> places = offsets->Numbers(fFile.Order());
    const std::vector<uint64_t> lengths = counts ? counts->Numbers(fFile.Order()) : std::vector<uint64_t>();
    for (size_t i = 0; i < places.size(); ++i)
        if (places[i] > 0 && !AddData(places[i], i < lengths.size() ? lengths[i] : 1))
            IsImageCut = true;
}

// Its values may lie outside of the length that it declares.
void TTIFFUsage::AddMakerNote(const TTIFFTag& note)
{
    AddData(note.Position, note.Length());
    TIETagsHandler handler;
    if (!handler.ReadFromBuffer(note.Data(), uint32_t(note.Position), fFile.Data.LittleEndian))
        return;
    const TIETIFFIFDReader& ifd = handler.IFD();
    for (int i = 0; i < ifd.NumTags(); ++i) {
        const uint64_t position = note.Position + uint64_t(ifd.StreamBase) + ifd.GetDataPos(i);
        const uint64_t length = ifd.GetDataLengthInBytes(i);
        if (length > 4 && length <= uint64_t(fFile.Data.BytesFrom(position)))
            AddData(position, length);
    }
}

TTIFFSpace::TTIFFSpace(const TTIFFSource& file, const TTIFFUsage& before, const TTIFFUsage& after, uint64_t largestSize)
    : fFile(file)
    , fLargestSize(std::max(largestSize, uint64_t(file.Data.BytesFrom(0))))
{
    const auto size = uint64_t(file.Data.BytesFrom(0));
    fGivenUp = before.Data;
    for (const auto& [from, to] : before.Tables)
        fGivenUp.Add(from, to);
    fUnknown.Add(0, size);
    fUnknown.Remove(fGivenUp);
    fGivenUp.Remove(after.Data);
    fGivenUp.Remove(after.Tables);

    fRoom = FindRuns(file, fUnknown, Filler, 0);
    for (const auto& [from, to] : fGivenUp) {
        // With the byte that brought the next value to an even place.
        char next = 1;
        const bool isPadded = to % 2 && fUnknown.Contains(to, to + 1) && file.Data.ReadAt(to, &next, 1);
        fRoom.Add(from, to + (isPadded && next == Filler));
    }
    fRoom.Add(size, fLargestSize);
    for (const uint64_t link : after.LooseEnds)
        if (link < fLargestSize && link + EmptyDirectory > size)
            fKeptEmpty.Add(std::max(link, size), link + EmptyDirectory);
    fRoom.Remove(fKeptEmpty);
}

uint64_t TTIFFSpace::Take(uint64_t length, uint64_t oldPosition)
{
    const bool wasThere = oldPosition < uint64_t(fFile.Data.BytesFrom(0)); // else nobody could read it
    uint64_t position = wasThere && fRoom.Contains(oldPosition, oldPosition + length) ? oldPosition : FirstRoom(length);
    if (position == 0)
        position = LastPadding(length);
    if (position == 0)
        return 0;
    fRoom.Remove(position, position + length);
    fUnknown.Remove(position, position + length);
    fEnd = std::max(fEnd, position + length);
    return position;
}

uint64_t TTIFFSpace::FirstRoom(uint64_t length) const
{
    for (const auto& [from, to] : fRoom)
        if (from + from % 2 + length <= to)
            return from + from % 2;
    return 0;
}

// Many cameras pad their block to the largest size that it can have.
uint64_t TTIFFSpace::LastPadding(uint64_t length)
{
    uint64_t position = 0;
    for (const char padding : { '\0', '\xFF' })
        for (const auto& [from, to] : FindRuns(fFile, fUnknown, padding, PaddingKept))
            if (to - from > length)
                position = std::max(position, (to - length) & ~uint64_t(1));
    return position;
}

uint64_t TTIFFSpace::Size() const
{
    auto size = uint64_t(fFile.Data.BytesFrom(0));
    for (const auto& [from, to] : fRoom)
        if (from < size && to >= size)
            size = from;
    return std::max(size, fEnd);
}
