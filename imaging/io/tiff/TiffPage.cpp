#include "imaging/io/tiff/TiffPage.h"

#include "platform/ByteReader.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

namespace {

constexpr int DeepestDirectory = 8;
constexpr uint64_t MostEntries = 4'000'000;
constexpr uint64_t MostSharing = 4, HarmlessSize = 1 << 20; // directories can lie over each other
constexpr int SupportedVersions[] = { 42, 43, 444 };
constexpr int TagSubIFDs = 330;

std::shared_ptr<const TTIFFSource> Check(std::shared_ptr<TTIFFSource> source)
{
    uint64_t first = 0;
    char version[2];
    if (!source->Data.ReadHeader(first) || !source->Data.ReadAt(2, version, 2))
        return nullptr;
    source->Version = IELoad<uint16_t>(version, source->Order());
    return std::ranges::find(SupportedVersions, source->Version) == std::end(SupportedVersions) ? nullptr : source;
}

class TPageReader
{
public:
    explicit TPageReader(const std::shared_ptr<const TTIFFSource>& source)
        : fSource(source)
        , fReader(source->Data)
    { }

    std::vector<TTIFFDirectory> ReadChain(bool withEmpty, TProgressRec& progress)
    {
        std::vector<TTIFFDirectory> pages;
        std::unordered_set<uint64_t> visited;
        uint64_t offset = 0;
        if (!fReader.ReadHeader(offset))
            return pages;
        while (offset >= 8 && visited.insert(offset).second) {
            TTIFFDirectory page;
            uint64_t entries = 0;
            if (!ReadDirectory(offset, page, 0, entries))
                break;
            const uint64_t link = offset + uint64_t(fReader.CountSize()) + entries * uint64_t(fReader.EntrySize());
            progress.Report(int(std::lround(100.0 * double(link) / double(link + uint64_t(fReader.BytesFrom(link))))));
            offset = page.NextIFD;
            if (entries > 0 || withEmpty)
                pages.push_back(std::move(page));
        }
        return pages;
    }

private:
    bool IsTooMuch(uint64_t bytes) const // for what the file can hold
    {
        return bytes > MostSharing * uint64_t(fReader.BytesFrom(0)) + HarmlessSize;
    }

    bool ReadDirectory(uint64_t offset, TTIFFDirectory& directory, int depth, uint64_t& entries)
    {
        if (!fReader.ReadSingleIFD(offset, directory.NextIFD))
            return false;
        directory.Source = fSource;
        directory.Position = offset;
        directory.IsIncomplete = fReader.IsIncomplete();
        entries = uint64_t(fReader.NumTags());
        fEntries += entries + 1;
        if (fEntries > MostEntries || IsTooMuch(fEntries * uint64_t(fReader.EntrySize())))
            return false;
        directory.Tags.resize(size_t(entries));
        for (int i = 0; i < int(entries); ++i) {
            TTIFFTag& tag = directory.Tags[size_t(i)];
            tag.Code = fReader.GetTag(i);
            tag.Type = fReader.GetDataType(i);
            tag.Count = fReader.GetDataNum(i);
            tag.Source = fSource;
            tag.EntryPosition = offset + uint64_t(fReader.CountSize()) + uint64_t(i) * uint64_t(fReader.EntrySize());
            tag.IsDamaged = !fReader.HasAllData(i);
            if (depth > 0)
                fBytesBelow += uint64_t(fReader.EntrySize()) + (tag.IsDamaged ? 0 : tag.Length());
            if (tag.IsDamaged || tag.Length() > uint64_t(fReader.DataPosSize()))
                tag.Position = fReader.GetDataPos(i);
            else
                tag.Bytes = fReader.GetRawData(i);
        }
        if (IsTooMuch(fBytesBelow))
            return false;
        // The reader holds one directory at a time.
        for (TTIFFTag& tag : directory.Tags)
            if (IEIsSubIFDTag(tag.Code, tag.Type) && !tag.IsDamaged)
                ReadSubIFDs(tag, depth + 1);
        return true;
    }

    void ReadSubIFDs(TTIFFTag& tag, int depth)
    {
        const std::vector<uint64_t> offsets = tag.Numbers(fSource->Order());
        const std::unordered_set<uint64_t> listed(offsets.begin(), offsets.end()); // a damaged file may name thousands
        for (const uint64_t offset : offsets) {
            uint64_t entries = 0;
            TTIFFDirectory sub;
            if (depth > DeepestDirectory || offset < 8 || !ReadDirectory(offset, sub, depth, entries)) {
                tag.IsDamaged = true;
                tag.SubIFDs.clear();
                return;
            }
            // Images under a page may be linked to each other besides; elsewhere the link is often left unset.
            const bool hasFollowers = tag.Code == TagSubIFDs && fReader.BytesFrom(sub.NextIFD) > 0 && sub.NextIFD > 0
                && !listed.contains(sub.NextIFD);
            tag.IsDamaged |= hasFollowers;
            tag.SubIFDs.push_back(std::move(sub));
        }
    }

