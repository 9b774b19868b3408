// The raw form of a bitmap in a stream, little-endian.
#include "imaging/bitmap/Bitmap.h"

#include <QDataStream>
#include <QIODevice>

#include <cstring>

namespace {

constexpr char Magic[] = "TIEBITMAPRAW";
constexpr qint64 MagicLength = 12;
constexpr qint32 Version = 13610;
constexpr qint32 LastVersionWithFourOffsets = 13609;
constexpr qint64 FixedSize = MagicLength + 4 + 4 + 4 + 4 + 1 + 1 + 4 + 8 + 8 + 12 + 1 + 4 + 4 + 1;

void Prepare(QDataStream& data)
{
    data.setByteOrder(QDataStream::LittleEndian);
    data.setFloatingPointPrecision(QDataStream::DoublePrecision);
}

bool WriteRows(QIODevice& stream, const TIEBitmap& bitmap)
{
    for (int y = 0; y < bitmap.Height(); ++y)
        if (stream.write(reinterpret_cast<const char*>(bitmap.Scanline(y)), qint64(bitmap.RowLen()))
            != qint64(bitmap.RowLen()))
            return false;
    return true;
}

bool ReadRows(QIODevice& stream, TIEBitmap& bitmap, qint64 storedRowLen)
{
    const qint64 used = std::min(storedRowLen, qint64(bitmap.RowLen()));
    for (int y = 0; y < bitmap.Height(); ++y)
        if (stream.read(reinterpret_cast<char*>(bitmap.Scanline(y)), used) != used
            || stream.skip(storedRowLen - used) != storedRowLen - used)
            return false;
    return true;
}

} // namespace

qint64 TIEBitmap::CalcRawSize() const
{
    const qint64 alpha = fAlpha ? qint64(fAlpha->fRowLen) * fHeight + 1 : 0;
    return FixedSize + 3 * fPaletteUsed + qint64(fRowLen) * fHeight + alpha;
}

bool TIEBitmap::SaveRaw(QIODevice& stream) const
{
    if (stream.write(Magic, MagicLength) != MagicLength)
        return false;
    QDataStream data(&stream);
    Prepare(data);
    data << Version << qint32(fPaletteUsed);
    data.writeRawData(reinterpret_cast<const char*>(fPalette.data()), fPaletteUsed * 3);
    data << qint32(fWidth) << qint32(fHeight) << quint8(fFormat) << quint8(fFull) << qint32(fPaletteUsed) << BlackValue
         << WhiteValue << qint32(0) << qint32(0) << qint32(0) << quint8(0) << qint32(0) << qint32(32);
    if (data.status() != QDataStream::Ok || !WriteRows(stream, *this))
        return false;
    data << quint8(fAlpha != nullptr);
    if (fAlpha) {
        if (!WriteRows(stream, *fAlpha))
            return false;
        data << quint8(fAlpha->fFull);
    }
    return data.status() == QDataStream::Ok;
}

bool TIEBitmap::LoadRaw(QIODevice& stream)
{
    char magic[MagicLength];
    if (stream.read(magic, MagicLength) != MagicLength || std::memcmp(magic, Magic, MagicLength) != 0)
        return false;
    QDataStream data(&stream);
    Prepare(data);
    qint32 version = 0, colors = 0, width = 0, height = 0, used = 0, offset = 0, contrast = 0, alignment = 0;
    quint8 format = 0, full = 0, enabled = 0, hasAlpha = 0;
    double black = 0, white = 0;
    data >> version >> colors;
    if (data.status() != QDataStream::Ok || version < 0 || colors < 0 || colors > 256)
        return false;
    std::array<TRGB, 256> palette = {};
    data.readRawData(reinterpret_cast<char*>(palette.data()), colors * 3);
    data >> width >> height >> format >> full >> used >> black >> white;
    for (int i = 0; i < (version <= LastVersionWithFourOffsets ? 4 : 3); ++i)
        data >> offset;
    data >> enabled >> contrast >> alignment;
    if (data.status() != QDataStream::Ok || width < 1 || height < 1 || format == ieNull || format >= IEPixelFormatCount
        || alignment < 8 || alignment > 1024 || alignment % 8)
        return false;
    auto rowLen = [&](TIEPixelFormat f) {
        return (qint64(width) * IEBitsPerPixel(f) + alignment - 1) / alignment * (alignment / 8);
    };
    if (!stream.isSequential() && (stream.size() - stream.pos()) / height < rowLen(TIEPixelFormat(format)))
        return false;

    TIEBitmap loaded;
    loaded.fLocation = fLocation;
    loaded.fMinFileSize = fMinFileSize;
    if (!loaded.Allocate(width, height, TIEPixelFormat(format))
        || !ReadRows(stream, loaded, rowLen(TIEPixelFormat(format))))
        return false;
    loaded.fPalette = palette;
    loaded.SetPaletteUsed(used);
    loaded.fFull = full;
    loaded.BlackValue = black;
    loaded.WhiteValue = white;
    data >> hasAlpha;
    if (hasAlpha) {
        if (!ReadRows(stream, loaded.AlphaChannel(), rowLen(ie8g)))
            return false;
        data >> full;
        loaded.fAlpha->fFull = full;
    }
    if (data.status() != QDataStream::Ok)
        return false;
    SwitchTo(loaded);
    return true;
}
