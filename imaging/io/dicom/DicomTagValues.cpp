// Values from and to texts and numbers.
#include "imaging/bitmap/Exception.h"
#include "imaging/io/dicom/DicomCharacterSets.h"
#include "imaging/io/dicom/DicomDictionary.h"
#include "imaging/io/dicom/DicomTags.h"
#include "platform/ByteReader.h"

#include <cmath>

namespace {

TIEDicomTagType ListedType(uint16_t group, uint16_t element, TIEDicomTagType otherwise)
{
    const TIEDicomTagInfo* info = IEFindDicomTagInfo(group, element);
    return info ? info->VR : otherwise;
}

[[noreturn]] void RefuseValue(uint16_t group, uint16_t element, const char* kind)
{
    throw EIEException(QString::asprintf("Tag %04X,%04X cannot be %s", group, element, kind).toStdString());
}

template <TIENumber T> std::optional<double> First(const TIEDicomTag& tag)
{
    TByteReader data(tag.Data, tag.BigEndian ? std::endian::big : std::endian::little);
    const auto number = double(data.Number<T>());
    return data.Failed() ? std::nullopt : std::optional(number);
}

std::optional<double> FirstNumber(const TIEDicomTag& tag)
{
    switch (tag.DataType) {
    case dvFD:
        return First<double>(tag);
    case dvFL:
        return First<float>(tag);
    case dvSL:
        return First<int32_t>(tag);
    case dvSS:
        return First<int16_t>(tag);
    case dvUL:
        return First<uint32_t>(tag);
    case dvUS:
        return First<uint16_t>(tag);
    default:
        return {};
    }
}

template <TIENumber T> QByteArray BytesOf(T value)
{
    QByteArray bytes(sizeof(T), 0);
    IEStore(bytes.data(), value, std::endian::little);
    return bytes;
}

} // namespace

QString TIEDicomTags::GetTagString(int index) const
{
    const TIEDicomTag* tag = GetTag(index);
    if (!tag)
        return {};
    if (tag->DataType == dvAT || tag->DataType == dvUSorSS) {
        const QByteArray data = tag->DataIn(false);
        TByteReader number(data);
        return data.size() < 2 ? QString()
                               : QString::number(data.size() < 4 ? number.LE<int16_t>() : number.LE<int32_t>());
    }
    if (!IEDicomIsNumeric(tag->DataType))
        return IEDicomDecodeText(tag->Data.constData(), CharacterSet());
    const auto number = FirstNumber(*tag);
    return number ? QString::number(*number, 'f', tag->DataType == dvFD || tag->DataType == dvFL ? 6 : 0) : QString();
}

double TIEDicomTags::GetTagNumeric(int index, double absent) const
{
    const TIEDicomTag* tag = GetTag(index);
    return tag ? FirstNumber(*tag).value_or(absent) : absent;
}

double TIEDicomTags::GetTagNumeric(uint16_t group, uint16_t element, double absent) const
{
    return GetTagNumeric(IndexOf(group, element), absent);
}

double TIEDicomTags::GetTagDecimal(int index, double absent) const
{
    bool isNumber = false;
    const double value = GetTagString(index).section(u'\\', 0, 0).replace(u',', u'.').toDouble(&isNumber);
    return isNumber && std::isfinite(value) ? value : absent;
}

void TIEDicomTags::SetTagNumeric(uint16_t group, uint16_t element, double value, bool replaceIfExist)
{
    TIEDicomTagType type = ListedType(group, element, dvFD);
    if (type == dvUSorSS)
        type = value < 0 ? dvSS : dvUS;
    if (!IEDicomIsNumeric(type))
        RefuseValue(group, element, "a number");
    const int64_t whole = std::abs(value) < 1e18 ? int64_t(value) : 0;
    const QByteArray data = type == dvFD ? BytesOf(value)
        : type == dvFL                   ? BytesOf(float(value))
                                         : BytesOf(whole).first(IEDicomWordSize(type));
    Insert({ group, element, type, data, {}, false }, replaceIfExist);
}

void TIEDicomTags::SetTagString(uint16_t group, uint16_t element, const QString& value, bool replaceIfExist)
{
    const TIEDicomTagType type = ListedType(group, element, dvCS);
    if (!IEDicomIsString(type))
        RefuseValue(group, element, "a string");
    std::optional<QByteArray> data = IEDicomEncodeText(value, CharacterSet());
    if (!data) {
        RecodeToUTF8();
        data = value.toUtf8();
    }
    while (data->isEmpty() || data->size() % 2)
        data->append(type == dvUI ? '\0' : ' ');
    Insert({ group, element, type, *data, {}, false }, replaceIfExist);
}

void TIEDicomTags::SetTagByteBuffer(uint16_t group, uint16_t element, QByteArrayView buffer, bool replaceIfExist)
{
    if (ListedType(group, element, dvOB) != dvOB)
        RefuseValue(group, element, "a byte string");
    Insert({ group, element, dvOB, buffer.toByteArray().append(buffer.size() % 2, '\0'), {}, false }, replaceIfExist);
}

void TIEDicomTags::AnonymizeTag(uint16_t group, uint16_t element, const QString& anonymizeStr)
{
    const TIEDicomTagInfo* info = IEFindDicomTagInfo(group, element);
    if (!info)
        return;
    if (IEDicomIsNumeric(info->VR))
        SetTagNumeric(group, element, 0);
    else if (IEDicomIsString(info->VR))
        SetTagString(group, element, anonymizeStr);
    else
        DeleteTag(group, element);
}
