#include "imaging/documents/layers/LayerRecord.h"

#include "imaging/documents/layers/LayerFields.h"
#include "imaging/layers/AngleLayer.h"
#include "imaging/layers/LineLayer.h"

#include <QtEndian>
#include <QtMath>

#include <cmath>

namespace {

constexpr int HeadSize = 28;
constexpr int ExactPlaceSize = 32;

void TransferGuid(TIENStream& stream, QUuid& guid)
{
    quint32_le first(guid.data1);
    quint16_le second(guid.data2), third(guid.data3);
    stream.Bytes(&first, 4);
    stream.Bytes(&second, 2);
    stream.Bytes(&third, 2);
    stream.Bytes(guid.data4, 8);
    guid.data1 = first;
    guid.data2 = second;
    guid.data3 = third;
}

void TransferExactPlace(TIENStream& stream, TIELayer& layer)
{
    stream.Real(layer.PosX);
    stream.Real(layer.PosY);
    stream.Real(layer.ResizedWidth, 0);
    stream.Real(layer.ResizedHeight, 0);
}

// A turned layer can begin between pixels, of which files know nothing. Turned about another point, it looks the same
// from the nearest whole pixel on; but for one that is nearly upright, that point would lie far away.
void PutOnWholePixels(TIELayer& layer, QSizeF size)
{
    constexpr double Farthest = 10;
    const QPointF corner(std::round(layer.PosX), std::round(layer.PosY));
    const QPointF by = corner - QPointF(layer.PosX, layer.PosY);
    const double across = -1 / std::tan(qDegreesToRadians(layer.Rotate / 2));
    if (layer.Rotate == 0 || by.isNull() || size.isEmpty())
        return;
    layer.PosX = corner.x();
    layer.PosY = corner.y();
    if (std::abs(across) > Farthest)
        return;
    layer.RotateCenterX -= (by.x() - across * by.y()) / 2 / size.width();
    layer.RotateCenterY -= (by.y() + across * by.x()) / 2 / size.height();
}

// Lines and angles are stored with their points where they are on the page.
void FixRotation(TIELayer& layer)
{
    if (auto* line = dynamic_cast<TIELineLayer*>(&layer))
        line->Ends.Set(layer, line->Points());
    if (auto* angle = dynamic_cast<TIEAngleLayer*>(&layer))
        angle->Corners.Set(layer, angle->Points());
}

} // namespace

int IENVersionToWrite(int wanted)
{
    return wanted < IENOldestVersionWritten || wanted > IENCurrentVersion ? IENCurrentVersion : wanted;
}

void IEWriteLayerRecord(
    QIODevice& device, const TIELayer& layer, const TIELayerRecordOptions& options, const TProgressRec& progress)
{
    TIENStream stream(device, TIENStream::Writing, progress);
    stream.Version = IENVersionToWrite(options.Version);
    const std::unique_ptr<TIELayer> fields = layer.Clone(false);
    FixRotation(*fields);
    if (!options.ExactPlace)
        PutOnWholePixels(*fields, layer.Rect().size());

    const qint64 start = stream.Position();
    for (int value : { 0, stream.Version, int(layer.Kind()) })
        stream.Int(value);
    TransferGuid(stream, fields->Guid);
    IENTransferProperties(stream, *fields);
    IENTransferContent(stream, *fields);
    if (const TIEBitmap* bitmap = layer.Bitmap()) {
        bool hasBitmap = !options.MetaOnly && !bitmap->IsEmpty();
        int compression = IENEffectiveCompression(options.Compression, *bitmap);
        stream.Bool(hasBitmap);
        stream.Int(compression);
        if (hasBitmap)
            IENWritePixels(stream, *bitmap, compression, options.JpegQuality);
    }
    if (options.ExactPlace)
        TransferExactPlace(stream, *fields);
    stream.PatchSize(start, start);
}

TIELayerRecordHeader IEReadLayerRecordHeader(QIODevice& device, bool restorePosition, const TProgressRec& progress)
{
    TIENStream stream(device, TIENStream::Reading, progress);
    const qint64 start = stream.Position();
    TIELayerRecordHeader header;
    int kind = 0;
    stream.Int(header.RecordSize);
    stream.Int(header.Version);
    stream.Int(kind);
    TransferGuid(stream, header.Guid);
    if (kind < ielkImage || kind > ielkAngle)
        stream.Raise(QStringLiteral("Error loading layer properties. File may be corrupt"));
    header.Kind = TIELayerKind(kind);
    if (header.Version > IENCurrentVersion && header.Version <= 99999)
        stream.Raise(QStringLiteral("Unsupported IEN file version. Update software to newer version"), iefkUnsupported);
    stream.RaiseUnless(header.Version >= IENFirstVersionWithKinds && header.Version <= IENCurrentVersion
        && header.RecordSize >= HeadSize && header.RecordSize <= stream.End - start);
    if (restorePosition)
        stream.Seek(start);
    return header;
}

void IEReadLayerRecord(QIODevice& device, TIELayer& layer, const TProgressRec& progress)
{
    TIENStream stream(device, TIENStream::Reading, progress);
    const qint64 start = stream.Position();
    const TIELayerRecordHeader header = IEReadLayerRecordHeader(device, false, progress);
    stream.RaiseUnless(header.Kind == layer.Kind());
    stream.Version = header.Version;
    stream.End = start + header.RecordSize;
    layer.Guid = header.Guid;
    IENTransferProperties(stream, layer);
    IENTransferContent(stream, layer);
    if (TIEBitmap* bitmap = layer.Bitmap()) {
        bool hasBitmap = false;
        int compression = 0;
        stream.Bool(hasBitmap);
        stream.Int(compression);
        if (hasBitmap)
            IENReadPixels(stream, *bitmap, compression, layer.IsMask);
    }
    if (stream.Left() == ExactPlaceSize)
        TransferExactPlace(stream, layer);
    stream.Seek(stream.End);
}

void IEReadLegacyLayer(QIODevice& device, TIELayer& layer, int version, int compression, const TProgressRec& progress)
{
    TIENStream stream(device, TIENStream::Reading, progress);
    stream.Version = version;
    IENReadLegacyProperties(stream, layer);
    qint64_le pixelsAt;
    stream.Bytes(&pixelsAt, 8);
    const qint64 end = stream.Position();
    stream.Seek(pixelsAt);
    IENReadPixels(stream, *layer.Bitmap(), compression, layer.IsMask);
    stream.Seek(end);
}
