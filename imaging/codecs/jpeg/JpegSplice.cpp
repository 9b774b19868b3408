#include "imaging/codecs/jpeg/JpegSplice.h"

#include "imaging/io/libjpeg/JpegEngine.h"
#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/io/tiff/IfdReader.h"
#include "platform/ByteReader.h"

namespace {

constexpr int TagMakerNote = 37500, TagExifIFD = 34665;
constexpr int TagMPEntries = 0xB002;
constexpr qsizetype EntrySize = 12, EntryValue = 8;

class TSplice
{
public:
    TSplice(const TJpegLayout& file, const std::vector<TJpegChange>& changes)
        : fFile(file)
        , fOld(file.Bytes())
        , fChanges(changes)
    {
        fNew.reserve(Moved(fOld.size()));
        qsizetype from = 0;
        for (const TJpegChange& change : changes) {
            fNew.append(fOld.sliced(from, change.Begin - from)).append(change.Bytes);
            from = change.End;
        }
        fNew.append(fOld.sliced(from));
    }

    QByteArray Result()
    {
        for (const TJpegSegment& segment : fFile.Find(iejmAPP2, QByteArrayView("MPF\0", 4)))
            FollowImages(segment);
        for (const TJpegSegment& segment : fFile.Find(iejmAPP1, "Exif"))
            FollowPreviews(segment);
        FollowTrailers();
        return std::move(fNew);
    }

private:
    // A place within a replaced segment keeps its distance from the beginning.
    qsizetype Moved(qsizetype position) const
    {
        qsizetype moved = position;
        for (const TJpegChange& change : fChanges)
            if (change.End <= position)
                moved += change.Bytes.size() - (change.End - change.Begin);
        return moved;
    }

    // The 32-bit number at `field` is a distance from `base`.
    void Follow(qsizetype field, qsizetype base, std::endian order)
    {
        const qsizetype target = base + IELoad<uint32_t>(fOld.data() + field, order);
        if (target <= fOld.size())
            IEStore(fNew.data() + Moved(field), uint32_t(Moved(target) - Moved(base)), order);
    }

    // The first directory of the TIFF structure that fills a segment from `header` on.
    TIETIFFIFDReader Directory(const TJpegSegment& segment, qsizetype header) const
    {
        TIETIFFIFDReader directory(QByteArray::fromRawData(fOld.data(), segment.End), header);
        uint64_t first = 0;
        if (directory.ReadHeader(first))
            directory.ReadIFD(first);
        return directory;
    }

    // Each image has 16 bytes: attributes, size, offset, dependants. The first is the file's own, with the offset 0.
    void FollowImages(const TJpegSegment& segment)
    {
        const qsizetype header = segment.DataBegin() + 4;
        const TIETIFFIFDReader index = Directory(segment, header);
        const int list = index.FindTAG(TagMPEntries);
        if (list < 0 || !index.HasAllData(list))
            return;
        for (uint64_t i = 0; i < index.GetDataLengthInBytes(list) / 16; ++i) {
            const qsizetype size = header + qsizetype(index.GetDataPos(list) + i * 16) + 4, offset = size + 4;
            if (IELoad<uint32_t>(fOld.data() + offset, index.Order()) != 0)
                Follow(offset, header, index.Order());
            else if (IELoad<uint32_t>(fOld.data() + size, index.Order()) == fFile.ImageEnd())
                Follow(size, 0, index.Order());
        }
    }

    // One maker spoils the first byte, and puts 32 bytes of its own before it. Segments follow, unlike among compressed
    // pixels, to which any other number may lead.
    bool IsPicture(qsizetype position) const
    {
        return std::ranges::any_of(std::array { position + 1, position + 33 }, [this](qsizetype at) {
            return at + 2 < fOld.size() && fOld.sliced(at).startsWith("\xD8\xFF")
                && IEJpegMarkerHasLength(uint8_t(fOld[at + 2]));
        });
    }

    // Where the offsets of an EXIF block and of maker notes count from: the block's header, the note, a header of the
    // note's own, the file.
    std::vector<qsizetype> Bases(const TJpegSegment& segment, qsizetype header) const
    {
        const TIETIFFIFDReader exif = Directory(segment, header).SubIFD(TagExifIFD);
        const int index = exif.FindTAG(TagMakerNote);
        if (index < 0 || !exif.HasAllData(index))
            return { header, 0 };
        const qsizetype note = header + qsizetype(exif.GetDataPos(index));
        return { header, note, note + 10, 0 };
    }

    // Every maker has other tags and directories for it. What they have in common is an entry, one LONG or a run of
    // bytes, that leads to a picture behind the segment.
    void FollowPreviews(const TJpegSegment& segment)
    {
        const qsizetype header = segment.DataBegin() + IEExifHeader.size();
        const std::vector<qsizetype> bases = Bases(segment, header);
        for (qsizetype entry = header; entry + EntrySize <= segment.End; ++entry)
            for (const std::endian order : { std::endian::little, std::endian::big }) {
                const auto type = IELoad<uint16_t>(fOld.data() + entry + 2, order);
                const auto count = qsizetype(IELoad<uint32_t>(fOld.data() + entry + 4, order));
                const bool canPoint = type == ttLong ? count == 1 : type == ttUndefined && count > 4;
                if (!canPoint || !IsStillThere(entry))
                    continue;
                const auto offset = qsizetype(IELoad<uint32_t>(fOld.data() + entry + EntryValue, order));
                const auto base = std::ranges::find_if(
                    bases, [&](qsizetype from) { return from + offset >= segment.End && IsPicture(from + offset); });
                if (base != bases.end())
                    Follow(entry + EntryValue, *base, order);
            }
    }

    bool IsStillThere(qsizetype entry) const
    {
        const qsizetype moved = Moved(entry);
        return moved + EntrySize <= fNew.size()
            && QByteArrayView(fNew).sliced(moved, EntryValue) == fOld.sliced(entry, EntryValue);
    }

    // Other trailers may stand behind an AFCP trailer.
    void FollowTrailers()
    {
        for (qsizetype at = fFile.ImageEnd() - 1; (at = fOld.indexOf("AXS", at + 1)) >= 0;)
            if (at + EntrySize <= fOld.size())
                FollowTrailer(at);
    }

    // It ends with its signature and its own place. There stand 12 bytes with the number of its entries, and these:
    // name, size, place.
    void FollowTrailer(qsizetype footer)
    {
        const std::endian order = fOld[footer + 3] == '!' ? std::endian::big : std::endian::little;
        const auto start = qsizetype(IELoad<uint32_t>(fOld.data() + footer + 4, order));
        if (start < fFile.ImageEnd() || start + EntrySize > footer || fOld.sliced(start, 4) != fOld.sliced(footer, 4))
            return;
        Follow(footer + 4, 0, order);
        const qsizetype count = IELoad<uint16_t>(fOld.data() + start + 6, order);
        for (qsizetype i = 1; i <= count && start + (i + 1) * EntrySize <= footer; ++i)
            Follow(start + i * EntrySize + EntryValue, 0, order);
    }

    const TJpegLayout& fFile;
    const QByteArrayView fOld;
    const std::vector<TJpegChange>& fChanges;
    QByteArray fNew;
};

} // namespace

QByteArray IESpliceJpeg(const TJpegLayout& file, std::vector<TJpegChange> changes)
{
    std::ranges::stable_sort(
        changes, {}, [](const TJpegChange& change) { return std::pair(change.Begin, change.End); });
    return TSplice(file, changes).Result();
}
