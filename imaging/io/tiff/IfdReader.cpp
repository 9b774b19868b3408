#include "imaging/io/tiff/IfdReader.h"

#include "imaging/io/streams/FileNotes.h"
#include "imaging/io/tiff/TiffPlaces.h"
#include "platform/ByteReader.h"
#include "platform/Streams.h"

#include <limits>
#include <unordered_set>

namespace {

constexpr int HeaderSize = 8;
constexpr uint16_t BigTIFFVersion = 43;
constexpr int64_t LargestText = 64 << 20;
constexpr int64_t LargestInMemory = 1 << 20; // larger data is handed out as a temporary file

int64_t DecodeItem(const char* from, int type, std::endian order)
{
    switch (IETagTypeSize(type)) {
    case 1:
        return type == ttSByte ? int8_t(*from) : uint8_t(*from);
    case 2:
        return type == ttSShort ? IELoad<int16_t>(from, order) : IELoad<uint16_t>(from, order);
    case 4:
        return type == ttSLong ? IELoad<int32_t>(from, order) : int64_t(IELoad<uint32_t>(from, order));
    case 8:
        if (type == ttRational || type == ttSRational)
            return int64_t(uint64_t(IELoad<uint32_t>(from + 4, order)) << 32 | IELoad<uint32_t>(from, order));
        return IELoad<int64_t>(from, order);
    default:
        return 0;
    }
}

} // namespace

TIETIFFIFDReader::TIETIFFIFDReader(QIODevice& stream, int64_t base)
    : StreamBase(base)
    , fStream(&stream)
    , fSize(stream.size())
{ }

TIETIFFIFDReader::TIETIFFIFDReader(const QByteArray& block, int64_t base)
    : StreamBase(base)
    , fBlock(block)
    , fSize(block.size())
{ }

int64_t TIETIFFIFDReader::BytesFrom(uint64_t offset) const
{
    if (offset > uint64_t(std::numeric_limits<int64_t>::max() - std::max<int64_t>(StreamBase, 0)))
        return 0;
    const int64_t position = StreamBase + int64_t(offset);
    return position < 0 ? 0 : std::max<int64_t>(fSize - position, 0);
}

bool TIETIFFIFDReader::ReadAt(uint64_t offset, void* to, int64_t size) const
{
    if (size > BytesFrom(offset))
        return false;
    const int64_t position = StreamBase + int64_t(offset);
    if (fStream)
        return fStream->seek(position) && fStream->read(static_cast<char*>(to), size) == size;
    std::memcpy(to, fBlock.constData() + position, size_t(size));
    return true;
}

bool TIETIFFIFDReader::ReadHeader(uint64_t& firstIFD)
{
    char header[16];
    if (!ReadAt(0, header, HeaderSize))
        return false;
    const QByteArrayView order(header, 2);
    if (order != QByteArrayView("II") && order != QByteArrayView("MM"))
        return false;
    LittleEndian = order == QByteArrayView("II");
    IsBigTIFF = IELoad<uint16_t>(header + 2, Order()) == BigTIFFVersion;
    if (IsBigTIFF) {
        const bool offsetsHave8Bytes =
            IELoad<uint16_t>(header + 4, Order()) == 8 && IELoad<uint16_t>(header + 6, Order()) == 0;
        if (!offsetsHave8Bytes || !ReadAt(8, &header[8], 8))
            return false;
        firstIFD = IELoad<uint64_t>(header + 8, Order());
    } else {
        firstIFD = IELoad<uint32_t>(header + 4, Order());
    }
    return firstIFD > 0 && BytesFrom(firstIFD) > 0;
}

bool TIETIFFIFDReader::ReadIFD(uint64_t offset)
{
    int count = 0;
    return ReadIFD(0, offset, count);
}

bool TIETIFFIFDReader::ReadNumber(uint64_t offset, int size, uint64_t& number) const
{
    char bytes[8];
    if (!ReadAt(offset, bytes, size))
        return false;
    number = size == 2 ? IELoad<uint16_t>(bytes, Order())
        : size == 4    ? IELoad<uint32_t>(bytes, Order())
                       : IELoad<uint64_t>(bytes, Order());
    return true;
}

