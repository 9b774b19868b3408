// Small TIFF files of several pages with all that can hang on a page, and what they say in words.
#pragma once

#include "imaging/io/tiff/IfdReader.h"
#include "imaging/io/tiff/IfdWriter.h"
#include "imaging/io/tiff/TagsHandler.h"
#include "platform/ByteReader.h"

#include <map>

struct TTiffLayout
{
    std::endian Order = std::endian::little;
    bool IsBig = false;
};

namespace TiffTags {
enum {
    Width = 256,
    Height = 257,
    BitsPerSample = 258,
    Compression = 259,
    Photometric = 262,
    Description = 270,
    StripOffsets = 273,
    SamplesPerPixel = 277,
    RowsPerStrip = 278,
    StripByteCounts = 279,
    XResolution = 282,
    YResolution = 283,
    ResolutionUnit = 296,
    SubIFDs = 330,
    ExifIFD = 34665,
    GPSIFD = 34853,
    ExposureTime = 33434,
    ExifVersion = 36864,
    MakerNote = 37500,
    InteropIFD = 40965
};
}

// Writes a file from its data to its directories, the other way round than the library does.
class TTiffMaker
{
public:
    explicit TTiffMaker(const TTiffLayout& layout)
        : fLayout(layout)
        , fFile(layout.IsBig ? 16 : 8, '\0')
        , fLink(fFile.size() - OffsetSize())
    {
        fFile.replace(0, 2, layout.Order == std::endian::little ? "II" : "MM");
        IEStore(fFile.data() + 2, uint16_t(layout.IsBig ? 43 : 42), layout.Order);
        if (layout.IsBig)
            IEStore(fFile.data() + 4, uint16_t(8), layout.Order);
    }

    struct TValue
    {
        int Type;
        uint64_t Count;
        QByteArray Data;
        uint64_t Position = 0; // where the data stands already
    };
    using TTags = std::map<int, TValue>;

    TValue Numbers(int type, const std::vector<uint64_t>& numbers) const
    {
        const int size = type == ttRational ? 4 : IETagTypeSize(type);
        QByteArray data;
        for (const uint64_t number : numbers) {
            char bytes[8];
            size == 1       ? IEStore(bytes, uint8_t(number), fLayout.Order)
                : size == 2 ? IEStore(bytes, uint16_t(number), fLayout.Order)
                : size == 4 ? IEStore(bytes, uint32_t(number), fLayout.Order)
                            : IEStore(bytes, number, fLayout.Order);
            data.append(bytes, size);
        }
        return { type, uint64_t(data.size() / IETagTypeSize(type)), data };
    }
    TValue Offsets(const std::vector<uint64_t>& offsets) const { return Numbers(fLayout.IsBig ? 16 : 4, offsets); }
    static TValue Text(const QByteArray& text) { return { ttAscii, uint64_t(text.size() + 1), text + '\0' }; }

    uint64_t PutData(const QByteArray& data)
    {
        fFile.append(fFile.size() % 2, '\0');
        fFile.append(data);
        return uint64_t(fFile.size() - data.size());
    }

    uint64_t PutDirectory(const TTags& tags)
    {
        QByteArray entries;
        for (const auto& [code, value] : tags) {
            QByteArray entry(fLayout.IsBig ? 20 : 12, '\0');
            IEStore(entry.data(), uint16_t(code), fLayout.Order);
            IEStore(entry.data() + 2, uint16_t(value.Type), fLayout.Order);
            StoreOffset(entry.data() + 4, value.Count);
            if (value.Position || value.Data.size() > OffsetSize())
                StoreOffset(
                    entry.data() + entry.size() - OffsetSize(), value.Position ? value.Position : PutData(value.Data));
            else
                entry.replace(entry.size() - OffsetSize(), value.Data.size(), value.Data);
            entries += entry;
        }
        QByteArray count(fLayout.IsBig ? 8 : 2, '\0');
        fLayout.IsBig ? IEStore(count.data(), uint64_t(tags.size()), fLayout.Order)
                      : IEStore(count.data(), uint16_t(tags.size()), fLayout.Order);
        return PutData(count + entries + QByteArray(OffsetSize(), '\0'));
    }

    void PutPage(const TTags& tags)
    {
        const uint64_t directory = PutDirectory(tags);
        StoreOffset(fFile.data() + fLink, directory);
        fLink = fFile.size() - OffsetSize();
    }

    const QByteArray& File() const { return fFile; }
    const TTiffLayout& Layout() const { return fLayout; }

private:
    int OffsetSize() const { return fLayout.IsBig ? 8 : 4; }
    void StoreOffset(char* to, uint64_t offset) const
    {
        fLayout.IsBig ? IEStore(to, offset, fLayout.Order) : IEStore(to, uint32_t(offset), fLayout.Order);
    }

    TTiffLayout fLayout;
    QByteArray fFile;
    qsizetype fLink;
};

// A gray picture of 8 columns, in strips of 2 rows.
inline TTiffMaker::TTags MakeTiffImage(TTiffMaker& maker, const QByteArray& pixels)
{
    std::vector<uint64_t> offsets, lengths;
    for (qsizetype at = 0; at < pixels.size(); at += 16) {
        offsets.push_back(maker.PutData(pixels.sliced(at, 16)));
        lengths.push_back(16);
    }
    const auto number = [&](uint64_t value) { return maker.Numbers(ttShort, { value }); };
    return {
        { TiffTags::Width, number(8) },
        { TiffTags::Height, number(uint64_t(pixels.size() / 8)) },
        { TiffTags::BitsPerSample, number(8) },
        { TiffTags::Compression, number(1) },
        { TiffTags::Photometric, maker.Numbers(ttLong, { 1 }) },
        { TiffTags::SamplesPerPixel, number(1) },
        { TiffTags::RowsPerStrip, number(2) },
        { TiffTags::StripOffsets, maker.Offsets(offsets) },
        { TiffTags::StripByteCounts, maker.Numbers(ttLong, lengths) },
    };
}

