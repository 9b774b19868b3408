#include "imaging/codecs/cameraraw/CrwHeap.h"

#include "imaging/io/streams/BufferedReadStream.h"

#include <QIODevice>

#include <algorithm>

namespace {

constexpr int GreatestDepth = 10;
constexpr int RecordsOfHeap = 256;
constexpr int RecordsOfFile = 4096; // heaps can name each other many times

constexpr int HeapCodes[] = { 0x2800, 0x2807, 0x3000, 0x3002, 0x3003, 0x3004, 0x300A, 0x300B };

class THeapReader
{
public:
    THeapReader(QIODevice& stream, TCrwHeap& heap)
        : fInput(stream)
        , fHeap(heap)
    { }

    bool ReadFile()
    {
        fInput.Seek(0);
        const QByteArray header = fInput.Bytes(14);
        const bool isBigEndian = header.startsWith("MM");
        if ((!isBigEndian && !header.startsWith("II")) || !header.endsWith("HEAPCCDR"))
            return false;
        fHeap.Order = isBigEndian ? std::endian::big : std::endian::little;
        const int64_t start = IELoad<uint32_t>(header.data() + 2, fHeap.Order);
        ReadHeap(start, fInput.Size() - start, 0);
        return true;
    }

private:
    // The table of records stands at the heap's end, behind all data.
    void ReadHeap(int64_t start, int64_t length, int depth)
    {
        if (depth > GreatestDepth || length < 4 || start + length > fInput.Size())
            return;
        fInput.Seek(start + length - 4);
        const int64_t table = start + Number<uint32_t>();
        if (table + 2 > fInput.Size())
            return;
        fInput.Seek(table);
        const int count = std::min<int>(Number<uint16_t>(), RecordsOfHeap);
        for (int i = 0; i < count && fSeen < RecordsOfFile; i++, fSeen++) {
            const int64_t position = table + 2 + 10 * i;
            fInput.Seek(position);
            const int tag = Number<uint16_t>();
            const int64_t size = Number<uint32_t>(), offset = Number<uint32_t>();
            const bool isInside = tag >> 14 == 1; // the data is in the record itself, behind the tag
            const TCrwRecord record = isInside ? TCrwRecord { tag & 0x3FFF, position + 2, 8 }
                                               : TCrwRecord { tag & 0x3FFF, start + offset, size };
            if (record.Position >= fInput.Size())
                return;
            if (std::ranges::find(HeapCodes, record.Code) != std::end(HeapCodes))
                ReadHeap(record.Position, record.Size, depth + 1);
            else
                fHeap.Records.push_back(record);
        }
    }

    template <typename T> T Number() { return fInput.Number<T>(fHeap.Order); }

    TIEBufferedReadStream fInput;
    TCrwHeap& fHeap;
    int fSeen = 0;
};

} // namespace

bool TCrwHeap::Read(QIODevice& stream)
{
    return THeapReader(stream, *this).ReadFile();
}
