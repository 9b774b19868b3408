#include "imaging/io/tiff/TiffPatch.h"

#include "imaging/io/tiff/TiffSpace.h"
#include "platform/ByteReader.h"

namespace {

class TPatcher
{
public:
    TPatcher(const TTIFFSource& file, std::span<const TTIFFDirectory> before, std::span<const TTIFFDirectory> after,
        uint64_t largestSize)
        : fFile(file)
        , fData(file.Data)
        , fAfter(file, after)
        , fSpace(file, TTIFFUsage(file, before), fAfter, largestSize)
    { }

    std::optional<TTIFFPatch> Write(std::span<const TTIFFDirectory> pages, uint64_t lastLink)
    {
        std::vector<uint64_t> places;
        for (const TTIFFDirectory& page : pages)
            places.push_back(Place(page));
        places.push_back(lastLink);
        for (size_t i = 0; i < pages.size(); ++i)
            WriteDirectory(pages[i], places[i], places[i + 1]);
        if (places[0] != pages[0].Position)
            WriteLink(uint64_t(fData.DataPosSize()), Offset(places[0]));
        if (fFailed)
            return {};
        return Finish();
    }

private:
    bool IsKept(const TTIFFDirectory& directory) const
    {
        return directory.Source.get() == &fFile && !directory.IsChanged;
    }

    template <typename T> QByteArray Number(T value) const
    {
        QByteArray bytes(sizeof(T), Qt::Uninitialized);
        IEStore(bytes.data(), value, fData.Order());
        return bytes;
    }
    QByteArray Offset(uint64_t value) const { return fData.IsBigTIFF ? Number(value) : Number(uint32_t(value)); }

    uint64_t Take(uint64_t length, uint64_t oldPosition)
    {
        const uint64_t position = fSpace.Take(length, oldPosition);
        fFailed |= position == 0;
        return position;
    }

    uint64_t Place(const TTIFFDirectory& directory)
    {
        return IsKept(directory) ? directory.Position
                                 : Take(fData.TableSize(directory.Tags.size()), directory.Position);
    }

    void WriteLink(uint64_t position, const QByteArray& bytes)
    {
        const uint64_t end = position + uint64_t(bytes.size());
        fFailed |= fAfter.Data.Overlaps(position, end) || !fAfter.Tables.Contains(position, end);
        fPieces.emplace_back(position, bytes);
    }

    void WriteDirectory(const TTIFFDirectory& directory, uint64_t position, uint64_t next)
    {
        const size_t count = directory.Tags.size();
        if (IsKept(directory)) {
            for (const TTIFFTag& tag : directory.Tags)
                if (const std::optional<QByteArray> entry = NewEntry(tag))
                    WriteLink(tag.EntryPosition, *entry);
            if (next != directory.NextIFD)
                WriteLink(position + fData.TableSize(count) - uint64_t(fData.DataPosSize()), Offset(next));
            return;
        }
        fFailed |= !fData.IsBigTIFF && count > UINT16_MAX;
        QByteArray table = fData.IsBigTIFF ? Number(uint64_t(count)) : Number(uint16_t(count));
        for (const TTIFFTag& tag : directory.Tags) {
            const std::optional<QByteArray> entry = NewEntry(tag);
            table += entry ? *entry : OldEntry(tag);
        }
        fPieces.emplace_back(position, table + Offset(next));
    }

    QByteArray OldEntry(const TTIFFTag& tag)
    {
        QByteArray entry(fData.EntrySize(), '\0');
        fFailed |= !fData.ReadAt(tag.EntryPosition, entry.data(), entry.size());
        return entry;
    }

    // Writes what is new under the tag. Nothing when its entry stays as it is.
    std::optional<QByteArray> NewEntry(const TTIFFTag& tag)
    {
        const bool isOld = tag.Source.get() == &fFile;
        if (tag.SubIFDs.empty())
            return isOld ? std::nullopt : std::optional(Entry(tag.Code, tag.Type, tag.Count, WriteValue(tag)));
        const TTIFFDirectory& sub = tag.SubIFDs[0];
        fFailed |= tag.IsDamaged && !sub.Source; // it would take the place of what can't be read
        const uint64_t position = Place(sub);
        WriteDirectory(sub, position, sub.NextIFD);
        if (isOld && position == sub.Position)
            return {};
        const bool isWide = IETagTypeSize(tag.Type) == 8 ? fData.IsBigTIFF : position > UINT32_MAX;
        return isWide
            ? Entry(tag.Code, ttIFD8, 1, Number(position))
            : Entry(tag.Code, tag.Type == ttLongOffset ? ttLongOffset : ttLong, 1, Number(uint32_t(position)));
    }

    // What the entry holds: the value, or its place.
    QByteArray WriteValue(const TTIFFTag& tag)
    {
        if (tag.Bytes.size() <= fData.DataPosSize() && !IEFindTIFFImageData(tag.Code))
            return tag.Bytes;
        const uint64_t position = Take(uint64_t(tag.Bytes.size()), tag.Position);
        fPieces.emplace_back(position, tag.BytesAt ? tag.BytesAt(position) : tag.Bytes);
        return Offset(position);
    }

    QByteArray Entry(int code, int type, uint64_t count, QByteArray value) const
    {
        value.resize(fData.DataPosSize(), '\0');
        return Number(uint16_t(code)) + Number(uint16_t(type)) + Offset(count) + value;
    }

    TTIFFPatch Finish() const
    {
        const auto oldSize = uint64_t(fData.BytesFrom(0));
        if (fPieces.empty())
            return { {}, oldSize };
        TTIFFPatch patch { {}, fSpace.Size() };
        const auto fill = [&patch](uint64_t from, uint64_t to, char byte) {
            if (from < to)
                patch.Pieces.emplace_back(from, QByteArray(qsizetype(to - from), byte));
        };
        for (const auto& [from, to] : fSpace.GivenUp())
            fill(from, to, TTIFFSpace::Filler);
        fill(oldSize, patch.Size, TTIFFSpace::Filler);
        for (const auto& [from, to] : fSpace.KeptEmpty())
            fill(from, std::min(to, patch.Size), '\0');
        patch.Pieces.insert(patch.Pieces.end(), fPieces.begin(), fPieces.end());
        return patch;
    }

    const TTIFFSource& fFile;
    const TIETIFFIFDReader& fData;
    const TTIFFUsage fAfter;
    TTIFFSpace fSpace;
    std::vector<std::pair<uint64_t, QByteArray>> fPieces;
    bool fFailed = false;
};

} // namespace

QByteArray TTIFFPatch::AppliedTo(QByteArray block) const
{
    block.resize(std::max(block.size(), qsizetype(Size)));
    for (const auto& [position, bytes] : Pieces)
        block.replace(qsizetype(position), bytes.size(), bytes);
    block.truncate(qsizetype(Size));
    return block;
}

std::optional<TTIFFPatch> IEPatchTIFF(const TTIFFSource& file, std::span<const TTIFFDirectory> before,
    std::span<const TTIFFDirectory> after, uint64_t largestSize)
{
    if (after.empty())
        return {};
    if (!file.Data.IsBigTIFF)
        largestSize = std::min<uint64_t>(largestSize, UINT32_MAX);
    // A chain that was cut short ends there, and so does one that leads back to a directory that may move.
    const uint64_t link = after.back().NextIFD;
    const auto target = std::ranges::find(before, link, &TTIFFDirectory::Position);
    const auto index = size_t(target - before.begin());
    const bool ends = target != before.end() && (index >= after.size() || after[index].IsChanged);
    return TPatcher(file, before, after, largestSize).Write(after, ends ? 0 : link);
}