inline QByteArray MakeTiff(const TTiffLayout& layout, int pages)
{
    TTiffMaker maker(layout);
    for (int page = 0; page < pages; ++page) {
        const QByteArray number = QByteArray::number(page);
        TTiffMaker::TTags tags = MakeTiffImage(maker, ("pixels of page " + number).leftJustified(48, '.'));
        tags[TiffTags::Description] = maker.Text("This is page " + number);
        tags[TiffTags::XResolution] = maker.Numbers(ttRational, { 300, 1 });
        tags[TiffTags::YResolution] = maker.Numbers(ttRational, { 300, 1 });
        tags[TiffTags::ResolutionUnit] = maker.Numbers(ttShort, { 3 }); // centimetres

        const TTiffMaker::TTags reduced = MakeTiffImage(maker, ("sub-image " + number).leftJustified(16, '.'));
        tags[TiffTags::SubIFDs] = maker.Offsets({ maker.PutDirectory(reduced), maker.PutDirectory(reduced) });

        // A camera's note with offsets that count from the file's header.
        TIETIFFIFDWriter note(layout.Order);
        note.WriteString(2, "noted on page " + number);
        note.WriteSingleShort(3, page);
        const auto notePosition = uint32_t(maker.PutData({}));
        const QByteArray noteData = note.Layout(notePosition);
        maker.PutData(noteData);

        TTiffMaker::TTags exif = {
            { TiffTags::ExposureTime, maker.Numbers(ttRational, { 1, uint64_t(100 + page) }) },
            { TiffTags::ExifVersion, { ttUndefined, 4, "0230" } },
            { TiffTags::MakerNote, { ttUndefined, uint64_t(noteData.size()), {}, notePosition } },
            { 59999, maker.Text("a tag that nobody knows") },
        };
        exif[TiffTags::InteropIFD] = maker.Offsets({ maker.PutDirectory({ { 1, maker.Text("R98") } }) });
        tags[TiffTags::ExifIFD] = maker.Offsets({ maker.PutDirectory(exif) });
        tags[TiffTags::GPSIFD] = maker.Offsets({ maker.PutDirectory({
            { 0, { ttByte, 4, QByteArray("\2\3\0\0", 4) } },
            { 1, maker.Text("N") },
            { 2, maker.Numbers(ttRational, { 47, 1, 30, 1, uint64_t(page), 1 }) },
        }) });
        maker.PutPage(tags);
    }
    return maker.File();
}

// Where an entry of the first page stands.
inline qsizetype FindTiffEntry(const QByteArray& file, int tag)
{
    TIETIFFIFDReader reader(file);
    uint64_t first = 0;
    reader.ReadHeader(first);
    reader.ReadIFD(first);
    return qsizetype(first) + reader.CountSize() + reader.FindTAG(tag) * reader.EntrySize();
}

// Everything that the pages hold, with the data in place of offsets.
inline QByteArray DescribeTiffDirectory(const TIETIFFIFDReader& directory)
{
    QByteArray text;
    for (int i = 0; i < directory.NumTags(); ++i) {
        const int tag = directory.GetTag(i);
        text += QByteArray::number(tag) + ' ';
        if (tag == TiffTags::StripOffsets) {
            const std::vector<int64_t> lengths = directory.ReadArrayIntegers(TiffTags::StripByteCounts);
            size_t strip = 0;
            for (const int64_t offset : directory.ReadArrayIntegers(tag)) {
                QByteArray data(lengths.at(strip++), '\0');
                directory.ReadAt(uint64_t(offset), data.data(), data.size());
                text += data + '|';
            }
        } else if (tag == TiffTags::SubIFDs || tag == TiffTags::ExifIFD || tag == TiffTags::GPSIFD
            || tag == TiffTags::InteropIFD) {
            for (int sub = 0; sub < int(directory.GetDataNum(i)); ++sub)
                text += "{\n" + DescribeTiffDirectory(directory.SubIFD(tag, sub)) + "} ";
        } else if (tag == TiffTags::MakerNote) {
            TIETagsHandler note;
            note.ReadFromBuffer(directory.GetRawData(i), uint32_t(directory.GetDataPos(i)), directory.LittleEndian);
            text += note.GetString(2) + QByteArray::number(note.GetInteger(3));
        } else {
            text += QByteArray::number(directory.GetDataType(i)) + ' ' + directory.GetRawData(i).toPercentEncoding();
        }
        text += '\n';
    }
    return text;
}

inline std::string DescribeTiff(const QByteArray& file, const std::vector<int>& pages = {})
{
    TIETIFFIFDReader reader(file);
    uint64_t first = 0;
    int count = 0;
    if (!reader.ReadHeader(first) || !reader.ReadIFD(0, first, count))
        return "no TIFF";
    QByteArray text;
    for (int i = 0; i < (pages.empty() ? count : int(pages.size())); ++i) {
        reader.ReadIFD(pages.empty() ? i : pages[size_t(i)], first, count);
        text += "---- page\n" + DescribeTiffDirectory(reader);
    }
    return text.toStdString();
}
