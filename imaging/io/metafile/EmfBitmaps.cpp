// The records that draw bitmaps. Follows [MS-EMF] 2.3.1.
#include "imaging/io/metafile/Bitmaps.h"
#include "imaging/io/metafile/EmfRecords.h"

namespace {

// Offset and size of its header, then of its bits.
TIEMetaDib ReadDib(TIEEMFReader& record, uint32_t usage)
{
    const auto part = [&] {
        TByteReader bytes = record.From(record.Word());
        return bytes.Bytes(std::min<size_t>(record.Word(), bytes.Left()));
    };
    return { part(), part(), usage };
}

struct TSource
{
    QTransform Transform; // from its logical coordinates to its pixels
    TIEMetaDib Dib;

    explicit TSource(TIEEMFReader& record)
        : Transform(record.Transform())
    {
        record.Skip(4); // its background colour
        Dib = ReadDib(record, record.Word());
    }
    QImage Read(const TIEMetaDevice& device) const { return Dib.Read(device.State.Palette, device.Surface.Progress()); }
    QRectF Pixels(const QRectF& rect) const
    {
        return Transform.isInvertible() ? QRectF(Transform.map(rect.topLeft()), Transform.map(rect.bottomRight()))
                                        : rect;
    }
};

template <typename Test> QImage Holed(const QImage& source, Test isHole)
{
    QImage image = source.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    for (int y = 0; y < image.height(); ++y) {
        QRgb* const row = reinterpret_cast<QRgb*>(image.scanLine(y));
        for (int x = 0; x < image.width(); ++x)
            if (isHole(x, y, row[x]))
                row[x] = 0;
    }
    return image;
}

// It follows the source in its record.
struct TMask
{
    TMask(TIEEMFReader& record, QPointF sourceOrigin, const TIEMetaDevice& device)
    {
        const QPointF shift = record.Point() - sourceOrigin;
        ShiftX = int64_t(shift.x());
        ShiftY = int64_t(shift.y());
        Bits = ReadDib(record, record.Word()).ReadBits(device.Surface.Progress());
    }
    // The source where the mask, repeated, has that bit.
    QImage Where(const QImage& source, int bit) const
    {
        const auto wrapped = [](int64_t value, int side) { return int((value % side + side) % side); };
        return Holed(source, [&](int x, int y, QRgb) {
            return bit
                != (Bits.isNull()
                        ? 1
                        : Bits.pixelIndex(wrapped(x + ShiftX, Bits.width()), wrapped(y + ShiftY, Bits.height())));
        });
    }

    int64_t ShiftX, ShiftY;
    QImage Bits;
};

// The five records that begin alike; `operation` means something else in each.
void Transfer(TIEEMFReader& record, TIEMetaDevice& device)
{
    using enum TIEEMFRecord;
    const QRectF to = record.Area();
    const uint32_t operation = record.Word();
    const QPointF origin = record.Point();
    const TSource source(record);
    const QRectF from =
        source.Pixels({ origin, record.Type == BitBlt || record.Type == MaskBlt ? to.size() : record.Extent() });
    const auto rop = uint8_t(operation >> 16);
    if (record.Type == AlphaBlend) {
        const QImage withAlpha = operation >> 24 & 1 ? source.Dib.ReadWithAlpha(device.Surface.Progress()) : QImage();
        device.Blit(to, withAlpha.isNull() ? source.Read(device) : withAlpha, from, IERopCopy,
            (operation >> 16 & 0xFF) / 255.0);
    } else if (record.Type == TransparentBlt) {
        const QRgb key = qRgb(operation & 0xFF, operation >> 8 & 0xFF, operation >> 16 & 0xFF);
        device.Blit(
            to, Holed(source.Read(device), [key](int, int, QRgb color) { return color == key; }), from, IERopCopy);
    } else if (record.Type == MaskBlt) {
        const TMask mask(record, origin, device);
        const QImage picture = source.Dib.Bits.isEmpty() ? mask.Bits : source.Read(device);
        device.Blit(to, mask.Where(picture, 1), from, rop);
        if (!mask.Bits.isNull())
            device.Blit(to, mask.Where(picture, 0), from, uint8_t(operation >> 24));
    } else {
        device.Blit(to, source.Read(device), from, rop);
    }
}

void DrawParallelogram(TIEEMFReader& record, TIEMetaDevice& device)
{
    const QPointF corner = record.Point(), across = record.Point() - corner, down = record.Point() - corner;
    const QRectF from = record.Area();
    const TSource source(record);
    const TMask mask(record, from.topLeft(), device);
    QTransform& world = device.State.Mapping.World;
    const QTransform before =
        std::exchange(world, QTransform(across.x(), across.y(), down.x(), down.y(), corner.x(), corner.y()) * world);
    device.Blit({ 0, 0, 1, 1 }, mask.Where(source.Read(device), 1), source.Pixels(from), IERopCopy);
    world = before;
}

void DrawDib(TIEEMFReader& record, TIEMetaDevice& device)
{
    using enum TIEEMFRecord;
    const QPointF place = record.Point();
    QRectF from = record.Area();
    TIEMetaDib dib = ReadDib(record, 0);
    dib.Usage = record.Word();
    const QImage picture = dib.Read(device.State.Palette, device.Surface.Progress());
    if (record.Type == StretchDIBits) {
        const uint8_t rop = IEReadMetaRop(record);
        return device.Blit({ place, record.Extent() }, picture, IEFromFirstRow(from, dib, picture), rop);
    }
    // One pixel for each unit of the device; the bits are those of a band of rows.
    from.translate(0, -double(record.Word()));
    TIEMetaMapping& mapping = device.State.Mapping;
    const TIEMetaMapping before = std::exchange(mapping, {});
    device.Blit({ (before.World * before.Page()).map(place), from.size() }, picture, IEFromFirstRow(from, dib, picture),
        IERopCopy);
    mapping = before;
}

} // namespace

QImage IEReadEMFPattern(TIEEMFReader& record, uint32_t usage, const TIEMetaDevice& device)
{
    using enum TIEEMFRecord;
    const TIEMetaDib dib = ReadDib(record, usage);
    const TProgressRec& progress = device.Surface.Progress();
    return record.Type == CreateMonoBrush ? dib.ReadBits(progress) : dib.Read(device.State.Palette, progress);
}

bool IEPlayEMFBitmap(TIEEMFReader& record, TIEMetaDevice& device)
{
    using enum TIEEMFRecord;
    record.SkipBounds();
    switch (record.Type) {
    case BitBlt:
    case StretchBlt:
    case MaskBlt:
    case AlphaBlend:
    case TransparentBlt:
        Transfer(record, device);
        break;
    case PlgBlt:
        DrawParallelogram(record, device);
        break;
    case StretchDIBits:
    case SetDIBitsToDevice:
        DrawDib(record, device);
        break;
    default:
        return false;
    }
    return true;
}
