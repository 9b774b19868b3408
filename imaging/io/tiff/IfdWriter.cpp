#include "imaging/io/tiff/IfdWriter.h"

#include "imaging/io/streams/StreamHelpers.h"
#include "platform/ByteReader.h"

#include <QIODevice>

#include <cmath>
#include <limits>

namespace {

constexpr int EntrySize = 12;
constexpr int InlineSize = 4;
constexpr int64_t LargestPosition = std::numeric_limits<uint32_t>::max();
constexpr int64_t LargestGap = 8192; // bytes left empty so that a movable block keeps its place

} // namespace

TIEFraction IEToFraction(double value)
{
    constexpr double Largest = std::numeric_limits<int32_t>::max();
    const double z = std::abs(value);
    const int64_t sign = value < 0 ? -1 : 1;
    if (!(z < LargestPosition))
        return { std::isnan(z) ? 0 : sign * LargestPosition, 1 };
    if (z == std::floor(z))
        return { sign * int64_t(z), 1 };
    const double tolerance = std::min(5e-9, z * 1e-9);
    // Continued fraction: every step takes the whole part and goes on with the reciprocal of the rest.
    double numerator = std::floor(z), denominator = 1;
    double lastNumerator = 1, lastDenominator = 0;
    double rest = z - numerator;
    while (std::abs(z - numerator / denominator) > tolerance && rest > 0) {
        const double inverse = 1 / rest;
        const double whole = std::floor(inverse);
        rest = inverse - whole;
        const double nextNumerator = whole * numerator + lastNumerator;
        const double nextDenominator = whole * denominator + lastDenominator;
        if (nextNumerator > Largest || nextDenominator > Largest)
            break;
        lastNumerator = std::exchange(numerator, nextNumerator);
        lastDenominator = std::exchange(denominator, nextDenominator);
    }
    return { sign * int64_t(numerator), int64_t(denominator) };
}

QByteArray IETIFFHeader(std::endian order, uint32_t firstIFD)
{
    constexpr uint16_t Version = 42;
    QByteArray header = order == std::endian::little ? "II" : "MM";
    IEAppend(header, Version, order);
    IEAppend(header, firstIFD, order);
    return header;
}

bool TIETIFFIFDWriter::Has(int tag) const
{
    return std::ranges::find(fItems, tag, &TItem::IdTag) != fItems.end();
}

bool TIETIFFIFDWriter::GetData(int tag, int& type, QByteArray& data) const
{
    const auto item = std::ranges::find(fItems, tag, &TItem::IdTag);
    if (item == fItems.end() || item->SubIFD || item->Moved || item->IsLinked)
        return false;
    type = item->DataType;
    data = item->Data;
    return true;
}

void TIETIFFIFDWriter::Remove(int tag)
{
    std::erase_if(fItems, [=](const TItem& item) { return item.IdTag == tag; });
}

TIETIFFIFDWriter::TItem& TIETIFFIFDWriter::Add(int tag, TIETagType type, size_t count, const QByteArray& data)
{
    TItem item;
    item.IdTag = uint16_t(tag);
    item.DataType = type;
    item.DataNum = uint32_t(count);
    item.Data = data;
    fItems.push_back(std::move(item));
    return fItems.back();
}

template <typename T> void TIETIFFIFDWriter::AddNumbers(int tag, TIETagType type, std::span<const T> values)
{
    QByteArray bytes;
    for (const T value : values)
        IEAppend(bytes, value, fOrder);
    Add(tag, type, values.size(), bytes);
}

void TIETIFFIFDWriter::WriteSingleByte(int tag, int value)
{
    Add(tag, ttByte, 1, QByteArray(1, char(value)));
}

void TIETIFFIFDWriter::WriteSingleUndefined(int tag, int value)
{
    Add(tag, ttUndefined, 1, QByteArray(1, char(value)));
}

void TIETIFFIFDWriter::WriteSingleShort(int tag, int value)
{
    WriteMultiShort(tag, std::span(&value, 1));
}

void TIETIFFIFDWriter::WriteSingleLong(int tag, uint32_t value)
{
    WriteMultiLong(tag, std::span(&value, 1));
}

void TIETIFFIFDWriter::WriteMultiShort(int tag, std::span<const int> values)
{
    AddNumbers(tag, ttShort, std::span<const uint16_t>(std::vector<uint16_t>(values.begin(), values.end())));
}

void TIETIFFIFDWriter::WriteMultiLong(int tag, std::span<const uint32_t> values)
{
    AddNumbers(tag, ttLong, values);
}

void TIETIFFIFDWriter::WriteSingleRational(int tag, double value, TIETagType type)
{
    WriteMultiRational(tag, std::span(&value, 1), type);
}

void TIETIFFIFDWriter::WriteMultiRational(int tag, std::span<const double> values, TIETagType type)
{
    QByteArray bytes;
    for (const double value : values) {
        const TIEFraction fraction = IEToFraction(value);
        IEAppend(bytes, uint32_t(fraction.Numerator), fOrder);
        IEAppend(bytes, uint32_t(fraction.Denominator), fOrder);
    }
    Add(tag, type, values.size(), bytes);
}

void TIETIFFIFDWriter::WriteString(int tag, const QByteArray& text)
{
    if (!text.isEmpty())
        Add(tag, ttAscii, size_t(text.size()) + 1, text + '\0');
}

void TIETIFFIFDWriter::WriteWideString(int tag, const QString& text)
{
    if (text.isEmpty())
        return;
    QByteArray bytes;
    for (const QChar unit : text)
        IEAppend(bytes, unit.unicode(), std::endian::little); // bytes don't follow the file's order
    bytes.append(2, '\0');
    Add(tag, ttByte, size_t(bytes.size()), bytes);
}

