#include "imaging/codecs/cameraraw/CrwFile.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/cameraraw/CrwHeap.h"
#include "imaging/codecs/jpeg/JpegCodec.h"
#include "imaging/io/params/ExifValues.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/tiff/TagsHandler.h"
#include "platform/ByteReader.h"

#include <QDateTime>

namespace {

constexpr int64_t GreatestValue = 1 << 20; // bytes of a record that is no picture

bool IsJpeg(const TCrwRecord& record)
{
    return record.Code == 0x2007 || record.Code == 0x2008;
}

QSize SizeOfJpeg(QIODevice& stream, const TCrwRecord& record)
{
    std::atomic<bool> failed = false;
    TProgressRec progress(failed);
    TIEBitmap noPixels;
    TIOParams params;
    params.GetMetaData = false;
    stream.seek(record.Position);
    ReadJpegStream(stream, noPixels, params, progress, true);
    return failed ? QSize() : QSize(params.Width, params.Height);
}

// The embedded JPEG that is smaller, or larger, than all others in both directions. nullptr: there is none.
const TCrwRecord* FindJpeg(QIODevice& stream, const TCrwHeap& heap, bool smallest)
{
    const TCrwRecord* found = nullptr;
    QSize kept;
    for (const TCrwRecord& record : heap.Records) {
        if (!IsJpeg(record))
            continue;
        const QSize size = SizeOfJpeg(stream, record);
        const QSize less = smallest ? size : kept, more = smallest ? kept : size;
        if (!size.isEmpty() && (!found || (less.width() < more.width() && less.height() < more.height()))) {
            found = &record;
            kept = size;
        }
    }
    return found;
}

QByteArray TakeText(TByteReader& data)
{
    QByteArray text;
    while (!data.AtEnd()) {
        const char c = char(data.Byte());
        if (!c)
            break;
        text += c;
    }
    return text;
}

struct TMakerNoteEntry
{
    uint16_t Tag;
    QByteArray Data; // 16-bit values in the file's byte order
};

void TakeRecord(
    int code, const QByteArray& bytes, std::endian order, TIOParams& params, std::vector<TMakerNoteEntry>& makerNote)
{
    TByteReader data(bytes, order);
    switch (code) {
    case 0x0805:
        params.EXIF_ImageDescription = TakeText(data);
        break;
    case 0x080A:
        params.EXIF_Make = TakeText(data);
        params.EXIF_Model = TakeText(data);
        break;
    case 0x080B:
        params.EXIF_Software = TakeText(data);
        break;
    case 0x101C:
        params.EXIF_ISOSpeedRatings[0] = data.Number<uint16_t>();
        break;
    case 0x1029:
        data.Skip(2);
        IESetExifNumber(params, &TIOParams::EXIF_FocalLength, data.Number<uint16_t>() / 32.0);
        break;
    case 0x102A:
        makerNote.push_back({ 4, bytes });
        break;
    case 0x102D:
        makerNote.push_back({ 1, bytes });
        break;
    case 0x180E: // by the camera's clock, which knows no time zone
        if (const uint32_t seconds = data.Number<uint32_t>())
            params.EXIF_DateTime = params.EXIF_DateTimeOriginal = params.EXIF_DateTimeDigitized =
                IEDateTimeToEXIFDate(QDateTime::fromSecsSinceEpoch(seconds, Qt::UTC));
        break;
    case 0x1810:
        params.EXIF_ExifImageWidth = int(data.Number<uint32_t>());
        params.EXIF_ExifImageHeight = int(data.Number<uint32_t>());
        break;
    case 0x1818: // always little-endian
        data.Skip(4);
        IESetExifNumber(params, &TIOParams::EXIF_ShutterSpeedValue, double(data.LE<float>()));
        IESetExifNumber(params, &TIOParams::EXIF_ApertureValue, double(data.LE<float>()));
        break;
    default:
        break;
    }
}

// A directory of 16-bit values as the maker's notes of later cameras have it.
QByteArray BuildMakerNote(const std::vector<TMakerNoteEntry>& entries)
{
    constexpr int EntrySize = 12;
    constexpr uint16_t TypeShort = 3;
    QByteArray directory(2 + EntrySize * qsizetype(entries.size()), '\0'), data;
    IEStoreLE16(directory.data(), uint16_t(entries.size()));
    char* entry = directory.data() + 2;
    for (const auto& [tag, bytes] : entries) {
        IEStoreLE16(entry, tag);
        IEStoreLE16(entry + 2, TypeShort);
        IEStoreLE32(entry + 4, uint32_t(bytes.size() / 2));
        IEStoreLE32(entry + 8, uint32_t(directory.size() + data.size()));
        data += bytes;
        entry += EntrySize;
    }
    return directory + data;
}

} // namespace

void ReadCRWMetadata(QIODevice& stream, TIOParams& params)
{
    TCrwHeap heap;
    if (!heap.Read(stream))
        return;
    std::vector<TMakerNoteEntry> makerNote;
    for (const TCrwRecord& record : heap.Records) {
        if (IsJpeg(record))
            continue;
        stream.seek(record.Position);
        TakeRecord(record.Code, stream.read(std::min(record.Size, GreatestValue)), heap.Order, params, makerNote);
    }
    params.EXIF_Bitmap.reset();
    if (const TCrwRecord* thumbnail = FindJpeg(stream, heap, true)) {
        stream.seek(thumbnail->Position);
        params.EXIF_Bitmap.SetStored(stream.read(thumbnail->Size), 1);
    }
    params.EXIF_MakerNote->Clear();
    if (!makerNote.empty())
        params.EXIF_MakerNote->ReadFromBuffer(BuildMakerNote(makerNote), 0, true);
    params.CheckHasEXIFData();
}

void ExtractJpegFromCRW(TIEBitmap& bitmap, QIODevice& stream)
{
    TCrwHeap heap;
    if (!heap.Read(stream))
        return;
    if (const TCrwRecord* picture = FindJpeg(stream, heap, false)) {
        std::atomic<bool> failed = false;
        TProgressRec progress(failed);
        TIOParams params;
        TIEBitmap loaded;
        stream.seek(picture->Position);
        ReadJpegStream(stream, loaded, params, progress);
        if (!loaded.IsEmpty())
            bitmap.AssignEx(loaded);
    }
}
