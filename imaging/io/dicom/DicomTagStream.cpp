// The stream form of the list: a version, the count, and for each tag a head of 20 bytes, its value and its items.
#include "imaging/io/dicom/DicomTags.h"
#include "imaging/io/streams/StoredForm.h"

namespace {

constexpr uint8_t Version = 3;
constexpr int HeadSize = 20;
constexpr int UnusedBytes = 7; // between type and length

} // namespace

void TIEDicomTags::SaveToStream(QIODevice& stream) const
{
    TIEFormWriter form(stream);
    form.Number(Version);
    form.Count(Count());
    for (const TIEDicomTag& tag : fTags) {
        form.Number(tag.Group);
        form.Number(tag.Element);
        form.Number(uint8_t(tag.DataType));
        form.Bytes(QByteArray(UnusedBytes, 0));
        form.Count(tag.Data.size());
        form.Number(int32_t(!tag.Children.empty()));
        form.Bytes(tag.DataIn(false));
        form.Count(std::ssize(tag.Children));
        for (const TIEDicomTags& item : tag.Children)
            item.SaveToStream(stream);
    }
}

void TIEDicomTags::LoadFromStream(QIODevice& stream)
{
    TIEFormReader form(stream);
    Load(form, 0);
    PassOnCharacterSet();
}

void TIEDicomTags::Load(TIEFormReader& form, int depth)
{
    if (depth > IEDicomMaxDepth)
        form.Fail();
    const auto version = form.Number<uint8_t>();
    for (int count = version ? form.Count(HeadSize) : 0; count > 0; --count) {
        TIEDicomTag tag = {};
        tag.Group = form.Number<uint16_t>();
        tag.Element = form.Number<uint16_t>();
        tag.DataType = TIEDicomTagType(form.Ordinal(dvLast));
        form.Bytes(UnusedBytes);
        const auto length = form.Number<int32_t>();
        form.Number<int32_t>();
        tag.Data = form.Bytes(std::max(length, 0));
        for (int items = version == 1 ? 0 : version == 2 ? form.Number<uint8_t>() : form.Count(); items > 0; --items)
            tag.Children.emplace_back().Load(form, depth + 1);
        fTags.append(std::move(tag));
    }
}
