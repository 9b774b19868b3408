// The pages of TIFF files as they are taken apart and put together again. Entries keep their data where it is, in the
// file or block that they came from, so that pages of any size can be moved about.
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/io/tiff/IfdReader.h"

#include <QIODevice>

#include <functional>
#include <memory>
#include <vector>

struct TTIFFSource
{
    std::unique_ptr<QIODevice> File; // where the source keeps it open itself
    QIODevice* Stream = nullptr; // nullptr: a block in memory
    TIETIFFIFDReader Data; // places count from the TIFF header
    int Version = 0; // 42: classic, 43: BigTIFF, 444: HD Photo

    std::endian Order() const { return Data.Order(); }
};

struct TTIFFDirectory;

struct TTIFFTag
{
    int Code = 0;
    int Type = 0;
    uint64_t Count = 0;
    std::shared_ptr<const TTIFFSource> Source; // empty: the data is new
    uint64_t Position = 0; // of the data in the source; 0: it stands in Bytes
    uint64_t EntryPosition = 0; // in the source
    QByteArray Bytes; // in the file's byte order
    std::function<QByteArray(uint64_t position)> BytesAt; // for new data with offsets in it
    std::vector<TTIFFDirectory> SubIFDs; // those that the entry points to
    bool IsDamaged = false; // what it points to isn't there, so that it can only stay as it is

    uint64_t Length() const { return Count * uint64_t(IETagTypeSize(Type)); }
    QByteArray Data() const; // in the file's byte order; empty when it can't be read
    std::vector<uint64_t> Numbers(std::endian order) const; // unsigned values of up to 8 bytes
};

struct TTIFFDirectory
{
    std::vector<TTIFFTag> Tags;
    std::shared_ptr<const TTIFFSource> Source; // empty: the directory is new
    uint64_t Position = 0;
    uint64_t NextIFD = 0;
    bool IsChanged = false; // since it was read
    bool IsIncomplete = false; // the file ends within it

    TTIFFTag* Find(int code);
    const TTIFFTag* Find(int code) const { return const_cast<TTIFFDirectory*>(this)->Find(code); }
    void Remove(int code);
};

// Opens what begins at `base`. nullptr when that isn't TIFF.
std::shared_ptr<const TTIFFSource> IEOpenTIFF(QIODevice& stream, int64_t base); // which must outlive the pages
std::shared_ptr<const TTIFFSource> IEOpenTIFF(std::unique_ptr<QIODevice> file);
std::shared_ptr<const TTIFFSource> IEOpenTIFF(const QByteArray& block);

// Empty directories are no pages, but they are links of the chain.
std::vector<TTIFFDirectory> IEReadTIFFPages(
    const std::shared_ptr<const TTIFFSource>& source, bool withEmpty = false, TProgressRec progress = {});

// Turns the values into the other byte order. False for pages whose image data depends on it.
bool IEConvertTIFFPage(TTIFFDirectory& page, std::endian order);

bool IEIsSubIFDTag(int code, int type);

// Tags whose values are places of image data, and the tag that has the lengths.
struct TTIFFImageData
{
    int Offsets;
    int ByteCounts;
};
inline constexpr TTIFFImageData IETIFFImageData[] = {
    { 513, 514 }, // a whole JPEG stream: first, since strips can lie in it
    { 273, 279 },
    { 324, 325 },
    { 48320, 48321 }, // HD Photo
    { 48322, 48323 },
};
const TTIFFImageData* IEFindTIFFImageData(int offsetsTag);
