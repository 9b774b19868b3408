// Tags of single pages.
#include "imaging/io/tiff/TiffHandler.h"
#include "imaging/io/tiff/TiffPageWriter.h"
#include "platform/ByteReader.h"
#include "platform/SafeFile.h"

#include <cmath>

namespace {

template <typename T> T Element(const QByteArray& element, std::endian order)
{
    return element.size() < qsizetype(sizeof(T)) ? T(0) : IELoad<T>(element.constData(), order);
}

template <typename T> double Fraction(const QByteArray& element, std::endian order)
{
    const T numerator = Element<T>(element, order), denominator = Element<T>(element.sliced(sizeof(T)), order);
    return double(numerator) / double(denominator ? denominator : 1);
}

// One element, or a text with its end. Empty for types that have no value of their own.
QByteArray ToElement(const QVariant& value, TIETagType type, std::endian order)
{
    constexpr int Denominator = 10'000;
    QByteArray data;
    switch (type) {
    case ttAscii:
        return value.toByteArray() + '\0';
    case ttByte:
    case ttSByte:
        IEAppend(data, uint8_t(value.toInt()), order);
        break;
    case ttShort:
    case ttSShort:
        IEAppend(data, uint16_t(value.toInt()), order);
        break;
    case ttLong:
    case ttSLong:
    case ttLongOffset:
        IEAppend(data, uint32_t(value.toLongLong()), order);
        break;
    case ttRational:
    case ttSRational:
        IEAppend(data, uint32_t(int64_t(value.toDouble() * Denominator)), order);
        IEAppend(data, uint32_t(Denominator), order);
        break;
    case ttFloat:
        IEAppend(data, value.toFloat(), order);
        break;
    case ttDouble:
        IEAppend(data, value.toDouble(), order);
        break;
    default:
        break;
    }
    return data;
}

bool IsPlain(const TTIFFTag& tag)
{
    return tag.SubIFDs.empty() && !IEFindTIFFImageData(tag.Code);
}

} // namespace

const TTIFFTag* TIETIFFHandler::Tag(int pageIndex, int tagIndex) const
{
    return tagIndex >= 0 && tagIndex < GetTagsCount(pageIndex) ? &Page(pageIndex)->Tags[size_t(tagIndex)] : nullptr;
}

int TIETIFFHandler::GetTagsCount(int pageIndex) const
{
    const TTIFFDirectory* page = Page(pageIndex);
    return page ? int(page->Tags.size()) : 0;
}

int TIETIFFHandler::GetTagCode(int pageIndex, int tagIndex) const
{
    const TTIFFTag* tag = Tag(pageIndex, tagIndex);
    return tag ? tag->Code : -1;
}

TIETagType TIETIFFHandler::GetTagType(int pageIndex, int tagIndex) const
{
    const TTIFFTag* tag = Tag(pageIndex, tagIndex);
    return tag ? TIETagType(tag->Type) : ttUnknown;
}

int64_t TIETIFFHandler::GetTagLength(int pageIndex, int tagIndex) const
{
    const TTIFFTag* tag = Tag(pageIndex, tagIndex);
    return tag ? int64_t(tag->Count) : 0;
}

int64_t TIETIFFHandler::GetTagLengthInBytes(int pageIndex, int tagIndex) const
{
    const TTIFFTag* tag = Tag(pageIndex, tagIndex);
    return tag ? int64_t(tag->Length()) : 0;
}

int TIETIFFHandler::FindTag(int pageIndex, int tagCode) const
{
    const TTIFFDirectory* page = Page(pageIndex);
    const TTIFFTag* tag = page ? page->Find(tagCode) : nullptr;
    return tag ? int(tag - page->Tags.data()) : -1;
}

void TIETIFFHandler::DeleteTag(int pageIndex, int tagIndex)
{
    if (!Tag(pageIndex, tagIndex))
        return;
    TTIFFDirectory& page = fPages[size_t(pageIndex)];
    page.Tags.erase(page.Tags.begin() + tagIndex);
    page.IsChanged = true;
}

void TIETIFFHandler::ChangeTagCode(int pageIndex, int tagIndex, int newCode)
{
    const TTIFFTag* tag = Tag(pageIndex, tagIndex);
    if (!tag || !IsPlain(*tag))
        return;
    fPages[size_t(pageIndex)].Tags[size_t(tagIndex)].Code = newCode;
    fPages[size_t(pageIndex)].IsChanged = true;
}

// ---- Values

QByteArray TIETIFFHandler::GetValueRAW(int pageIndex, int tagIndex, int arrayIndex) const
{
    const TTIFFTag* tag = Tag(pageIndex, tagIndex);
    if (!tag || tag->IsDamaged || arrayIndex < 0 || uint64_t(arrayIndex) >= tag->Count)
        return {};
    const int size = IETagTypeSize(tag->Type);
    TTIFFTag element = *tag;
    element.Count = 1;
    if (tag->Position)
        element.Position += uint64_t(arrayIndex) * uint64_t(size);
    else
        element.Bytes = tag->Bytes.sliced(arrayIndex * size, size);
    return element.Data();
}

