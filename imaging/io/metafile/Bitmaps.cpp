#include "imaging/io/metafile/Bitmaps.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "platform/Streams.h"

namespace {

constexpr uint32_t CoreHeaderSize = 12, InfoHeaderSize = 40;
constexpr double CostOfBitmap = 1024;
enum TCoding : uint32_t { Plain = 0, BitFields = 3, Jpeg = 4, Png = 5 };

struct TDibHeader
{
    explicit TDibHeader(QByteArrayView info)
    {
        TByteReader reader(info);
        Size = reader.LE<uint32_t>();
        const bool isCore = Size == CoreHeaderSize;
        Width = isCore ? reader.LE<uint16_t>() : reader.LE<int32_t>();
        Height = isCore ? reader.LE<uint16_t>() : reader.LE<int32_t>();
        reader.Skip(2);
        Depth = reader.LE<uint16_t>();
        if (!isCore) {
            Coding = reader.LE<uint32_t>();
            reader.Skip(12);
            Colors = reader.LE<uint32_t>();
        }
        if (Depth > 0 && Depth <= 8 && (Colors == 0 || Colors > 256))
            Colors = 1 << Depth;
    }

    int64_t Size = 0, Width = 0, Height = 0, Depth = 0, Colors = 0;
    uint32_t Coding = Plain;
};

QImage ImageOfRows(QByteArrayView bits, int64_t width, int64_t height, int64_t rowLength, QImage::Format format,
    const TProgressRec& progress)
{
    if (width < 1 || height < 1 || rowLength < 1 || height > bits.size() / rowLength
        || !IEClaimDecoded(width, height, 32, progress))
        return {};
    QImage image(int(width), int(height), format);
    for (int y = 0; y < image.height(); ++y)
        std::memcpy(
            image.scanLine(y), bits.data() + y * rowLength, size_t(std::min<int64_t>(rowLength, image.bytesPerLine())));
    if (format == QImage::Format_Mono)
        image.setColorTable({ qRgb(0, 0, 0), qRgb(255, 255, 255) });
    return image;
}

QImage PlainRows(const TIEMetaDib& dib, int depth, QImage::Format format, const TProgressRec& progress)
{
    const TDibHeader header(dib.Info);
    if (header.Depth != depth || (header.Coding != Plain && header.Coding != BitFields))
        return {};
    const int64_t rowLength = (header.Width * depth + 31) / 32 * 4;
    return ImageOfRows(dib.Bits, header.Width, std::abs(header.Height), rowLength, format, progress)
        .mirrored(false, header.Height > 0);
}

QByteArray InfoWithColors(const TIEMetaDib& dib, const TIEMetaPalette& palette)
{
    const TDibHeader header(dib.Info);
    if (dib.Usage == TIEMetaDib::Colors || header.Depth > 8 || header.Colors > 256 || header.Size < InfoHeaderSize)
        return dib.Info.toByteArray();
    TByteReader reader(dib.Info);
    QByteArray info = reader.Bytes(size_t(header.Size)).toByteArray();
    for (int i = 0; i < header.Colors; ++i) {
        const int entry = dib.Usage == TIEMetaDib::PaletteEntries ? reader.LE<uint16_t>() : i;
        const int gray = int(i * 255 / std::max<int64_t>(header.Colors - 1, 1));
        info.append(4, 0);
        IEStoreLE32(info.data() + info.size() - 4, palette.value(entry, qRgb(gray, gray, gray)));
    }
    return info;
}

QByteArray BmpFileOf(const QByteArray& info, QByteArrayView bits)
{
    QByteArray file = QByteArray("BM").leftJustified(14, 0) + info;
    IEStoreLE32(file.data() + 10, uint32_t(file.size()));
    return file.append(bits);
}

QImage Decode(QByteArrayView file, int fileType, const TProgressRec& outer, bool keepsAlpha = false)
{
    std::atomic<bool> aborting = false;
    TIEFailure failure;
    TProgressRec progress(aborting);
    progress.Failure = &failure;
    progress.Budget = outer.Budget;
    TIEBlockStream stream(file);
    TIEBitmap bitmap;
    TIOParams params;
    IERunGuarded(
        progress, [&] { IEFileFormatInfoOf(fileType)->ReadFunction(stream, bitmap, params, progress, false); });
    if (failure.Kind == iefkOverBudget || failure.Kind == iefkNoMemory)
        outer.Abort(failure.Reason, failure.Kind);
    if (bitmap.IsEmpty() || !IEClaimDecoded(bitmap.Width(), bitmap.Height(), 32, outer))
        return {};
    if (keepsAlpha)
        return bitmap.ToQImage().copy();
    bitmap.RemoveAlphaChannel();
    const QImage shared = bitmap.ToQImage();
    return shared.format() == QImage::Format_RGB32 ? shared.copy() : shared.convertToFormat(QImage::Format_RGB32);
}

} // namespace

