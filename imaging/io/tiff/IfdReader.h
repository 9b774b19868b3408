// Reads the directories of TIFF structured data: TIFF and camera files, EXIF blocks, maker notes. Values are decoded
// when they are asked for; nothing outside the data is ever read, and what is missing there reads as absent.
#pragma once

#include "imaging/io/tiff/TiffTypes.h"

#include <QByteArray>
#include <QString>

#include <bit>
#include <memory>
#include <vector>

class QIODevice;

class TIETIFFIFDReader
{
public:
    TIETIFFIFDReader() = default;
    // Offsets count from `base`, the place of the TIFF header. The device must outlive the reader, which moves its
    // position; the block is shared, not copied.
    explicit TIETIFFIFDReader(QIODevice& stream, int64_t base = 0);
    explicit TIETIFFIFDReader(const QByteArray& block, int64_t base = 0);

    bool LittleEndian = true;
    bool IsBigTIFF = false;
    int64_t StreamBase = 0;

    // Byte order, layout and the first directory's offset. Any version but that of BigTIFF is read as classic TIFF,
    // since camera files have their own.
    bool ReadHeader(uint64_t& firstIFD);

    // Loads directory `imageIndex` of the chain that begins at `offset`, and counts the chain. Empty directories don't
    // count. False when there is no such directory.
    bool ReadIFD(int imageIndex, uint64_t offset, int& imageCount);
    bool ReadIFD(uint64_t offset);
    // Loads one directory, also an empty one, and goes no further. `nextIFD` is where the chain goes on, 0 at its end.
    bool ReadSingleIFD(uint64_t offset, uint64_t& nextIFD);
    // The directory that a tag of this one points to, with the same data and layout; empty when there is none.
    TIETIFFIFDReader SubIFD(int tagID, int64_t index = 0) const;
    void Clear() { fEntries.clear(); }

    int NumTags() const { return int(fEntries.size()); }
    bool IsIncomplete() const { return fIncomplete; } // the data ends within the directory
    int DataPosSize() const { return IsBigTIFF ? 8 : 4; } // bytes of data that an entry can hold itself
    int CountSize() const { return IsBigTIFF ? 8 : 2; } // bytes of the number of entries
    int EntrySize() const { return IsBigTIFF ? 20 : 12; }
    uint64_t TableSize(uint64_t entries) const // of a directory, with its count and its link
    {
        return uint64_t(CountSize() + DataPosSize()) + entries * uint64_t(EntrySize());
    }

    // ---- By index
    int FindTAG(int tagID) const; // -1: not there
    int GetTag(int tagIndex) const { return fEntries[size_t(tagIndex)].IdTag; }
    int GetDataType(int tagIndex) const { return fEntries[size_t(tagIndex)].DataType; }
    uint64_t GetDataNum(int tagIndex) const { return fEntries[size_t(tagIndex)].DataNum; }
    uint64_t GetDataPos(int tagIndex) const; // offset of the data, or the entry's own bytes as a number
    uint64_t GetDataLengthInBytes(int tagIndex) const; // as the entry says, at most UINT64_MAX
    bool HasAllData(int tagIndex) const; // a known type, and the data lies within the stream
    // Integers extended by their type; of fractions the numerator in the low half and the denominator in the high one.
    int64_t GetItem(int tagIndex, int64_t dataIndex) const;
    QByteArray GetRawData(int tagIndex) const; // bytes as stored

    // ---- By tag. Fractions without a denominator are absent.
    bool Has(int tagID) const { return FindTAG(tagID) >= 0; }
    int64_t ReadInteger(int tagID, int64_t idx, int64_t def) const;
    double ReadRational(int tagID, int64_t idx, double defaultValue) const; // halves taken as signed
    double ReadURational(int tagID, int64_t idx, double defaultValue) const; // as unsigned, unless the type is signed
    std::vector<int64_t> ReadArrayIntegers(int tagID) const;
    QByteArray ReadRawData(int tagID) const;
    // For large data: above 1 MiB the stream is a temporary file. Null when the tag is absent.
    std::unique_ptr<QIODevice> ReadRawDataAsStream(int tagID) const;
    QByteArray ReadString(int tagID, bool truncToEZ = true) const; // cut before the first NUL
    QString ReadWideString(int tagID) const; // UTF-16 in bytes, as the XP tags have it

    // Bytes at an offset from the base. All or nothing.
    bool ReadAt(uint64_t offset, void* to, int64_t size) const;
    int64_t BytesFrom(uint64_t offset) const; // how many follow it
    std::endian Order() const { return LittleEndian ? std::endian::little : std::endian::big; }

private:
    struct TEntry
    {
        uint16_t IdTag;
        uint16_t DataType;
        uint64_t DataNum;
        uint8_t Value[8]; // as stored
    };

    bool ReadNumber(uint64_t offset, int size, uint64_t& number) const;
    std::vector<uint64_t> FindDirectories(uint64_t offset) const; // those of the chain that aren't empty
    void LoadEntries(uint64_t offset, uint64_t count);
    uint64_t Items(const TEntry& entry) const; // those whose bytes are there
    bool IsInline(const TEntry& entry) const;
    uint64_t DataOffset(const TEntry& entry) const;
    QByteArray Bytes(const TEntry& entry, uint64_t first, uint64_t count) const;
    double ReadFraction(int tagID, int64_t idx, double defaultValue, bool isSigned) const;

    QIODevice* fStream = nullptr;
    QByteArray fBlock;
    int64_t fSize = 0;
    std::vector<TEntry> fEntries;
    bool fIncomplete = false;
};