std::vector<uint64_t> TIETIFFIFDReader::FindDirectories(uint64_t offset) const
{
    // A file can have very many, which mostly lie close together.
    constexpr int64_t BlockSize = 4096;
    TIETIFFIFDReader block;
    const auto read = [&](uint64_t from, int size, uint64_t& number) {
        if (!fStream)
            return ReadNumber(from, size, number);
        if (block.ReadNumber(from, size, number))
            return true;
        QByteArray bytes(std::min(BytesFrom(from), BlockSize), Qt::Uninitialized);
        if (!ReadAt(from, bytes.data(), bytes.size()))
            return false;
        block = TIETIFFIFDReader(bytes, -int64_t(from));
        block.LittleEndian = LittleEndian;
        return block.ReadNumber(from, size, number);
    };
    std::vector<uint64_t> found;
    std::unordered_set<uint64_t> visited;
    uint64_t count = 0;
    while (visited.insert(offset).second && read(offset, CountSize(), count)) {
        const uint64_t entries = offset + uint64_t(CountSize());
        if (count > 0)
            found.push_back(offset);
        uint64_t next = 0;
        if (count > uint64_t(BytesFrom(entries)) / uint64_t(EntrySize())
            || !read(entries + count * uint64_t(EntrySize()), DataPosSize(), next) || next < HeaderSize)
            break;
        offset = next;
    }
    return found;
}

bool TIETIFFIFDReader::ReadIFD(int imageIndex, uint64_t offset, int& imageCount)
{
    Clear();
    fIncomplete = false;
    const auto find = [&] { return FindDirectories(offset); };
    const auto places = TIEFileNotes::Of(fStream)->Get<TIETIFFPlaces>()->Get(StreamBase, offset, find);
    imageCount = int(places->size());
    uint64_t count = 0;
    if (imageIndex < 0 || imageIndex >= imageCount || !ReadNumber((*places)[size_t(imageIndex)], CountSize(), count))
        return false;
    LoadEntries((*places)[size_t(imageIndex)] + uint64_t(CountSize()), count);
    return true;
}

bool TIETIFFIFDReader::ReadSingleIFD(uint64_t offset, uint64_t& nextIFD)
{
    Clear();
    fIncomplete = false;
    nextIFD = 0;
    uint64_t count = 0;
    if (!ReadNumber(offset, CountSize(), count))
        return false;
    LoadEntries(offset + uint64_t(CountSize()), count);
    if (!fIncomplete)
        ReadNumber(offset + uint64_t(CountSize()) + count * uint64_t(EntrySize()), DataPosSize(), nextIFD);
    return true;
}

void TIETIFFIFDReader::LoadEntries(uint64_t offset, uint64_t count)
{
    const int entrySize = EntrySize();
    const uint64_t there = std::min(count, uint64_t(BytesFrom(offset)) / uint64_t(entrySize));
    fIncomplete = there < count;
    QByteArray bytes(qsizetype(there) * entrySize, Qt::Uninitialized);
    if (!ReadAt(offset, bytes.data(), bytes.size())) {
        fIncomplete = true;
        return;
    }
    fEntries.resize(there);
    const char* from = bytes.constData();
    for (TEntry& entry : fEntries) {
        entry.IdTag = IELoad<uint16_t>(from, Order());
        entry.DataType = IELoad<uint16_t>(from + 2, Order());
        entry.DataNum = IsBigTIFF ? IELoad<uint64_t>(from + 4, Order()) : IELoad<uint32_t>(from + 4, Order());
        std::memcpy(entry.Value, from + entrySize - DataPosSize(), size_t(DataPosSize()));
        from += entrySize;
    }
    // Some may share their data, but where a thousand do, a small file would fill gigabytes.
    uint64_t data = 0;
    for (size_t i = 0; i < fEntries.size(); ++i) {
        if (!IsInline(fEntries[i]))
            data += Items(fEntries[i]) * uint64_t(IETagTypeSize(fEntries[i].DataType));
        if (data > 2 * uint64_t(fSize)) {
            fEntries.resize(i);
            fIncomplete = true;
        }
    }
}

