#include "imaging/documents/dicom/DicomDataSet.h"

#include "imaging/io/dicom/DicomDictionary.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/io/streams/BufferedReadStream.h"

#include <QScopedValueRollback>

namespace {

constexpr int BufferSize = 65536;
constexpr int MostElements = 4'000'000; // each takes ten times its bytes in memory
constexpr int HeadSize = 8;
constexpr char ItemTag[] = "\xFE\xFF\x00\xE0";
constexpr char BigEndianSyntax[] = "1.2.840.10008.1.2.2";

struct THead
{
    uint32_t Key = 0;
    TIEDicomTagType Type = dvUN;
    uint32_t Length = 0;
    std::endian Order = std::endian::little;
    bool HoldsImplicit = false; // it came as UN: the value is implicit and little-endian whatever the file is

    uint16_t Group() const { return uint16_t(Key >> 16); }
    uint16_t Element() const { return uint16_t(Key); }
    bool IsUndefined() const { return Length == DicomUndefinedLength; }
};

class TDataSetReader
{
public:
    TDataSetReader(QIODevice& stream, int64_t start, TDicomLayout& layout)
        : fInput(stream, BufferSize)
        , fStart(start)
        , fLayout(layout)
    { }

    void ReadTopLevel(TIEDicomTags& tags)
    {
        // Without group 0002 a data set begins with group 0008, which tells its byte order.
        if (const QByteArray first = Peek(6); fLayout.Implicit && first.startsWith(QByteArrayView("\0\x08", 2))
            && IEDicomVRFromString(first.mid(4)) != dvUnknown)
            TakeTransferSyntax(BigEndianSyntax);
        while (fInput.Left() >= HeadSize && fElements <= MostElements) {
            fLayout.LastTagPos = fInput.Position() - fStart;
            const THead head = ReadHead(fInput.Size());
            if (head.Group() != 0x0002 && fLayout.IsDeflated())
                return;
            if (head.Key == 0 && head.Length == 0) { // zeros: no element
                fLayout.IsDamaged = true;
                return;
            }
            if (head.Group() == 0xFFFE)
                continue;
            fLayout.ImplicitElements = fWasImplicit;
            const bool isImage = NotePixelData(head, true);
            if (!isImage || IEIOSettings().DICOMKeepMainImageTag)
                ReadValue(head, fInput.Size(), tags, 0);
            if (isImage)
                return;
            if (head.Key == dkTransferSyntax)
                TakeTransferSyntax(tags.GetTagString(tags.Count() - 1).trimmed().toLatin1());
        }
    }

private:
    void TakeTransferSyntax(const QByteArray& uid)
    {
        fLayout.TransferSyntax = uid;
        fLayout.LittleEndian = uid != BigEndianSyntax;
        fOrder = fLayout.LittleEndian ? std::endian::little : std::endian::big;
        fExpectsImplicit = uid == "1.2.840.10008.1.2";
    }

    QByteArray Peek(int count)
    {
        const QByteArray bytes = fInput.Bytes(count);
        fInput.Skip(-bytes.size());
        return bytes;
    }

    THead ReadHead(int64_t limit)
    {
        uint8_t bytes[HeadSize] = {};
        fInput.Read(bytes, HeadSize);
        // Earlier versions wrote the items of big-endian files little-endian.
        const uint16_t rawGroup = IELoadLE16(bytes);
        THead head;
        head.Order = rawGroup == 0x0002 || rawGroup == 0xFFFE ? std::endian::little : fOrder;
        head.Key = uint32_t(IELoad<uint16_t>(bytes, head.Order)) << 16 | IELoad<uint16_t>(bytes + 2, head.Order);
        head.Length = IELoad<uint32_t>(bytes + 4, head.Order);
        if (head.Group() == 0xFFFE)
            return head;

        const TIEDicomTagType named = IEDicomVRFromString({ bytes + 4, 2 });
        const auto shortLength = IELoad<uint16_t>(bytes + 6, head.Order);
        fWasImplicit = named == dvUnknown ? head.Group() != 0x0002 || head.Length < 0x10000
                                          : SpellsTypeByChance(head, named, limit);
        if (!fWasImplicit) {
            const bool isOldUR = named == dvUR && shortLength != 0;
            head.Length = IEDicomHasLongLength(named) && !isOldUR ? fInput.Number<uint32_t>(head.Order) : shortLength;
        }
        head.HoldsImplicit = !fWasImplicit && named == dvUN;
        head.Type = fWasImplicit || named == dvUN || named == dvUnknown ? AssumedType(head) : named;
        return head;
    }

    // The length of an implicit element can begin with two letters.
    bool SpellsTypeByChance(const THead& head, TIEDicomTagType named, int64_t limit) const
    {
        const bool canBeLength = head.Length % 2 == 0 && head.Length <= limit - fInput.Position();
        return fExpectsImplicit && fWasImplicit && head.Group() != 0x0002 && canBeLength
            && (head.Length < 0x10000 || named != IEDicomTagVR(head.Group(), head.Element()));
    }

    TIEDicomTagType AssumedType(const THead& head) const
    {
        if (head.IsUndefined() && head.Key != dkPixelData)
            return dvSQ;
        if (head.Element() == 0)
            return dvUL; // the length of a group
        const TIEDicomTagInfo* info = IEFindDicomTagInfo(head.Group(), head.Element());
        if (info)
            return info->VR != dvUSorSS ? info->VR : fIsSigned ? dvSS : dvUS;
        const bool isPrivateCreator = head.Group() % 2 && head.Element() >= 0x10 && head.Element() <= 0xFF;
        return isPrivateCreator ? dvLO : dvUN;
    }