int64_t TIETIFFHandler::GetInteger(int pageIndex, int tagIndex, int arrayIndex) const
{
    const QByteArray element = GetValueRAW(pageIndex, tagIndex, arrayIndex);
    switch (int(GetTagType(pageIndex, tagIndex))) {
    case ttByte:
    case ttAscii:
    case ttUndefined:
        return Element<uint8_t>(element, fOrder);
    case ttSByte:
        return Element<int8_t>(element, fOrder);
    case ttShort:
        return Element<uint16_t>(element, fOrder);
    case ttSShort:
        return Element<int16_t>(element, fOrder);
    case ttLong:
        return Element<uint32_t>(element, fOrder);
    case ttSLong:
        return Element<int32_t>(element, fOrder);
    case ttLong8:
    case ttSLong8:
        return Element<int64_t>(element, fOrder);
    default:
        return 0;
    }
}

double TIETIFFHandler::GetFloat(int pageIndex, int tagIndex, int arrayIndex) const
{
    const QByteArray element = GetValueRAW(pageIndex, tagIndex, arrayIndex);
    if (element.isEmpty())
        return 0;
    switch (int(GetTagType(pageIndex, tagIndex))) {
    case ttRational:
        return Fraction<uint32_t>(element, fOrder);
    case ttSRational:
        return Fraction<int32_t>(element, fOrder);
    case ttFloat:
        return double(Element<float>(element, fOrder));
    case ttDouble:
        return Element<double>(element, fOrder);
    default:
        return 0;
    }
}

QByteArray TIETIFFHandler::GetString(int pageIndex, int tagIndex) const
{
    const TTIFFTag* tag = Tag(pageIndex, tagIndex);
    QByteArray text = tag ? tag->Data() : QByteArray();
    while (text.endsWith('\0'))
        text.chop(1);
    return text;
}

QVariant TIETIFFHandler::GetValue(int pageIndex, int tagIndex, int arrayIndex) const
{
    switch (int(GetTagType(pageIndex, tagIndex))) {
    case ttAscii:
        return GetString(pageIndex, tagIndex);
    case ttRational:
    case ttSRational:
    case ttFloat:
    case ttDouble:
        return GetFloat(pageIndex, tagIndex, arrayIndex);
    case ttUnknown:
    case ttLongOffset:
    case ttIFD8:
        return {};
    default:
        return qlonglong(GetInteger(pageIndex, tagIndex, arrayIndex));
    }
}

bool TIETIFFHandler::SaveTagToFile(int pageIndex, int tagIndex, const QString& fileName) const
{
    const TTIFFTag* tag = Tag(pageIndex, tagIndex);
    TSafeFile file(fileName);
    if (!tag || !file.Open())
        return false;
    TTIFFPageWriter writer(file.Device(), fOrder, fVersion, {});
    return writer.WriteTagData(*tag, fPages[size_t(pageIndex)]) && file.Commit();
}

// ---- Changes

bool TIETIFFHandler::SetValue(int pageIndex, int tagCode, TIETagType type, const QVariant& value)
{
    const QByteArray data = ToElement(value, type, fOrder);
    return SetValueRAW(pageIndex, tagCode, type, type == ttAscii ? data.size() : !data.isEmpty(), data);
}

bool TIETIFFHandler::SetValueRAW(int pageIndex, int tagCode, TIETagType type, int64_t dataNum, const QByteArray& data)
{
    TTIFFTag tag;
    tag.Code = tagCode;
    tag.Type = type;
    tag.Count = uint64_t(dataNum);
    tag.Bytes = data;
    if (!Page(pageIndex) || dataNum < 0 || uint64_t(data.size()) != tag.Length())
        return false;
    TTIFFDirectory& page = fPages[size_t(pageIndex)];
    page.Remove(tagCode);
    page.Tags.push_back(std::move(tag));
    return true;
}

bool TIETIFFHandler::CopyTag(int srcPageIndex, int srcTagIndex, const TIETIFFHandler& source, int dstPageIndex)
{
    const TTIFFTag* found = source.Tag(srcPageIndex, srcTagIndex);
    if (!found || !Page(dstPageIndex) || source.fOrder != fOrder)
        return false;
    const TTIFFTag tag = *found; // which may be on the same page
    TTIFFDirectory& page = fPages[size_t(dstPageIndex)];
    page.Remove(tag.Code);
    page.Tags.push_back(tag);
    // Places of image data are of no use without the lengths.
    if (const TTIFFImageData* parts = IEFindTIFFImageData(tag.Code))
        CopyTag(srcPageIndex, source.FindTag(srcPageIndex, parts->ByteCounts), source, dstPageIndex);
    return true;
}