    std::shared_ptr<const TTIFFSource> fSource;
    TIETIFFIFDReader fReader;
    uint64_t fEntries = 0;
    uint64_t fBytesBelow = 0; // in the directories under pages
};

// Both ways are the same.
void SwapValues(TTIFFDirectory& directory)
{
    for (TTIFFTag& tag : directory.Tags) {
        for (TTIFFDirectory& sub : tag.SubIFDs)
            SwapValues(sub);
        const bool isFraction = tag.Type == ttRational || tag.Type == ttSRational;
        const int size = isFraction ? 4 : IETagTypeSize(tag.Type);
        if (size < 2)
            continue;
        tag.Bytes = tag.Data();
        tag.Position = 0;
        for (char* value = tag.Bytes.data(); value < tag.Bytes.data() + tag.Bytes.size(); value += size)
            std::reverse(value, value + size);
    }
}

} // namespace

bool IEConvertTIFFPage(TTIFFDirectory& page, std::endian order)
{
    if (!page.Source || page.Source->Order() == order)
        return true;
    const TTIFFTag* const bits = page.Find(258);
    const std::vector<uint64_t> depths = bits ? bits->Numbers(page.Source->Order()) : std::vector<uint64_t>();
    if (std::ranges::any_of(depths, [](uint64_t depth) { return depth > 8; }))
        return false;
    SwapValues(page);
    return true;
}

bool IEIsSubIFDTag(int code, int type)
{
    constexpr int Pointers[] = { 34665, 34853, 40965, TagSubIFDs, 400 };
    const bool canPoint = type == ttLong || type == ttSLong || type == ttShort || type == ttLong8 || type == ttSLong8;
    return type == ttLongOffset || type == ttIFD8
        || (canPoint && std::ranges::find(Pointers, code) != std::end(Pointers));
}

const TTIFFImageData* IEFindTIFFImageData(int offsetsTag)
{
    const auto found = std::ranges::find(IETIFFImageData, offsetsTag, &TTIFFImageData::Offsets);
    return found == std::end(IETIFFImageData) ? nullptr : &*found;
}

QByteArray TTIFFTag::Data() const
{
    if (IsDamaged)
        return {};
    if (Position == 0)
        return Bytes;
    QByteArray bytes(qsizetype(Length()), Qt::Uninitialized);
    return Source->Data.ReadAt(Position, bytes.data(), bytes.size()) ? bytes : QByteArray();
}

std::vector<uint64_t> TTIFFTag::Numbers(std::endian order) const
{
    const QByteArray bytes = Data();
    const int size = IETagTypeSize(Type);
    std::vector<uint64_t> numbers(size ? size_t(bytes.size() / size) : 0);
    const char* from = bytes.constData();
    for (uint64_t& number : numbers) {
        number = size == 1 ? uint8_t(*from)
            : size == 2    ? IELoad<uint16_t>(from, order)
            : size == 4    ? IELoad<uint32_t>(from, order)
                           : IELoad<uint64_t>(from, order);
        from += size;
    }
    return numbers;
}

TTIFFTag* TTIFFDirectory::Find(int code)
{
    const auto found = std::ranges::find(Tags, code, &TTIFFTag::Code);
    return found == Tags.end() ? nullptr : &*found;
}

void TTIFFDirectory::Remove(int code)
{
    std::erase_if(Tags, [code](const TTIFFTag& tag) { return tag.Code == code; });
    IsChanged = true;
}

std::shared_ptr<const TTIFFSource> IEOpenTIFF(QIODevice& stream, int64_t base)
{
    auto source = std::make_shared<TTIFFSource>();
    source->Stream = &stream;
    source->Data = TIETIFFIFDReader(stream, base);
    return Check(std::move(source));
}

std::shared_ptr<const TTIFFSource> IEOpenTIFF(std::unique_ptr<QIODevice> file)
{
    auto source = std::make_shared<TTIFFSource>();
    source->Stream = file.get();
    source->Data = TIETIFFIFDReader(*file);
    source->File = std::move(file);
    return Check(std::move(source));
}

std::shared_ptr<const TTIFFSource> IEOpenTIFF(const QByteArray& block)
{
    auto source = std::make_shared<TTIFFSource>();
    source->Data = TIETIFFIFDReader(block);
    return Check(std::move(source));
}

std::vector<TTIFFDirectory> IEReadTIFFPages(
    const std::shared_ptr<const TTIFFSource>& source, bool withEmpty, TProgressRec progress)
{
    return TPageReader(source).ReadChain(withEmpty, progress);
}
