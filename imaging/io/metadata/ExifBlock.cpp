#include "imaging/io/metadata/ExifBlock.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/metadata/ExifEdit.h"
#include "imaging/io/metadata/ExifEntries.h"
#include "imaging/io/metadata/ExifTagTables.h"
#include "imaging/io/metadata/ExifTags.h"
#include "imaging/io/metadata/ExifThumbnail.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/tiff/IfdReader.h"
#include "imaging/io/tiff/IfdWriter.h"
#include "imaging/io/tiff/TagsHandler.h"
#include "imaging/processing/geometry/Orientation.h"

namespace {

constexpr QByteArrayView TIFFHeader("II\x2A\0\x08\0\0\0", 8);

QByteArray ThumbnailDirectory(const TIOParams& params, const QByteArray& jpeg, uint32_t position)
{
    TIETIFFIFDWriter directory;
    IERestoreEntries(directory, TIEExifEntry::Thumbnail, params);
    IEDescribeThumbnail(directory, uint32_t(jpeg.size()), !directory.Has(tagXResolution));
    directory.WriteLinkedData(tagJPEGData, jpeg);
    return directory.Layout(position);
}

QByteArray BuildBlock(const TIOParams& params, const QByteArray& thumbnail, bool withMakerNote)
{
    TIETIFFIFDWriter page;
    IEWriteEXIFTags(page, params, withMakerNote);
    constexpr auto Position = uint32_t(TIFFHeader.size());
    QByteArray block = TIFFHeader.toByteArray() + page.Layout(Position);
    if (thumbnail.isEmpty())
        return block;
    const auto next = uint32_t(block.size() + block.size() % 2);
    block = TIFFHeader.toByteArray() + page.Layout(Position, next);
    block.resize(next, '\0');
    return block + ThumbnailDirectory(params, thumbnail, next);
}

// The largest entry that no field of the record stands for. False: there is none.
bool DropLargestUnknown(std::vector<TIEExifEntry>& entries)
{
    const auto size = [](const TIEExifEntry& entry) {
        return IEHasExifField(entry.Directory, entry.Tag) ? 0 : entry.Data.size();
    };
    const auto largest = std::ranges::max_element(entries, {}, size);
    if (largest == entries.end() || size(*largest) == 0)
        return false;
    entries.erase(largest);
    return true;
}

QByteArray BuildWithin(const TIOParams& params, qsizetype maximumSize)
{
    for (const bool withThumbnail : { true, false })
        if (const auto edited = IEEditExifBlock(params, maximumSize, withThumbnail))
            return *edited;
    const QByteArray thumbnail = params.EXIF_Bitmap.Stored(params.TIFF_Orientation);
    QByteArray block;
    for (const auto& [withThumbnail, withMakerNote] : { std::pair(true, true), { false, true }, { false, false } }) {
        block = BuildBlock(params, withThumbnail ? thumbnail : QByteArray(), withMakerNote);
        if (block.size() <= maximumSize)
            return block;
    }
    TIOParams reduced;
    IECopyEXIF(params, reduced, false);
    reduced.TIFF_Orientation = params.TIFF_Orientation;
    while (block.size() > maximumSize && DropLargestUnknown(reduced.EXIF_Entries))
        block = BuildBlock(reduced, {}, false);
    return block;
}

void LoadGroup(const TIETIFFIFDReader& page, TIOParams& params)
{
    IEReadEXIFTags(page, params, true);
    params.EXIF_Bitmap = std::make_unique<TIEBitmap>();
}

} // namespace

QByteArray BuildExifBlock(const TIOParams& params, bool writeHeader, qsizetype maximumSize)
{
    const QByteArray header = writeHeader ? IEExifHeader.toByteArray() : QByteArray();
    return header + BuildWithin(params, maximumSize - header.size());
}

bool IELoadEXIFFromBuffer(const QByteArray& buffer, TIOParams& params, bool hasHeader)
{
    if (hasHeader && !IEIsExifData(buffer))
        return false;
    const qsizetype start = hasHeader ? std::min(IEExifHeader.size(), buffer.size()) : 0;
    const QByteArray block(buffer.constData() + start, buffer.size() - start); // the caller's bytes may be borrowed
    TIETIFFIFDReader page(block);
    uint64_t first = 0, second = 0;
    if (!page.ReadHeader(first) || !page.ReadSingleIFD(first, second))
        return false;
    LoadGroup(page, params);
    params.EXIF_Block = block;
    if (second >= uint64_t(TIFFHeader.size()) && second != first && page.ReadSingleIFD(second, first)
        && IEReadThumbnail(page, params.EXIF_Bitmap, params.TIFF_Orientation))
        IEKeepEntries(page, TIEExifEntry::Thumbnail, params);
    return true;
}

bool IELoadEXIFFromTIFFStream(QIODevice& stream, TIOParams& params, bool readXMP)
{
    const qint64 start = stream.pos();
    TIETIFFIFDReader page(stream, start);
    uint64_t first = 0;
    const bool loaded = page.ReadHeader(first) && page.ReadIFD(first);
    if (loaded) {
        LoadGroup(page, params);
        std::erase_if(params.EXIF_Entries, [](const TIEExifEntry& entry) {
            return entry.Directory == TIEExifEntry::Image && IEDescribesRawData(entry.Tag);
        });
        if (readXMP)
            params.SetXMP_Info(page.ReadString(tagXMPPacket));
        TIEThumbnail images[2];
        for (int i = 0; i < 2; ++i) {
            int count = 0;
            if (!page.ReadIFD(i, first, count) || !IEReadThumbnail(page, images[i], params.TIFF_Orientation)
                || images[i]->IsEmpty() || images[i]->IsBlank())
                images[i].reset();
        }
        const bool useSecond = !images[0] || (images[1] && images[1]->Width() < images[0]->Width());
        if (images[useSecond])
            params.EXIF_Bitmap = std::move(images[useSecond]);
    }
    stream.seek(start);
    return loaded;
}

bool IEIsExifData(QByteArrayView markerData)
{
    return markerData.startsWith(IEExifHeader.first(5)) || markerData == IEExifHeader.first(4);
}

bool IEIsExifContinuation(QByteArrayView markerData)
{
    const QByteArrayView block = markerData.sliced(std::min(markerData.size(), IEExifHeader.size()));
    return markerData.startsWith(IEExifHeader) && !block.startsWith("II") && !block.startsWith("MM");
}

void IECopyEXIF(const TIOParams& source, TIOParams& dest, bool copyBitmap)
{
    if (&source == &dest)
        return;
    static_cast<TIOEXIFFields&>(dest) = source;
    dest.EXIF_MakerNote->Assign(*source.EXIF_MakerNote);
    if (dest.EXIF_Orientation)
        dest.TIFF_Orientation = dest.EXIF_Orientation;
    if (!copyBitmap)
        return;
    dest.EXIF_Bitmap = source.EXIF_Bitmap;
}