    // True for the main image.
    bool NotePixelData(const THead& head, bool isTopLevel)
    {
        if (head.Key != dkPixelData && head.Key != dkFloatPixelData && head.Key != dkDoublePixelData)
            return false;
        const int64_t position = fInput.Position() - fStart;
        const int64_t length = std::min<int64_t>(head.IsUndefined() ? INT64_MAX : head.Length, fInput.Left());
        if (const QByteArray first = Peek(10); first.startsWith("\xFF\xD8\xFF\xE0") && first.endsWith("JFIF")) {
            fLayout.ThumbPos = position;
            fLayout.ThumbLength = length;
            return false;
        }
        if (isTopLevel) {
            fLayout.ImagePos = position;
            fLayout.ImageLength = length;
            fLayout.ImageKey = head.Key;
            fLayout.ImageType = head.Type;
        }
        return isTopLevel;
    }

    void ReadValue(const THead& head, int64_t limit, TIEDicomTags& list, int depth)
    {
        const int64_t left = limit - fInput.Position();
        const bool fits = head.IsUndefined() ? head.Type == dvSQ || head.Key == dkPixelData : head.Length <= left;
        TIEDicomTag tag = { head.Group(), head.Element(), head.Type, {}, {}, false };
        if (++fElements > MostElements || !fits || (head.Type == dvSQ && depth >= IEDicomMaxDepth)) {
            fLayout.IsDamaged = true; // behind an item of known length the file goes on
            fInput.Seek(limit);
        } else if (head.Type == dvSQ) {
            tag.Children = ReadItems(head, head.IsUndefined() ? limit : fInput.Position() + head.Length, depth + 1);
        } else {
            tag.Data = fInput.Bytes(head.IsUndefined() ? LengthOfFragments(limit) : head.Length);
            tag.BigEndian = head.Order == std::endian::big && !head.HoldsImplicit;
            if (tag.BigEndian && IEDicomIsNumeric(head.Type) && head.Type != dvFL && head.Type != dvFD) {
                tag.Data = tag.DataIn(false);
                tag.BigEndian = false;
            }
            if (head.Key == 0x0028'0103 && depth == 0)
                fIsSigned = tag.Data.startsWith('\1');
        }
        list.Insert(std::move(tag), false);
    }

    int64_t LengthOfFragments(int64_t limit)
    {
        const int64_t start = fInput.Position();
        while (fInput.Position() + HeadSize <= limit) {
            const bool isItem = fInput.Bytes(4) == QByteArrayView(ItemTag, 4);
            const auto length = fInput.LE<uint32_t>();
            if (!isItem)
                break;
            fInput.Skip(length);
        }
        const int64_t length = fInput.Position() - start;
        fInput.Seek(start);
        return length;
    }

    TIEDicomItems ReadItems(const THead& sequence, int64_t limit, int depth)
    {
        const QScopedValueRollback order(fOrder, sequence.HoldsImplicit ? std::endian::little : fOrder);
        const QScopedValueRollback expectsImplicit(fExpectsImplicit, fExpectsImplicit || sequence.HoldsImplicit);
        const QScopedValueRollback wasImplicit(fWasImplicit, fWasImplicit || sequence.HoldsImplicit);
        TIEDicomItems items;
        while (fInput.Position() + HeadSize <= limit && fElements <= MostElements) {
            const int64_t position = fInput.Position();
            const THead head = ReadHead(limit);
            if (head.Key == dkItem && ++fElements <= MostElements) {
                items.push_back(ReadItem(head, limit, depth));
            } else if (head.Key != dkItemEnd) {
                if (head.Key != dkSequenceEnd)
                    fInput.Seek(position);
                break;
            }
        }
        if (!sequence.IsUndefined()) {
            fLayout.IsDamaged |= fInput.Position() != limit;
            fInput.Seek(limit);
        }
        fLayout.IsDamaged |= fElements > MostElements;
        return items;
    }

    TIEDicomTags ReadItem(const THead& item, int64_t outerLimit, int depth)
    {
        const int64_t limit = item.IsUndefined() ? outerLimit : std::min(outerLimit, fInput.Position() + item.Length);
        TIEDicomTags list;
        list.Sorted = false;
        while (fInput.Position() + HeadSize <= limit && fElements <= MostElements) {
            const THead head = ReadHead(limit);
            if (head.Group() == 0xFFFE) {
                if (head.Key != dkItemEnd) // which is missing
                    fInput.Skip(-HeadSize);
                break;
            }
            NotePixelData(head, false);
            ReadValue(head, limit, list, depth);
        }
        if (!item.IsUndefined())
            fInput.Seek(limit);
        return list;
    }

    TIEBufferedReadStream fInput;
    const int64_t fStart;
    TDicomLayout& fLayout;
    std::endian fOrder = std::endian::little;
    bool fExpectsImplicit = true;
    bool fWasImplicit = false;
    bool fIsSigned = false;
    int fElements = 0;
};

} // namespace

bool TDicomLayout::IsDeflated() const
{
    return TransferSyntax == "1.2.840.10008.1.2.1.99" || TransferSyntax == "1.2.840.10008.1.2.4.95";
}

void IEReadDicomDataSet(QIODevice& stream, int64_t start, TDicomLayout& layout, TIEDicomTags& tags)
{
    tags.Clear();
    tags.Sorted = false;
    TDataSetReader(stream, start, layout).ReadTopLevel(tags);
    tags.Sort();
}

bool IEIsEncapsulated(const TIEDicomTag& tag)
{
    return tag.Key() == dkPixelData && tag.Data.startsWith(QByteArrayView(ItemTag, 4))
        && tag.Data.endsWith(QByteArrayView("\xFE\xFF\xDD\xE0\0\0\0\0", HeadSize));
}