TIETIFFIFDReader TIETIFFIFDReader::SubIFD(int tagID, int64_t index) const
{
    TIETIFFIFDReader sub;
    sub.LittleEndian = LittleEndian;
    sub.IsBigTIFF = IsBigTIFF;
    sub.StreamBase = StreamBase;
    sub.fStream = fStream;
    sub.fBlock = fBlock;
    sub.fSize = fSize;
    if (const auto offset = uint64_t(ReadInteger(tagID, index, 0)))
        sub.ReadIFD(offset);
    return sub;
}

// ---- By index

int TIETIFFIFDReader::FindTAG(int tagID) const
{
    for (size_t i = 0; i < fEntries.size(); ++i)
        if (fEntries[i].IdTag == tagID)
            return int(i);
    return -1;
}

uint64_t TIETIFFIFDReader::GetDataLengthInBytes(int tagIndex) const
{
    const TEntry& entry = fEntries[size_t(tagIndex)];
    const auto size = uint64_t(IETagTypeSize(entry.DataType));
    return size && entry.DataNum > UINT64_MAX / size ? UINT64_MAX : entry.DataNum * size;
}

bool TIETIFFIFDReader::IsInline(const TEntry& entry) const
{
    const auto size = uint64_t(IETagTypeSize(entry.DataType));
    return size == 0 || entry.DataNum <= uint64_t(DataPosSize()) / size;
}

uint64_t TIETIFFIFDReader::DataOffset(const TEntry& entry) const
{
    return IsBigTIFF ? IELoad<uint64_t>(entry.Value, Order()) : IELoad<uint32_t>(entry.Value, Order());
}

uint64_t TIETIFFIFDReader::GetDataPos(int tagIndex) const
{
    return DataOffset(fEntries[size_t(tagIndex)]);
}

uint64_t TIETIFFIFDReader::Items(const TEntry& entry) const
{
    const auto size = uint64_t(IETagTypeSize(entry.DataType));
    if (size == 0)
        return 0;
    return IsInline(entry) ? entry.DataNum : std::min(entry.DataNum, uint64_t(BytesFrom(DataOffset(entry))) / size);
}

bool TIETIFFIFDReader::HasAllData(int tagIndex) const
{
    const TEntry& entry = fEntries[size_t(tagIndex)];
    return IETagTypeSize(entry.DataType) > 0 && Items(entry) == entry.DataNum;
}

QByteArray TIETIFFIFDReader::Bytes(const TEntry& entry, uint64_t first, uint64_t count) const
{
    const uint64_t items = Items(entry);
    if (first >= items)
        return {};
    const auto size = uint64_t(IETagTypeSize(entry.DataType));
    const auto length = qsizetype(std::min(count, items - first) * size);
    if (IsInline(entry))
        return QByteArray(reinterpret_cast<const char*>(entry.Value) + first * size, length);
    QByteArray bytes(length, Qt::Uninitialized);
    if (!ReadAt(DataOffset(entry) + first * size, bytes.data(), length))
        bytes.clear();
    return bytes;
}

int64_t TIETIFFIFDReader::GetItem(int tagIndex, int64_t dataIndex) const
{
    const TEntry& entry = fEntries[size_t(tagIndex)];
    if (dataIndex < 0 || uint64_t(dataIndex) >= Items(entry))
        return 0;
    const auto size = uint64_t(IETagTypeSize(entry.DataType));
    char bytes[8];
    const char* from = reinterpret_cast<const char*>(entry.Value) + uint64_t(dataIndex) * size;
    if (!IsInline(entry)) {
        if (!ReadAt(DataOffset(entry) + uint64_t(dataIndex) * size, bytes, int64_t(size)))
            return 0;
        from = bytes;
    }
    return DecodeItem(from, entry.DataType, Order());
}

QByteArray TIETIFFIFDReader::GetRawData(int tagIndex) const
{
    return Bytes(fEntries[size_t(tagIndex)], 0, UINT64_MAX);
}

// ---- By tag

int64_t TIETIFFIFDReader::ReadInteger(int tagID, int64_t idx, int64_t def) const
{
    const int tag = FindTAG(tagID);
    if (tag < 0)
        return def;
    switch (GetDataType(tag)) {
    case ttRational:
    case ttSRational:
    case ttFloat:
    case ttDouble: {
        const double value = ReadURational(tagID, idx, 0);
        return std::abs(value) < 9e18 ? int64_t(value) : 0;
    }
    default:
        return GetItem(tag, idx);
    }
}

