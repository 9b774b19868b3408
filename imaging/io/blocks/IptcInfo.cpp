#include "imaging/io/blocks/IptcInfo.h"

#include "platform/ByteReader.h"
#include "platform/TextFile.h"

#include <QIODevice>

#include <algorithm>

namespace {

constexpr uint8_t TagMarker = 0x1C;
constexpr QByteArrayView ResourceBlock("Photoshop 3.0", 13);
constexpr QByteArrayView ResourceHead("8BIM\x04\x04\0\0", 8); // of the IPTC resource, with an empty name
constexpr QByteArrayView RecordVersion("\x1C\x02\0\0\x02\0\x02", 7);

constexpr struct
{
    int Record, Number;
} CharacterSet = { 1, 90 };

bool IsASCII(QByteArrayView text)
{
    return std::ranges::all_of(text, [](char c) { return uint8_t(c) < 128; });
}

// None, or the ISO 2022 name of ASCII or Latin-1: texts of such a list are read right, and so can be recoded.
bool IsWesternSet(const QByteArray& declared)
{
    return declared.isEmpty() || declared == "\x1B(B" || declared.endsWith("\x1B-A") || declared.endsWith("\x1B.A");
}

// The content of the IPTC resource in a block of image resources.
QByteArrayView FindResource(QByteArrayView block)
{
    const qsizetype head = block.indexOf(ResourceHead.first(6));
    if (head < 0)
        return {};
    TByteReader reader(block.sliced(head + 6), std::endian::big);
    const size_t nameLength = reader.Byte();
    reader.Skip(nameLength | 1); // together with its length byte padded to an even size
    const size_t size = reader.Number<uint32_t>();
    return reader.Bytes(std::min(size, reader.Left()));
}

void AppendDataSet(QByteArray& buffer, int record, int dataSet, const QByteArray& value)
{
    char head[9] = { char(TagMarker), char(record), char(dataSet) };
    const auto length = uint32_t(value.size());
    if (length < 32768) {
        IEStoreBE16(head + 3, uint16_t(length));
        buffer.append(head, 5);
    } else {
        // The high bit says that the length has its own length, 4 bytes.
        IEStoreBE16(head + 3, 0x8004);
        IEStoreBE32(head + 5, length);
        buffer.append(head, 9);
    }
    buffer.append(value);
}

} // namespace

void TIEIPTCInfoList::SetRecordNumber(int idx, int recordNumber)
{
    fItems[size_t(idx)].RecordNumber = recordNumber;
    UserChanged = true;
}

void TIEIPTCInfoList::SetDataSet(int idx, int dataSet)
{
    fItems[size_t(idx)].DataSet = dataSet;
    UserChanged = true;
}

int TIEIPTCInfoList::IndexOf(int recordNumber, int dataSet) const
{
    const auto found = std::ranges::find_if(
        fItems, [=](const TItem& item) { return item.RecordNumber == recordNumber && item.DataSet == dataSet; });
    return found == fItems.end() ? -1 : int(found - fItems.begin());
}

QByteArray TIEIPTCInfoList::GetItemData(int idx) const
{
    return idx >= 0 && idx < Count() ? fItems[size_t(idx)].Value : QByteArray();
}

QString TIEIPTCInfoList::StringItem(int idx) const
{
    return IEDecode8Bit(GetItemData(idx));
}

void TIEIPTCInfoList::SetStringItem(int idx, const QString& value)
{
    fItems[size_t(idx)].Value = value.toUtf8();
    fItems[size_t(idx)].IsAsRead = false;
    UserChanged = true;
}

int TIEIPTCInfoList::AddStringItem(int recordNumber, int dataSet, const QString& value)
{
    return AddBufferItem(recordNumber, dataSet, value.toUtf8());
}

int TIEIPTCInfoList::AddBufferItem(int recordNumber, int dataSet, const QByteArray& value)
{
    fItems.push_back({ recordNumber, dataSet, value });
    UserChanged = true;
    return Count() - 1;
}

void TIEIPTCInfoList::InsertStringItem(int idx, int recordNumber, int dataSet, const QString& value)
{
    fItems.insert(fItems.begin() + idx, { recordNumber, dataSet, value.toUtf8() });
    UserChanged = true;
}

void TIEIPTCInfoList::DeleteItem(int idx)
{
    fItems.erase(fItems.begin() + idx);
    UserChanged = true;
}

void TIEIPTCInfoList::DeleteItems(const std::function<bool(int idx)>& isGone)
{
    int idx = 0;
    if (std::erase_if(fItems, [&](const TItem&) { return isGone(idx++); }) > 0)
        UserChanged = true;
}

void TIEIPTCInfoList::Clear()
{
    fItems.clear();
    UserChanged = true;
}