void TIETIFFIFDWriter::WriteArrayOfByte(int tag, TIETagType type, const QByteArray& bytes)
{
    if (!bytes.isEmpty())
        Add(tag, type, size_t(bytes.size() / std::max(IETagTypeSize(type), 1)), bytes);
}

bool TIETIFFIFDWriter::WriteStream(
    QIODevice& output, int tag, TIETagType type, QIODevice& input, const TProgressRec& progress)
{
    const int64_t position = IEAlignStreamToWord(output, progress);
    const int64_t size = input.size();
    if (position + size > LargestPosition || !input.seek(0)) {
        progress.AbortUnsupported("TIFF pages of more than 4 GiB");
        return false;
    }
    QByteArray part;
    for (int64_t done = 0; done < size; done += part.size()) {
        part = input.read(std::min<int64_t>(size - done, 1 << 20));
        if (part.isEmpty()) {
            IEAbortWriting(output, progress);
            return false;
        }
        if (!IECheckedWrite(output, part.constData(), part.size(), progress))
            return false;
    }
    AddTag(tag, type, uint32_t(size), uint32_t(position));
    return true;
}

void TIETIFFIFDWriter::WriteLinkedData(int tag, const QByteArray& data)
{
    Add(tag, ttLong, 1, data).IsLinked = true;
}

void TIETIFFIFDWriter::AddTag(int tag, TIETagType type, uint32_t count, uint32_t position)
{
    Add(tag, type, count, {}).Position = position;
}

void TIETIFFIFDWriter::WriteMovable(
    int tag, TIETagType type, const QByteArray& bytes, uint32_t oldPosition, TMoved moved)
{
    if (bytes.isEmpty())
        return;
    TItem& item = Add(tag, type, size_t(bytes.size()), bytes);
    if (bytes.size() > InlineSize) {
        item.OldPosition = oldPosition;
        item.Moved = std::move(moved);
    }
}

void TIETIFFIFDWriter::LeaveMovables()
{
    for (TItem& item : fItems)
        if (item.SubIFD) {
            item.SubIFD->LeaveMovables();
        } else if (std::exchange(item.Moved, {})) {
            item.Position = item.OldPosition;
            item.Data.clear();
        }
}

TIETIFFIFDWriter& TIETIFFIFDWriter::WriteSubIFD(int tag)
{
    TItem& item = Add(tag, ttLong, 1, {});
    item.SubIFD = std::make_unique<TIETIFFIFDWriter>(fOrder);
    return *item.SubIFD;
}

// Appends the item's data at the next even position and notes where it is.
void TIETIFFIFDWriter::Place(TItem& item, uint32_t position, QByteArray& layout) const
{
    if (layout.size() % 2)
        layout.append('\0');
    const auto place = uint32_t(position + layout.size());
    if (item.SubIFD)
        layout.append(item.SubIFD->Layout(place));
    else if (item.Moved)
        layout.append(item.Moved(place));
    else
        layout.append(item.Data);
    item.Position = place;
}

QByteArray TIETIFFIFDWriter::Layout(uint32_t position, uint32_t nextIFD)
{
    std::ranges::stable_sort(fItems, {}, &TItem::IdTag);
    QByteArray layout(2 + Count() * EntrySize + 4, '\0');

    // A movable block takes its old place again, between what comes before and after it.
    const auto movable = std::ranges::find_if(fItems, [](const TItem& item) { return bool(item.Moved); });
    TItem* fixed = movable == fItems.end() ? nullptr : &*movable;
    const auto placeFixed = [&] {
        const int64_t gap = int64_t(fixed->OldPosition) - (position + layout.size());
        if (gap >= 0 && gap <= LargestGap) {
            layout.append(qsizetype(gap), '\0').append(fixed->Data);
            fixed->Position = fixed->OldPosition;
        } else {
            Place(*fixed, position, layout);
        }
        fixed = nullptr;
    };
    for (const bool subdirectories : { false, true })
        for (TItem& item : fItems) {
            if (item.Moved || item.IsInline() || bool(item.SubIFD) != subdirectories)
                continue;
            if (fixed && (subdirectories || position + layout.size() + item.Data.size() + 1 > fixed->OldPosition))
                placeFixed();
            Place(item, position, layout);
        }
    if (fixed)
        placeFixed();

    char* to = layout.data();
    IEStore(to, uint16_t(Count()), fOrder);
    to += 2;
    for (const TItem& item : fItems) {
        IEStore(to, item.IdTag, fOrder);
        IEStore(to + 2, item.DataType, fOrder);
        IEStore(to + 4, item.DataNum, fOrder);
        if (item.IsInline() && !item.Data.isEmpty())
            std::memcpy(to + 8, item.Data.constData(), size_t(item.Data.size()));
        else
            IEStore(to + 8, item.Position, fOrder);
        to += EntrySize;
    }
    IEStore(to, nextIFD, fOrder);
    return layout;
}

uint32_t TIETIFFIFDWriter::WriteTo(QIODevice& output, const TProgressRec& progress, uint32_t nextIFD)
{
    const int64_t position = IEAlignStreamToWord(output, progress);
    if (position <= LargestPosition) {
        const QByteArray layout = Layout(uint32_t(position), nextIFD);
        if (position + layout.size() <= LargestPosition
            && IECheckedWrite(output, layout.constData(), layout.size(), progress))
            return uint32_t(position);
    }
    progress.AbortUnsupported("TIFF pages of more than 4 GiB");
    return 0;
}
