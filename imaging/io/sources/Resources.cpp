#include "imaging/io/sources/Resources.h"

#include "platform/ByteReader.h"

namespace {

// In the order of TIEResourceType.
constexpr struct
{
    int Number;
    const char* Name;
} Kinds[] = { { 9, "Accelerator" }, { 21, "AniCursor" }, { 22, "AniIcon" }, { 2, "Bitmap" }, { 1, "Cursor" },
    { 5, "Dialog" }, { 17, "DlgInclude" }, { 8, "Font" }, { 7, "FontDir" }, { 12, "GroupCursor" }, { 14, "GroupIcon" },
    { 23, "HTML" }, { 3, "Icon" }, { 24, "Manifest" }, { 4, "Menu" }, { 11, "MessageTable" }, { 19, "PlugPlay" },
    { 10, "RCData" }, { 6, "String" }, { 16, "Version" }, { 20, "VXD" } };
static_assert(std::size(Kinds) == ietrOther);

constexpr uint32_t HighBit = 0x80000000;
constexpr size_t MostResourceEntries = 200'000; // of all directories together, which may point at each other
constexpr size_t MostSections = 96;
constexpr size_t LongestName = 256;

QString NameOfNumber(uint32_t number)
{
    return u'#' + QString::number(number);
}

TIEResourceType KindOf(const QString& type)
{
    return TIEResourceType(
        std::ranges::find(Kinds, type, [](auto kind) { return NameOfNumber(uint32_t(kind.Number)); }) - Kinds);
}

bool IsNamed(const QString& stored, const QString& asked)
{
    return stored.compare(asked, Qt::CaseInsensitive) == 0 || stored == u'#' + asked;
}

class TModuleImage
{
public:
    struct TEntry
    {
        QString Name;
        uint32_t Offset;
    };

    explicit TModuleImage(QByteArrayView module)
        : fFile(module)
    {
        constexpr uint16_t Magic64 = 0x20B;
        TByteReader header = fFile;
        if (!module.startsWith("MZ") || !header.Seek(0x3C) || !header.Seek(header.LE<uint32_t>())
            || header.Bytes(4) != QByteArrayView("PE\0\0", 4))
            return;
        header.Skip(2);
        const size_t sectionCount = header.LE<uint16_t>();
        header.Skip(12);
        const size_t optionalSize = header.LE<uint16_t>();
        header.Skip(2);
        TByteReader optional = header.Next(optionalSize);
        fSections = header.Next(std::min(sectionCount, MostSections) * 40);
        if (optional.Seek(optional.LE<uint16_t>() == Magic64 ? 128 : 112))
            fRoot = BytesFrom(optional.LE<uint32_t>());
    }

    std::vector<TEntry> Directory(uint32_t offset)
    {
        TByteReader directory = fRoot;
        directory.Seek(size_t(offset & ~HighBit) + 12);
        size_t count = directory.LE<uint16_t>();
        count += directory.LE<uint16_t>();
        std::vector<TEntry> entries;
        for (; entries.size() < count && directory.Left() >= 8 && fEntriesRead < MostResourceEntries; ++fEntriesRead)
            entries.push_back({ NameAt(directory.LE<uint32_t>()), directory.LE<uint32_t>() });
        return entries;
    }

    QByteArrayView Data(uint32_t offset) const
    {
        TByteReader leaf = fRoot.Range(offset, 8);
        TByteReader data = BytesFrom(leaf.LE<uint32_t>());
        return data.Bytes(leaf.LE<uint32_t>());
    }

private:
    // From an address in memory to the end of its section.
    TByteReader BytesFrom(uint32_t address) const
    {
        for (TByteReader sections = fSections; sections.Left() >= 40;) {
            TByteReader section = sections.Next(40).Range(12, 12);
            const size_t start = section.LE<uint32_t>(), size = section.LE<uint32_t>(), place = section.LE<uint32_t>();
            if (address >= start && address - start < size)
                return fFile.Range(place + (address - start), size - (address - start));
        }
        return {};
    }

    QString NameAt(uint32_t field) const
    {
        if (!(field & HighBit))
            return NameOfNumber(field);
        TByteReader text = fRoot;
        text.Seek(field & ~HighBit);
        QString name;
        for (size_t left = std::min<size_t>(text.LE<uint16_t>(), LongestName); left > 0; --left)
            name += QChar(text.LE<uint16_t>());
        return name;
    }

    TByteReader fFile, fSections, fRoot;
    size_t fEntriesRead = 0;
};

} // namespace

TIEResourceExtractor::TIEResourceExtractor(QByteArrayView module)
{
    TModuleImage image(module);
    for (const auto& type : image.Directory(0)) {
        const TIEResourceType kind = KindOf(type.Name);
        for (const auto& name : image.Directory(type.Offset))
            if (const auto languages = image.Directory(name.Offset); !languages.empty())
                fResources.push_back({ kind, type.Name, name.Name, image.Data(languages[0].Offset) });
    }
}

const TIEResourceExtractor::TResource* TIEResourceExtractor::Find(const QString& type, const QString& name) const
{
    const auto found = std::ranges::find_if(fResources, [&](const TResource& resource) {
        const bool isOfKind = resource.Kind != ietrOther && IsNamed(Kinds[resource.Kind].Name, type);
        return (isOfKind || IsNamed(resource.Type, type)) && IsNamed(resource.Name, name);
    });
    return found == fResources.end() ? nullptr : Resolved(*found);
}

const TIEResourceExtractor::TResource* TIEResourceExtractor::Find(TIEResourceType kind, int index) const
{
    for (const TResource& resource : fResources)
        if (resource.Kind == kind && index-- == 0)
            return Resolved(resource);
    return nullptr;
}

// A group is six bytes, then 14 for each member that end with its size and its number.
const TIEResourceExtractor::TResource* TIEResourceExtractor::Resolved(const TResource& resource) const
{
    if (resource.Kind != ietrGroupIcon && resource.Kind != ietrGroupCursor)
        return &resource;
    TByteReader group(resource.Data);
    std::pair<uint32_t, uint16_t> largest;
    for (group.Skip(6); group.Left() >= 14 && group.Skip(8);)
        largest = std::max(largest, { group.LE<uint32_t>(), group.LE<uint16_t>() });
    const TIEResourceType kind = resource.Kind == ietrGroupIcon ? ietrIcon : ietrCursor;
    const QString name = NameOfNumber(largest.second);
    const auto found =
        std::ranges::find_if(fResources, [&](const TResource& one) { return one.Kind == kind && one.Name == name; });
    return found == fResources.end() ? nullptr : &*found;
}
