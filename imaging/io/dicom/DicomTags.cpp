// The list: order, finding, copying.
#include "imaging/io/dicom/DicomTags.h"

#include "imaging/io/dicom/DicomCharacterSets.h"

#include <algorithm>

namespace {

constexpr uint32_t SpecificCharacterSet = 0x0008'0005;

} // namespace

QByteArray TIEDicomTag::DataIn(bool bigEndian) const
{
    QByteArray data = Data;
    if (bigEndian != BigEndian && IEDicomWordSize(DataType) > 1)
        IEDicomSwapWords(data.data(), size_t(data.size()), IEDicomWordSize(DataType));
    return data;
}

void TIEDicomTags::Clear()
{
    fTags.clear();
}

void TIEDicomTags::Sort()
{
    std::stable_sort(fTags.begin(), fTags.end(), [](const auto& a, const auto& b) { return a.Key() < b.Key(); });
    Sorted = true;
    PassOnCharacterSet();
}

int TIEDicomTags::IndexOf(uint16_t group, uint16_t element) const
{
    for (int i = 0; i < Count(); ++i)
        if (fTags[i].Group == group && fTags[i].Element == element)
            return i;
    return -1;
}

const TIEDicomTag* TIEDicomTags::GetTag(int index) const
{
    return index >= 0 && index < Count() ? &fTags[index] : nullptr;
}

TIEDicomItems* TIEDicomTags::GetTagChildren(int index)
{
    return GetTag(index) && !fTags.at(index).Children.empty() ? &fTags[index].Children : nullptr;
}

const TIEDicomTags* TIEDicomTags::FindNestedTag(
    uint16_t group, uint16_t element, int& index, const TIEDicomTags* startFrom) const
{
    const TIEDicomTags& list = startFrom ? *startFrom : *this;
    for (int i = 0; i < list.Count(); ++i) {
        const TIEDicomTag& tag = list.fTags[i];
        if (tag.Group == group && tag.Element == element) {
            index = i;
            return &list;
        }
        if (const TIEDicomTags* holder = FindNestedTag(group, element, index, tag.Children))
            return holder;
    }
    index = -1;
    return nullptr;
}

const TIEDicomTags* TIEDicomTags::FindNestedTag(
    uint16_t group, uint16_t element, int& index, const TIEDicomItems& startFrom) const
{
    index = -1;
    for (const TIEDicomTags& item : startFrom)
        if (const TIEDicomTags* holder = FindNestedTag(group, element, index, &item))
            return holder;
    return nullptr;
}

int TIEDicomTags::AddTag(
    uint16_t group, uint16_t element, TIEDicomTagType type, QByteArray data, TIEDicomItems children)
{
    return Insert({ group, element, type, std::move(data), std::move(children), false }, false);
}

int TIEDicomTags::Insert(TIEDicomTag tag, bool replaceIfExist)
{
    const uint32_t key = tag.Key();
    const bool concernsItems = Sorted && (key == SpecificCharacterSet || !tag.Children.empty());
    if (replaceIfExist)
        DeleteTag(tag.Group, tag.Element, true);
    const auto later = [key](const TIEDicomTag& other) { return other.Key() > key; };
    const int index = Sorted ? int(std::find_if(begin(), end(), later) - begin()) : Count();
    fTags.insert(index, std::move(tag));
    if (concernsItems)
        PassOnCharacterSet();
    return index;
}

void TIEDicomTags::CopyTag(const TIEDicomTags& source, int index)
{
    const TIEDicomTag* tag = source.GetTag(index);
    if (tag && tag->Data.isEmpty() && tag->Children.empty())
        DeleteTag(tag->Group, tag->Element);
    else if (tag)
        Insert(*tag, true);
}

void TIEDicomTags::CopyTag(const TIEDicomTags& source, uint16_t group, uint16_t element)
{
    CopyTag(source, source.IndexOf(group, element));
}

void TIEDicomTags::DeleteTag(int index)
{
    if (GetTag(index) && fTags.takeAt(index).Key() == SpecificCharacterSet)
        PassOnCharacterSet();
}

void TIEDicomTags::DeleteTag(uint16_t group, uint16_t element, bool deleteAllInstances)
{
    do
        DeleteTag(IndexOf(group, element));
    while (deleteAllInstances && GetTag(group, element));
}

void TIEDicomTags::DeleteGroup(uint16_t group)
{
    fTags.removeIf([group](const TIEDicomTag& tag) { return tag.Group == group; });
    PassOnCharacterSet();
}

QString TIEDicomTags::CharacterSet() const
{
    const TIEDicomTag* tag = GetTag(0x0008, 0x0005);
    return tag ? QString::fromLatin1(tag->Data.constData()).trimmed() : fOuterCharSet;
}

void TIEDicomTags::SetCharacterSet(const QString& name)
{
    SetTagString(0x0008, 0x0005, name);
}

void TIEDicomTags::PassOnCharacterSet()
{
    const QString name = CharacterSet();
    for (TIEDicomTag& tag : fTags)
        for (TIEDicomTags& item : tag.Children) {
            item.fOuterCharSet = name;
            item.PassOnCharacterSet();
        }
}

void TIEDicomTags::RecodeToUTF8()
{
    RecodeTexts();
    SetCharacterSet(QLatin1String(IEDicomUTF8));
    PassOnCharacterSet();
}

// Those of this list and of the items that share its character set.
void TIEDicomTags::RecodeTexts()
{
    const QString name = CharacterSet();
    for (TIEDicomTag& tag : fTags) {
        for (TIEDicomTags& item : tag.Children)
            if (!item.GetTag(0x0008, 0x0005)) {
                item.fOuterCharSet = name;
                item.RecodeTexts();
            }
        if (!IEDicomIsString(tag.DataType))
            continue;
        QByteArray text = IEDicomDecodeText(tag.Data, name).toUtf8();
        if (text != tag.Data && text.size() % 2)
            text = text.endsWith(' ') ? text.chopped(1) : text + ' ';
        tag.Data = text;
    }
}