void TIEIPTCInfoList::Assign(const TIEIPTCInfoList& source)
{
    fItems = source.fItems;
    UserChanged = true;
}

QByteArray TIEIPTCInfoList::DataSets() const
{
    return DataSets(true, {});
}

QByteArray TIEIPTCInfoList::DataSets(bool asTheyStand, QByteArrayView version) const
{
    // Without this other programs take new texts for those of some old code page.
    const bool declareUTF8 = IsWesternSet(GetItemData(IndexOf(CharacterSet.Record, CharacterSet.Number)))
        && std::ranges::any_of(
            fItems, [](const TItem& item) { return !item.IsAsRead && item.IsText() && !IsASCII(item.Value); });
    QByteArray buffer;
    if (declareUTF8)
        AppendDataSet(buffer, CharacterSet.Record, CharacterSet.Number, "\x1B%G");
    for (const TItem& item : fItems) {
        if (declareUTF8 && item.RecordNumber == CharacterSet.Record && item.DataSet == CharacterSet.Number)
            continue;
        if (item.RecordNumber > 1)
            buffer.append(std::exchange(version, {}));
        const bool isVersion = item.RecordNumber == 2 && item.DataSet == 0;
        if (item.Value.isEmpty() ? asTheyStand && item.IsAsRead : asTheyStand || !isVersion)
            AppendDataSet(buffer, item.RecordNumber, item.DataSet,
                declareUTF8 && item.IsText() ? IEDecode8Bit(item.Value).toUtf8() : item.Value);
    }
    return buffer.append(version);
}

QByteArray TIEIPTCInfoList::SaveToStandardBuffer(bool writeHeader) const
{
    QByteArray buffer;
    if (fItems.empty())
        return buffer;
    qsizetype start = 0;
    if (writeHeader) {
        buffer.append(ResourceBlock).append('\0').append(ResourceHead).append(4, '\0');
        start = buffer.size();
    }
    const int version = IndexOf(2, 0);
    const bool isWhole =
        !writeHeader && version >= 0 && fItems[size_t(version)].IsAsRead; // a checksum may stand elsewhere
    buffer += DataSets(isWhole, isWhole || writeHeader ? QByteArrayView() : RecordVersion);
    if (writeHeader)
        IEStoreBE32(buffer.data() + start - 4, uint32_t(buffer.size() - start));
    if (buffer.size() % 2)
        buffer.append('\0');
    return buffer;
}

bool TIEIPTCInfoList::LoadFromStandardBuffer(QByteArrayView buffer)
{
    Clear();
    UserChanged = false;
    if (buffer.startsWith(ResourceBlock))
        buffer = FindResource(buffer);
    const qsizetype first = buffer.indexOf(char(TagMarker));
    if (first < 0)
        return false;
    TByteReader reader(buffer.sliced(first), std::endian::big);
    while (reader.Left() > 1 && reader.Data()[reader.Position() + 1] == TagMarker)
        reader.Skip(1);

    while (reader.Left() >= 5 && reader.Byte() == TagMarker) {
        const int record = reader.Byte();
        const int dataSet = reader.Byte();
        uint32_t length = reader.Number<uint16_t>();
        if (length & 0x8000)
            length = reader.Number<uint32_t>();
        const QByteArrayView value = reader.Bytes(length);
        if (reader.Failed())
            break;
        fItems.push_back({ record, dataSet, value.toByteArray(), true });
    }
    return !fItems.empty();
}

bool TIEIPTCInfoList::SaveToStream(QIODevice& stream) const
{
    const auto number = [](int value) {
        char bytes[4];
        IEStoreLE32(bytes, uint32_t(value));
        return QByteArray(bytes, 4);
    };
    QByteArray form = number(0) + number(Count()); // version, count
    for (const TItem& item : fItems)
        form += number(item.RecordNumber) + number(item.DataSet) + number(int(item.Value.size())) + item.Value;
    return stream.write(form) == form.size();
}

bool TIEIPTCInfoList::LoadFromStream(QIODevice& stream)
{
    Clear();
    const QByteArray start = stream.read(8);
    if (start.size() < 8)
        return false;
    for (uint32_t left = IELoadLE32(start.data() + 4); left; --left) {
        const QByteArray head = stream.read(12);
        if (head.size() < 12)
            return false;
        const uint32_t length = IELoadLE32(head.data() + 8);
        if (stream.bytesAvailable() < qint64(length))
            return false;
        const QByteArray value = stream.read(length);
        if (value.size() != qsizetype(length))
            return false;
        AddBufferItem(int(IELoadLE32(head.data())), int(IELoadLE32(head.data() + 4)), value);
    }
    return true;
}