TIEMetaDib TIEMetaDib::Packed(QByteArrayView bytes, uint32_t usage)
{
    const TDibHeader header(bytes);
    const int entrySize = usage == PaletteIndices ? 0
        : usage == PaletteEntries                 ? 2
        : header.Size == CoreHeaderSize           ? 3
                                                  : 4;
    const int masks = header.Coding == BitFields && header.Size == InfoHeaderSize ? 12 : 0;
    const qsizetype infoSize = std::min<int64_t>(header.Size + masks + header.Colors * entrySize, bytes.size());
    return { bytes.first(infoSize), bytes.sliced(infoSize), usage };
}

bool TIEMetaDib::IsBottomUp() const
{
    return TDibHeader(Info).Height > 0;
}

QImage TIEMetaDib::Read(const TIEMetaPalette& palette, const TProgressRec& progress) const
{
    if (Bits.isEmpty() || !IEClaimDecoded(CostOfBitmap, progress))
        return {};
    if (const uint32_t coding = TDibHeader(Info).Coding; coding == Jpeg || coding == Png)
        return Decode(Bits, coding == Jpeg ? ioJPEG : ioPNG, progress);
    return Decode(BmpFileOf(InfoWithColors(*this, palette), Bits), ioBMP, progress);
}

QImage TIEMetaDib::ReadWithAlpha(const TProgressRec& progress) const
{
    QImage image = PlainRows(*this, 32, QImage::Format_ARGB32_Premultiplied, progress);
    for (QRgb& pixel : std::span(reinterpret_cast<QRgb*>(image.bits()), size_t(image.sizeInBytes()) / 4)) {
        const int alpha = qAlpha(pixel); // more of a colour than that would overflow in blending
        pixel =
            qRgba(std::min(qRed(pixel), alpha), std::min(qGreen(pixel), alpha), std::min(qBlue(pixel), alpha), alpha);
    }
    return image;
}

QImage TIEMetaDib::ReadBits(const TProgressRec& progress) const
{
    return PlainRows(*this, 1, QImage::Format_Mono, progress);
}

QImage IEReadEmbeddedImage(QByteArrayView file, const TProgressRec& progress)
{
    if (!IEClaimDecoded(CostOfBitmap, progress))
        return {};
    TIEBlockStream stream(file);
    for (const int fileType : { ioPNG, ioGIF, ioBMP, ioTIFF, ioJPEG })
        if (IEFileFormatInfoOf(fileType)->TryFunction(stream))
            return Decode(file, fileType, progress, true);
    return {};
}

QImage IEReadBitmap16(TByteReader& record, size_t gap, const TProgressRec& progress)
{
    record.Skip(2);
    const int width = record.LE<int16_t>(), height = record.LE<int16_t>();
    record.Skip(3);
    const int depth = record.Byte();
    record.Skip(gap);
    // Other depths would need the palette of the device.
    constexpr std::pair<int, QImage::Format> Formats[] = { { 1, QImage::Format_Mono }, { 16, QImage::Format_RGB16 },
        { 24, QImage::Format_BGR888 }, { 32, QImage::Format_ARGB32 } };
    for (const auto& [bits, format] : Formats)
        if (bits == depth) {
            const QImage image = ImageOfRows(
                record.Bytes(record.Left()), width, height, (width * depth + 15) / 16 * 2, format, progress);
            return depth == 1 ? image : image.convertToFormat(QImage::Format_RGB32);
        }
    return {};
}

QRectF IEFromFirstRow(const QRectF& rect, const TIEMetaDib& dib, const QImage& image)
{
    return dib.IsBottomUp() ? QRectF(rect.x(), image.height() - rect.bottom(), rect.width(), rect.height()) : rect;
}
