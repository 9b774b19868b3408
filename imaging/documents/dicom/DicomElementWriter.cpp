#include "imaging/documents/dicom/DicomElementWriter.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/documents/dicom/DicomDataSet.h"
#include "platform/ByteReader.h"

namespace {

uint32_t LengthOf(qsizetype size)
{
    if (size >= DicomUndefinedLength)
        throw EIEException("DICOM saving: a value is too large");
    return uint32_t(size);
}

} // namespace

QByteArray TDicomCoding::Head(uint32_t key, TIEDicomTagType type, uint32_t length) const
{
    QByteArray head;
    const auto append = [&](auto number) {
        head.resize(head.size() + qsizetype(sizeof(number)));
        IEStore(head.end() - sizeof(number), number, BigEndian ? std::endian::big : std::endian::little);
    };
    append(uint16_t(key >> 16));
    append(uint16_t(key));
    if (!Implicit && key >> 16 != 0xFFFE) {
        head += IEDicomVRToString(type == dvUnknown ? dvUN : type);
        append(uint16_t(IEDicomHasLongLength(type) ? 0 : length));
        if (!IEDicomHasLongLength(type))
            return head;
    }
    append(length);
    return head;
}

QByteArray TDicomCoding::Element(const TIEDicomTag& tag) const
{
    if (IEIsEncapsulated(tag))
        return Head(tag.Key(), dvOB, DicomUndefinedLength) + tag.Data;
    const bool overflows = !IEDicomHasLongLength(tag.DataType) && tag.Data.size() > 0xFFFE;
    QByteArray value = tag.Children.empty() ? tag.DataIn(BigEndian && !overflows) : QByteArray();
    if (value.size() % 2)
        value += IEDicomIsString(tag.DataType) && tag.DataType != dvUI ? ' ' : '\0';
    for (const TIEDicomTags& item : tag.Children) {
        const QByteArray elements = Elements(item);
        value += Head(dkItem, dvUnknown, LengthOf(elements.size())) + elements;
    }
    const TIEDicomTagType type = !tag.Children.empty() ? dvSQ : overflows ? dvUN : tag.DataType;
    return Head(tag.Key(), type, LengthOf(value.size())) + value;
}

QByteArray TDicomCoding::Elements(const TIEDicomTags& tags) const
{
    QByteArray bytes;
    int countedGroup = -1;
    qsizetype groupStart = 0; // behind the value of its length
    for (const TIEDicomTag& tag : tags) {
        const TDicomCoding coding = tag.Group == 0x0002 ? TDicomCoding() : *this;
        bytes += coding.Element(tag);
        if (tag.Element == 0 && tag.DataLen() == 4 && tag.Children.empty()) {
            countedGroup = tag.Group;
            groupStart = bytes.size();
        }
        if (tag.Group == countedGroup && tag.Group != dkPixelData >> 16) // whose end isn't in the list
            IEStore(bytes.data() + groupStart - 4, LengthOf(bytes.size() - groupStart),
                coding.BigEndian ? std::endian::big : std::endian::little);
    }
    return bytes;
}