double TIETIFFIFDReader::ReadFraction(int tagID, int64_t idx, double defaultValue, bool isSigned) const
{
    const int tag = FindTAG(tagID);
    if (tag < 0 || idx < 0 || uint64_t(idx) >= Items(fEntries[size_t(tag)]))
        return defaultValue;
    const int64_t item = GetItem(tag, idx);
    const auto numerator = uint32_t(item), denominator = uint32_t(item >> 32);
    double value = double(item);
    switch (GetDataType(tag)) {
    case ttSRational:
        isSigned = true;
        [[fallthrough]];
    case ttRational:
        if (denominator == 0)
            return defaultValue;
        value = isSigned ? double(int32_t(numerator)) / int32_t(denominator) : double(numerator) / denominator;
        break;
    case ttFloat:
        value = double(std::bit_cast<float>(numerator));
        break;
    case ttDouble:
        value = std::bit_cast<double>(item);
        break;
    case ttAscii:
        return defaultValue;
    }
    return std::isfinite(value) ? value : defaultValue;
}

double TIETIFFIFDReader::ReadRational(int tagID, int64_t idx, double defaultValue) const
{
    return ReadFraction(tagID, idx, defaultValue, true);
}

double TIETIFFIFDReader::ReadURational(int tagID, int64_t idx, double defaultValue) const
{
    return ReadFraction(tagID, idx, defaultValue, false);
}

std::vector<int64_t> TIETIFFIFDReader::ReadArrayIntegers(int tagID) const
{
    const int tag = FindTAG(tagID);
    if (tag < 0)
        return {};
    const int type = GetDataType(tag), size = IETagTypeSize(type);
    const QByteArray bytes = GetRawData(tag);
    std::vector<int64_t> values(size ? size_t(bytes.size() / size) : 0);
    for (size_t i = 0; i < values.size(); ++i)
        values[i] = DecodeItem(bytes.constData() + i * size_t(size), type, Order());
    return values;
}

QByteArray TIETIFFIFDReader::ReadRawData(int tagID) const
{
    const int tag = FindTAG(tagID);
    return tag < 0 ? QByteArray() : GetRawData(tag);
}

std::unique_ptr<QIODevice> TIETIFFIFDReader::ReadRawDataAsStream(int tagID) const
{
    const int tag = FindTAG(tagID);
    if (tag < 0)
        return nullptr;
    const TEntry& entry = fEntries[size_t(tag)];
    const auto length = int64_t(Items(entry)) * IETagTypeSize(entry.DataType);
    std::unique_ptr<QIODevice> stream;
    if (length < LargestInMemory) {
        stream = std::make_unique<TIEMemoryStream>();
        stream->write(GetRawData(tag));
    } else {
        stream = std::make_unique<TIETemporaryFileStream>();
        QByteArray part(LargestInMemory, Qt::Uninitialized);
        for (int64_t done = 0; done < length; done += part.size()) {
            part.resize(qsizetype(std::min(length - done, LargestInMemory)));
            if (!ReadAt(DataOffset(entry) + uint64_t(done), part.data(), part.size())
                || stream->write(part) != part.size())
                return nullptr;
        }
    }
    stream->seek(0);
    return stream;
}

QByteArray TIETIFFIFDReader::ReadString(int tagID, bool truncToEZ) const
{
    const int tag = FindTAG(tagID);
    if (tag < 0 || GetDataLengthInBytes(tag) > LargestText)
        return {};
    QByteArray text = GetRawData(tag);
    const qsizetype end = truncToEZ ? text.indexOf('\0') : -1;
    if (end >= 0)
        text.truncate(end);
    return text;
}

QString TIETIFFIFDReader::ReadWideString(int tagID) const
{
    const QByteArray bytes = ReadString(tagID, false);
    QString text(bytes.size() / 2, Qt::Uninitialized);
    for (qsizetype i = 0; i < text.size(); ++i)
        text[i] = QChar(IELoadLE16(bytes.constData() + 2 * i));
    const qsizetype end = text.indexOf(QChar(u'\0'));
    if (end >= 0)
        text.truncate(end);
    return text;
}
