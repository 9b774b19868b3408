#include "imaging/io/metadata/ExifEntries.h"

#include "imaging/io/metadata/ExifTagTables.h"
#include "imaging/io/tiff/IfdReader.h"
#include "imaging/io/tiff/IfdWriter.h"
#include "platform/ByteReader.h"
#include "platform/TextFile.h"

#include <cmath>

namespace {

using TDirectory = TIEExifEntry::TDirectory;

constexpr uint64_t LargestEntry = 32768;

// Between the file's byte order and the one in which a record keeps data; the same again brings it back.
QByteArray InOrder(QByteArray data, int type, std::endian order)
{
    const int size = type == ttRational || type == ttSRational ? 4 : IETagTypeSize(type);
    if (order != std::endian::little && size > 1)
        for (qsizetype i = 0; i + size <= data.size(); i += size)
            std::reverse(data.begin() + i, data.begin() + i + size);
    return data;
}

bool IsText(int type)
{
    return type == ttAscii || type == ttUtf8;
}

bool IsNumeric(int type)
{
    return !IsText(type) && type != ttUndefined;
}

std::vector<double> Numbers(const QByteArray& data, int type)
{
    std::vector<double> numbers;
    for (TByteReader reader(data); !reader.AtEnd();) {
        switch (type) {
        case ttShort:
            numbers.push_back(reader.LE<uint16_t>());
            break;
        case ttSShort:
            numbers.push_back(reader.LE<int16_t>());
            break;
        case ttLong:
            numbers.push_back(reader.LE<uint32_t>());
            break;
        case ttSLong:
            numbers.push_back(reader.LE<int32_t>());
            break;
        case ttRational: {
            const auto numerator = reader.LE<uint32_t>();
            numbers.push_back(numerator / double(reader.LE<uint32_t>()));
            break;
        }
        case ttSRational: {
            const auto numerator = reader.LE<int32_t>();
            numbers.push_back(numerator / double(reader.LE<int32_t>()));
            break;
        }
        case ttFloat:
            numbers.push_back(double(reader.LE<float>()));
            break;
        case ttDouble:
            numbers.push_back(reader.LE<double>());
            break;
        default:
            numbers.push_back(reader.Byte());
        }
    }
    return numbers;
}

bool IsSameNumber(double a, double b)
{
    return std::abs(a - b) <= 1e-8 * std::max(1.0, std::abs(a));
}

QByteArrayView WithoutPadding(QByteArrayView text)
{
    while (text.endsWith('\0'))
        text.chop(1);
    return text;
}

// `data` is what the record's fields give now.
bool MeansTheSame(const TIEExifEntry& entry, int type, const QByteArray& data, bool littleEndian)
{
    if (entry.Directory == TIEExifEntry::Exif && entry.Tag == tagUserComment)
        return IEDecodeUserComment(data, littleEndian).Text == IEDecodeUserComment(entry.Data, littleEndian).Text;
    if (!IsNumeric(type) || !IsNumeric(entry.Type))
        return WithoutPadding(entry.Data) == WithoutPadding(data);
    std::vector<double> then = Numbers(entry.Data, entry.Type);
    const std::vector<double> now = Numbers(data, type);
    if (entry.Directory == TIEExifEntry::GPS) // makers write an unknown place as 0/0, and the fields hold 0
        std::ranges::replace_if(
            then, [](double n) { return !std::isfinite(n); }, 0.0);
    if (then.size() != now.size())
        return false;
    // Of coordinates and times the parts may be divided differently.
    if (entry.Directory == TIEExifEntry::GPS && now.size() == 3)
        return IsSameNumber(then[0] * 3600 + then[1] * 60 + then[2], now[0] * 3600 + now[1] * 60 + now[2]);
    return std::ranges::equal(then, now, IsSameNumber);
}

// Nothing that a field could hold: texts without characters, fractions without a denominator, a speed or a subject's
// area of 0, which is how makers say "unknown".
bool HasNoValue(const TIEExifEntry& entry)
{
    if (entry.Directory == TIEExifEntry::Exif && entry.Tag == tagUserComment)
        return IEDecodeUserComment(entry.Data, true).Text.isEmpty();
    if (IsText(entry.Type))
        return WithoutPadding(entry.Data).isEmpty();
    const bool isExif = entry.Directory == TIEExifEntry::Exif;
    if (isExif && (entry.Tag == tagISOSpeedRatings || entry.Tag == tagSubjectArea))
        return WithoutPadding(entry.Data).isEmpty();
    if (entry.Type != ttRational && entry.Type != ttSRational)
        return false;
    const std::vector<double> numbers = Numbers(entry.Data, entry.Type);
    return std::ranges::none_of(numbers, [](double number) { return std::isfinite(number); });
}

} // namespace

void IEKeepEntries(const TIETIFFIFDReader& ifd, TDirectory directory, TIOEXIFFields& exif, bool onlyOfFields)
{
    for (int i = 0; i < ifd.NumTags(); ++i) {
        const int tag = ifd.GetTag(i), type = ifd.GetDataType(i);
        if (IEIsOwnedElsewhere(directory, tag) || (type >= ttLongOffset && !IsText(type)) || !ifd.HasAllData(i)
            || ifd.GetDataLengthInBytes(i) > LargestEntry || (onlyOfFields && !IEHasExifField(directory, tag)))
            continue;
        QByteArray data = InOrder(ifd.GetRawData(i), type, ifd.Order());
        // Its columns and rows are 16-bit numbers, though its type says bytes.
        if (tag == tagCFAPattern && data.size() >= 4)
            data.replace(0, 4, InOrder(data.first(4), ttShort, ifd.Order()));
        exif.EXIF_Entries.push_back({ directory, uint16_t(tag), uint16_t(type), data });
    }
}

void IERestoreEntries(TIETIFFIFDWriter& ifd, TDirectory directory, const TIOEXIFFields& exif)
{
    for (const TIEExifEntry& entry : exif.EXIF_Entries) {
        if (entry.Directory != directory || entry.Data.isEmpty())
            continue;
        int type = 0;
        QByteArray data;
        const bool isWritten = ifd.GetData(entry.Tag, type, data);
        const bool restore = isWritten
            ? MeansTheSame(entry, type, InOrder(data, type, ifd.Order()), ifd.Order() == std::endian::little)
            : !IEHasExifField(directory, entry.Tag) || HasNoValue(entry);
        if (!restore)
            continue;
        ifd.Remove(entry.Tag);
        ifd.WriteArrayOfByte(entry.Tag, TIETagType(entry.Type), InOrder(entry.Data, entry.Type, ifd.Order()));
    }
}

TIEUserComment IEDecodeUserComment(QByteArrayView value, bool littleEndian)
{
    TIEUserComment comment = { IEUnicodeCommentCode, {} };
    if (value.size() <= IECommentCodeSize)
        return comment;
    const QByteArrayView code = value.first(IECommentCodeSize);
    QByteArrayView text = value.sliced(IECommentCodeSize);
    if (code == IEUnicodeCommentCode) {
        TByteReader reader(text, littleEndian ? std::endian::little : std::endian::big);
        while (const auto unit = reader.Number<uint16_t>())
            comment.Text.append(QChar(unit));
        return comment;
    }
    const bool isKnown = code == IEUndefinedCommentCode || code.startsWith("ASCII") || code.startsWith("JIS");
    if (!isKnown)
        text = value;
    comment.Code = isKnown ? code.toByteArray() : IEUndefinedCommentCode;
    const qsizetype end = text.indexOf('\0');
    comment.Text = IEDecode8Bit(end < 0 ? text : text.first(end));
    return comment;
}
