#include "imaging/io/tiff/TagsHandler.h"

#include "platform/ByteReader.h"

#include <optional>

namespace {

enum TNoteBase : uint8_t {
    nbAbsolute, // offsets count from the enclosing TIFF header
    nbNote, // from the note's first byte
    nbHeader // from a TIFF header of the note's own
};
enum TNoteOrder : uint8_t { noEnclosing, noLittleEndian, noBigEndian };

struct TMakerLayout
{
    QByteArrayView Signature;
    TNoteBase Base;
    TNoteOrder Order;
    bool HasIFDOffset = false; // a 32-bit offset of the directory follows the signature
};

template <size_t N> constexpr QByteArrayView Bytes(const char (&text)[N])
{
    return QByteArrayView(text, N - 1);
}

const TMakerLayout KnownMakers[] = {
    { Bytes("SONY CAM \0\0\0"), nbAbsolute, noEnclosing },
    { Bytes("SONY DSC \0\0\0"), nbAbsolute, noEnclosing },
    { Bytes("Nikon\0\x02\x10\0\0"), nbHeader, noEnclosing },
    { Bytes("Nikon\0\x02\x11\0\0"), nbHeader, noEnclosing },
    { Bytes("Nikon\0\x02\0\0\0"), nbHeader, noEnclosing },
    { Bytes("Nikon\0\x01\0"), nbAbsolute, noEnclosing },
    { Bytes("QVC\0\0\0"), nbAbsolute, noBigEndian },
    { Bytes("EPSON\0\x01\0"), nbAbsolute, noEnclosing },
    { Bytes("Panasonic\0\0\0"), nbAbsolute, noEnclosing },
    { Bytes("FUJIFILM"), nbNote, noLittleEndian, true },
    { Bytes("LEICA\0\0\0"), nbNote, noEnclosing },
    { Bytes("OLYMP\0\x02\0"), nbAbsolute, noEnclosing },
    { Bytes(""), nbAbsolute, noEnclosing },
};

const TMakerLayout& FindLayout(const QByteArray& note)
{
    return *std::ranges::find_if(
        KnownMakers, [&](const TMakerLayout& maker) { return note.startsWith(maker.Signature); });
}

constexpr int MaxEntries = 256;
constexpr qsizetype FooterSize = 8;

bool HoldsDirectory(const QByteArray& note, uint64_t directory, std::endian order)
{
    TByteReader reader(note, order);
    reader.Seek(directory);
    const auto count = reader.Number<uint16_t>();
    return !reader.Failed() && count > 0 && count <= MaxEntries && size_t(count) * 12 <= reader.Left();
}

// Some notes end with a TIFF header that tells the place for which the offsets were made.
std::optional<uint32_t> PlaceInFooter(const QByteArray& note)
{
    const QByteArrayView footer = QByteArrayView(note).last(std::min(note.size(), FooterSize));
    for (const auto& [header, order] :
        { std::pair(Bytes("II\x2A\0"), std::endian::little), { Bytes("MM\0\x2A"), std::endian::big } })
        if (footer.size() == FooterSize && footer.startsWith(header))
            return IELoad<uint32_t>(footer.data() + 4, order);
    return {};
}

} // namespace

void TIETagsHandler::ReadFromBufferUnparse(const QByteArray& note, uint32_t position)
{
    Clear();
    fUnparsedData = note;
    fPosition = position;
}

bool TIETagsHandler::ReadFromBuffer(const QByteArray& note, uint32_t position, bool littleEndian, bool clearOnFail)
{
    ReadFromBufferUnparse(note, position);
    const TMakerLayout& maker = FindLayout(note);
    const auto afterSignature = uint32_t(maker.Signature.size());

    TIETIFFIFDReader reader(note);
    reader.LittleEndian = maker.Order == noEnclosing ? littleEndian : maker.Order == noLittleEndian;
    uint64_t directory = afterSignature; // from the place that offsets count from
    if (maker.Base == nbHeader) {
        reader.StreamBase = afterSignature;
        if (!reader.ReadHeader(directory))
            directory = UINT32_MAX;
    } else if (maker.HasIFDOffset) {
        char offset[4];
        directory = reader.ReadAt(afterSignature, offset, 4) ? IELoad<uint32_t>(offset, reader.Order()) : UINT32_MAX;
    } else if (maker.Base == nbAbsolute) {
        reader.StreamBase = -int64_t(position);
        directory += position;
    }

    const auto place = uint64_t(reader.StreamBase + int64_t(directory));
    // Programs that change the byte order of a file leave the note in its own.
    if (maker.Order == noEnclosing && maker.Base != nbHeader && !HoldsDirectory(note, place, reader.Order()))
        reader.LittleEndian = !reader.LittleEndian;
    if (!reader.IsBigTIFF && HoldsDirectory(note, place, reader.Order()) && reader.ReadIFD(directory)) {
        fAbsolute = maker.Base == nbAbsolute;
        fDirectory = uint32_t(place);
        fIFD = std::move(reader);
        if (const auto place = PlaceInFooter(note); place && !HoldsItsValues())
            fIFD.StreamBase = -int64_t(*place);
        return true;
    }
    if (clearOnFail)
        Clear();
    return false;
}

void TIETagsHandler::SetBytes(const QByteArray& note)
{
    if (IsDecoded())
        std::ignore = ReadFromBuffer(QByteArray(note), fPosition, fIFD.LittleEndian);
    else
        fUnparsedData = note;
}

// Else the note was moved, and its offsets stayed as they were.
bool TIETagsHandler::HoldsItsValues() const
{
    const int64_t firstValue = fDirectory + 2 + fIFD.NumTags() * 12;
    for (int i = 0; fAbsolute && i < fIFD.NumTags(); ++i)
        if (fIFD.GetDataLengthInBytes(i) > 4
            && (!fIFD.HasAllData(i) || fIFD.StreamBase + int64_t(fIFD.GetDataPos(i)) < firstValue))
            return false;
    return true;
}

void TIETagsHandler::SetValue(int tag, const QByteArray& value)
{
    const int i = fIFD.FindTAG(tag);
    const bool isInline = value.size() <= 4;
    if (i < 0 || !fIFD.HasAllData(i) || qsizetype(fIFD.GetDataLengthInBytes(i)) != value.size()
        || (!isInline && !HoldsItsValues()))
        return;
    const qsizetype place =
        isInline ? qsizetype(fDirectory) + 2 + i * 12 + 8 : qsizetype(fIFD.StreamBase + int64_t(fIFD.GetDataPos(i)));
    SetBytes(QByteArray(fUnparsedData).replace(place, value.size(), value));
}

QByteArray TIETagsHandler::WriteToBuffer(uint32_t position) const
{
    if (fUnparsedData.size() > MaxLength)
        return {};
    QByteArray note = fUnparsedData;
    if (!fAbsolute || position == fPosition)
        return note;
    const auto madeFor = uint32_t(-fIFD.StreamBase);
    for (int i = 0; i < fIFD.NumTags(); ++i) {
        const bool pointsIntoNote = fIFD.GetDataLengthInBytes(i) > 4 && fIFD.HasAllData(i);
        if (!pointsIntoNote)
            continue;
        char* value = note.data() + fDirectory + 2 + i * 12 + 8;
        IEStore(value, uint32_t(fIFD.GetDataPos(i)) - madeFor + position, fIFD.Order());
    }
    if (PlaceInFooter(note) == madeFor) {
        char* const footer = note.data() + note.size() - FooterSize;
        IEStore(footer + 4, position, *footer == 'I' ? std::endian::little : std::endian::big);
    }
    return note;
}
