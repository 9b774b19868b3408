#include "imaging/codecs/heif/HeifParts.h"

#include "platform/ByteReader.h"

#include <QIODevice>

#include <unordered_map>
#include <vector>

namespace {

constexpr size_t MostParts = 5000; // a picture of a gigapixel has 4,000 tiles
constexpr int MostLevels = 16; // of pictures made of others
constexpr double MostShared = 16; // times the file's size

struct TBox
{
    QByteArrayView Type;
    uint64_t Size = 0; // of its content; up to the end where there is no more
};

TBox ReadHead(TByteReader& boxes)
{
    const uint64_t size = boxes.BE<uint32_t>();
    const QByteArrayView type = boxes.Bytes(4);
    if (size == 0)
        return { type, UINT64_MAX };
    const uint64_t head = size == 1 ? 16 : 8, whole = size == 1 ? boxes.BE<uint64_t>() : size;
    return { type, whole - std::min(whole, head) };
}

template <typename TVisit> void ForEachBox(TByteReader boxes, TVisit visit)
{
    while (!boxes.AtEnd()) {
        const TBox box = ReadHead(boxes);
        visit(box.Type, boxes.Next(size_t(std::min<uint64_t>(box.Size, boxes.Left()))));
    }
}

uint64_t ReadNumber(TByteReader& reader, int size)
{
    uint64_t number = 0;
    for (const char byte : reader.Bytes(size_t(size)))
        number = number << 8 | uint8_t(byte);
    return number;
}

class TParts
{
public:
    void Read(TByteReader meta)
    {
        meta.Skip(4);
        ForEachBox(meta, [this](QByteArrayView type, TByteReader box) {
            const int version = box.Byte();
            box.Skip(3);
            if (type == "iinf") {
                box.Skip(version == 0 ? 2 : 4);
                ForEachBox(box, [this](QByteArrayView, const TByteReader&) { ++fItems; });
            } else if (type == "iref") {
                ForEachBox(box, [&](QByteArrayView kind, TByteReader reference) {
                    ReadReference(kind, reference, version == 0 ? 2 : 4);
                });
            } else if (type == "iloc") {
                ReadPlaces(box, version);
            }
        });
    }

    bool AreFew(int64_t fileSize)
    {
        if (fItems > MostParts || fReferences > MostParts || fBytes > MostShared * double(fileSize))
            return false;
        return std::ranges::all_of(fMadeOf, [this](const auto& picture) {
            const TWork work = WorkFor(picture.first, 0);
            return work.Pictures <= double(MostParts) && work.Levels <= MostLevels;
        });
    }

private:
    struct TWork
    {
        double Pictures = 1; // to be decoded
        int Levels = 0;
    };

    void ReadReference(QByteArrayView kind, TByteReader& reference, int idSize)
    {
        const uint64_t from = ReadNumber(reference, idSize);
        const int count = reference.BE<uint16_t>();
        for (int i = 0; i < count && !reference.AtEnd(); ++i, ++fReferences) {
            const uint64_t to = ReadNumber(reference, idSize);
            if (kind == "dimg")
                fMadeOf[from].push_back(to);
            else if (kind == "auxl") // such as its transparency
                fMadeOf[to].push_back(from);
        }
    }

    void ReadPlaces(TByteReader& box, int version)
    {
        const int sizes = box.Byte(), moreSizes = box.Byte();
        const int extentSize = (sizes >> 4) + (version > 0 ? moreSizes & 15 : 0); // before its length
        const int idSize = version < 2 ? 2 : 4;
        for (uint64_t left = ReadNumber(box, idSize); left > 0 && !box.AtEnd(); --left) {
            box.Skip(size_t(idSize + (version > 0 ? 2 : 0) + 2 + (moreSizes >> 4)));
            for (int extents = box.BE<uint16_t>(); extents > 0 && !box.AtEnd(); --extents) {
                box.Skip(size_t(extentSize));
                fBytes += double(ReadNumber(box, sizes & 15));
            }
        }
    }

    TWork WorkFor(uint64_t picture, int level)
    {
        const auto parts = fMadeOf.find(picture);
        if (parts == fMadeOf.end())
            return {};
        const TWork endless = { 1, MostLevels + 1 };
        const auto known = fWork.find(picture);
        if (known != fWork.end() || level > MostLevels)
            return known != fWork.end() ? known->second : endless;
        fWork[picture] = endless; // if it is a part of itself
        TWork work;
        for (const uint64_t part : parts->second) {
            const TWork more = WorkFor(part, level + 1);
            work.Pictures += more.Pictures;
            work.Levels = std::max(work.Levels, more.Levels + 1);
        }
        return fWork[picture] = work;
    }

    size_t fItems = 0, fReferences = 0;
    double fBytes = 0; // of all items
    std::unordered_map<uint64_t, std::vector<uint64_t>> fMadeOf;
    std::unordered_map<uint64_t, TWork> fWork;
};

} // namespace

bool IEHasFewHeifParts(QIODevice& device)
{
    constexpr int LongestHead = 16;
    const qint64 start = device.pos(), size = device.size() - start;
    TParts parts;
    for (qint64 position = start; device.seek(position);) {
        const QByteArray bytes = device.peek(LongestHead);
        TByteReader head(bytes);
        const TBox box = ReadHead(head);
        const qint64 content = position + qint64(head.Position());
        if (head.Failed() || !device.seek(content))
            break;
        const qint64 length = qint64(std::min(box.Size, uint64_t(start + size - content)));
        if (box.Type == "meta") {
            const QByteArray meta = device.read(length);
            parts.Read(TByteReader(meta));
        }
        position = content + length;
    }
    device.seek(start);
    return parts.AreFew(size);
}
