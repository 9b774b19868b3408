// Collects the entries of one directory of TIFF structured data, with their values and sub-directories, and lays them
// out for the place where they are going to stand.
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/io/tiff/TiffTypes.h"

#include <QByteArray>
#include <QString>

#include <bit>
#include <functional>
#include <memory>
#include <span>
#include <vector>

class TIETIFFIFDWriter
{
public:
    explicit TIETIFFIFDWriter(std::endian order = std::endian::little)
        : fOrder(order)
    { }

    int Count() const { return int(fItems.size()); }
    bool Has(int tag) const;
    bool GetData(int tag, int& type, QByteArray& data) const; // false also for what isn't plain data
    void Remove(int tag);
    std::endian Order() const { return fOrder; }

    // ---- Numbers
    void WriteSingleByte(int tag, int value);
    void WriteSingleShort(int tag, int value);
    void WriteSingleLong(int tag, uint32_t value);
    void WriteSingleUndefined(int tag, int value); // one byte
    void WriteMultiShort(int tag, std::span<const int> values);
    void WriteMultiLong(int tag, std::span<const uint32_t> values);
    void WriteSingleRational(int tag, double value, TIETagType type = ttRational);
    void WriteMultiRational(int tag, std::span<const double> values, TIETagType type = ttRational);

    // ---- Texts. An empty text writes no entry.
    void WriteString(int tag, const QByteArray& text);
    void WriteWideString(int tag, const QString& text); // UTF-16 in bytes

    // ---- Blocks of bytes, stored as they are. An empty one writes no entry.
    void WriteArrayOfByte(int tag, TIETagType type, const QByteArray& bytes);
    // A LONG with the place of the data.
    void WriteLinkedData(int tag, const QByteArray& data);
    // Copies the stream to the end of the output at once, for data too large to keep.
    bool WriteStream(QIODevice& output, int tag, TIETagType type, QIODevice& input, const TProgressRec& progress);
    // Data that the caller has written at `position`.
    void AddTag(int tag, TIETagType type, uint32_t count, uint32_t position);
    // A block with offsets in it, which came from `oldPosition`: it goes there again when nothing is in the way, else
    // `moved` tells its bytes for another position.
    using TMoved = std::function<QByteArray(uint32_t position)>;
    void WriteMovable(int tag, TIETagType type, const QByteArray& bytes, uint32_t oldPosition, TMoved moved);
    void LeaveMovables(); // the caller has put them at their old positions, those of sub-directories too

    // The directory that the tag points to; it follows the data of this one.
    TIETIFFIFDWriter& WriteSubIFD(int tag);

    // The directory with everything that belongs to it, for an even position. Entries are sorted by tag.
    QByteArray Layout(uint32_t position, uint32_t nextIFD = 0);
    // At the end of the output. The directory's position, or 0 after an error: `progress` is then aborted.
    uint32_t WriteTo(QIODevice& output, const TProgressRec& progress, uint32_t nextIFD = 0);

private:
    struct TItem
    {
        uint16_t IdTag;
        uint16_t DataType;
        uint32_t DataNum;
        QByteArray Data; // in the file's byte order
        uint32_t Position = 0; // of the data, where it isn't in the entry
        std::unique_ptr<TIETIFFIFDWriter> SubIFD;
        TMoved Moved;
        uint32_t OldPosition = 0; // of a movable block
        bool IsLinked = false; // the entry holds the place of the data, whatever its size
        bool IsInline() const { return !IsLinked && !SubIFD && Data.size() <= 4; }
    };

    TItem& Add(int tag, TIETagType type, size_t count, const QByteArray& data);
    template <typename T> void AddNumbers(int tag, TIETagType type, std::span<const T> values);
    void Place(TItem& item, uint32_t position, QByteArray& layout) const;

    std::endian fOrder;
    std::vector<TItem> fItems;
};

QByteArray IETIFFHeader(std::endian order, uint32_t firstIFD); // of a file, 8 bytes long

// The simplest fraction within 5e-9 of the value (nearer for small values), or the nearest one of 31-bit numbers.
struct TIEFraction
{
    int64_t Numerator;
    int64_t Denominator;
};
TIEFraction IEToFraction(double value);
