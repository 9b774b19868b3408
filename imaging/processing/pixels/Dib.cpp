#include "imaging/processing/pixels/Dib.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/BitRows.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/pixels/VideoPixels.h"

#include <QtEndian>

#include <bit>
#include <cmath>
#include <cstring>
#include <optional>

namespace {

constexpr qsizetype HeaderSize = 40;
constexpr double InchesPerMetre = 39.3700787;

enum Compression : uint32_t { Uncompressed = 0, BitFields = 3 };

size_t RowSize(int width, int bits)
{
    return (size_t(width) * size_t(bits) + 31) / 32 * 4;
}

struct Header
{
    uint32_t size = 0;
    int width = 0, height = 0; // negative: the first row is the top one
    int bits = 0;
    uint32_t compression = 0;
    int pelsPerMetreX = 0, pelsPerMetreY = 0;
    uint32_t colorsUsed = 0;

    static std::optional<Header> Read(const QByteArray& dib)
    {
        if (dib.size() < HeaderSize)
            return {};
        const char* data = dib.constData();
        Header header;
        header.size = qFromLittleEndian<quint32>(data);
        header.width = qFromLittleEndian<qint32>(data + 4);
        header.height = qFromLittleEndian<qint32>(data + 8);
        header.bits = qFromLittleEndian<quint16>(data + 14);
        header.compression = qFromLittleEndian<quint32>(data + 16);
        header.pelsPerMetreX = qFromLittleEndian<qint32>(data + 24);
        header.pelsPerMetreY = qFromLittleEndian<qint32>(data + 28);
        header.colorsUsed = qFromLittleEndian<quint32>(data + 32);
        const bool sane = header.size >= HeaderSize && header.size <= size_t(dib.size()) && header.width > 0
            && header.height != 0 && header.height != std::numeric_limits<int>::min() && header.colorsUsed <= 256;
        return sane ? std::optional(header) : std::nullopt;
    }

    int Rows() const { return std::abs(height); }
    uint32_t TableColors() const { return bits > 8 ? 0 : colorsUsed ? colorsUsed : 1u << bits; }
    // The masks of bit fields stand behind a header of 40 bytes, and inside a longer one.
    uint32_t MaskBytes() const { return compression == BitFields && size == HeaderSize ? 12 : 0; }
};

// One colour of a 16- or 32-bit pixel.
struct ColorField
{
    uint32_t mask;
    int shift, width;

    explicit ColorField(uint32_t mask)
        : mask(mask)
        , shift(mask ? std::countr_zero(mask) : 0)
        , width(std::countr_one(mask >> shift))
    { }
    uint8_t operator()(uint32_t pixel) const
    {
        const uint32_t value = (pixel & mask) >> shift;
        return uint8_t(width > 8 ? value >> (width - 8) : value << (8 - width));
    }
};

class RowReader
{
public:
    RowReader(const Header& header, const QByteArray& dib)
        : fBits(header.bits)
        , fRed(header.bits == 16 ? 0x7C00 : 0xFF0000)
        , fGreen(header.bits == 16 ? 0x03E0 : 0x00FF00)
        , fBlue(header.bits == 16 ? 0x001F : 0x0000FF)
    {
        const char* behindHeader = dib.constData() + header.size;
        if (header.compression == BitFields) {
            const char* masks = dib.constData() + HeaderSize;
            fRed = ColorField(qFromLittleEndian<quint32>(masks));
            fGreen = ColorField(qFromLittleEndian<quint32>(masks + 4));
            fBlue = ColorField(qFromLittleEndian<quint32>(masks + 8));
        }
        for (uint32_t i = 0; i < header.TableColors(); ++i)
            std::memcpy(&fTable[i], behindHeader + i * 4, 3);
    }

    // Some 1-bit pictures have white as their first colour.
    bool FirstColorIsWhite() const { return fTable[0].r == 255; }

    void Read(const uint8_t* row, TRGB* out, int width) const
    {
        switch (fBits) {
        case 4:
            for (int x = 0; x < width; ++x)
                out[x] = fTable[x % 2 ? row[x / 2] & 15 : row[x / 2] >> 4];
            break;
        case 8:
            for (int x = 0; x < width; ++x)
                out[x] = fTable[row[x]];
            break;
        case 24:
            std::memcpy(out, row, size_t(width) * 3);
            break;
        case 16:
            for (int x = 0; x < width; ++x)
                out[x] = Color(qFromLittleEndian<quint16>(row + x * 2));
            break;
        default:
            for (int x = 0; x < width; ++x)
                out[x] = Color(qFromLittleEndian<quint32>(row + x * 4));
        }
    }

private:
    TRGB Color(uint32_t pixel) const { return { fBlue(pixel), fGreen(pixel), fRed(pixel) }; }

    int fBits;
    ColorField fRed, fGreen, fBlue;
    TRGB fTable[256] = {};
};

bool IsKnown(const Header& header)
{
    switch (header.bits) {
    case 1:
    case 4:
    case 8:
    case 24:
        return header.compression == Uncompressed;
    case 16:
    case 32:
        return header.compression == Uncompressed || header.compression == BitFields;
    default:
        return false;
    }
}

bool ReadRows(const Header& header, const QByteArray& dib, const QByteArray& pixels, TIEBitmap& bitmap)
{
    const size_t before = size_t(header.size) + header.TableColors() * 4 + header.MaskBytes();
    const size_t rowSize = RowSize(header.width, header.bits);
    const bool apart = !pixels.isEmpty();
    const size_t begin = apart ? 0 : before, available = size_t(apart ? pixels.size() : dib.size());
    if (size_t(dib.size()) < before || available < begin || (available - begin) / rowSize < size_t(header.Rows())
        || (header.compression == BitFields && dib.size() < HeaderSize + 12)
        || !bitmap.Allocate(header.width, header.Rows(), header.bits == 1 ? ie1g : ie24RGB))
        return false;
    const RowReader reader(header, dib);
    const auto* row = reinterpret_cast<const uint8_t*>((apart ? pixels : dib).constData()) + begin;
    for (int i = 0; i < header.Rows(); ++i, row += rowSize) {
        const int y = header.height > 0 ? header.height - 1 - i : i;
        if (header.bits == 1)
            std::memcpy(bitmap.Scanline(y), row, rowSize);
        else
            reader.Read(row, bitmap.Scanline<TRGB>(y), header.width);
    }
    if (header.bits == 1 && reader.FirstColorIsWhite())
        IEInvertGray16(bitmap);
    return true;
}

void PutColorTable(char* table, const TIEBitmap& bitmap)
{
    for (int i = 0; i < 256; ++i, table += 4) {
        const auto level = uint8_t(i);
        const TRGB color = bitmap.PixelFormat() == ie8p ? bitmap.Palette()[size_t(i)] : TRGB { level, level, level };
        std::memcpy(table, &color, 3);
    }
}

} // namespace

QByteArray IECopyBitmapToDIB(const TIEBitmap& bitmap, int x1, int y1, int x2, int y2, int dpiX, int dpiY)
{
    const TIEPixelFormat format = bitmap.PixelFormat();
    if (format != ie1g && format != ie8p && format != ie8g && format != ie24RGB) {
        TIEBitmap colors;
        return colors.CopyAndConvertFormat(bitmap) ? IECopyBitmapToDIB(colors, x1, y1, x2, y2, dpiX, dpiY)
                                                   : QByteArray();
    }
    const int right = x2 == 0 ? bitmap.Width() : std::min(x2, bitmap.Width());
    const int bottom = y2 == 0 ? bitmap.Height() : std::min(y2, bitmap.Height());
    const int left = std::max(x1, 0), top = std::max(y1, 0), width = right - left, height = bottom - top;
    if (width <= 0 || height <= 0)
        return {};

    const int bits = bitmap.BitCount();
    const size_t rowSize = RowSize(width, bits), tableSize = bits == 1 ? 8 : bits == 8 ? 1024 : 0;
    const size_t size = size_t(HeaderSize) + tableSize + rowSize * size_t(height);
    if (size > size_t(std::numeric_limits<int>::max())) // what receivers can take
        return {};
    QByteArray dib(qsizetype(size), '\0');
    char* data = dib.data();
    qToLittleEndian<quint32>(HeaderSize, data);
    qToLittleEndian<qint32>(width, data + 4);
    qToLittleEndian<qint32>(height, data + 8);
    qToLittleEndian<quint16>(1, data + 12);
    qToLittleEndian<quint16>(quint16(bits), data + 14);
    qToLittleEndian<qint32>(int(dpiX * InchesPerMetre), data + 24);
    qToLittleEndian<qint32>(int(dpiY * InchesPerMetre), data + 28);
    if (bits == 1)
        std::memset(data + HeaderSize + 4, 255, 4);
    else if (bits == 8)
        PutColorTable(data + HeaderSize, bitmap);

    char* row = data + HeaderSize + tableSize;
    for (int y = bottom - 1; y >= top; --y, row += rowSize) {
        if (bits == 1)
            IECopyBitsEx(row, bitmap.Scanline(y), 0, left, width, int(bitmap.RowLen()));
        else
            std::memcpy(row, bitmap.Scanline(y) + size_t(left * bits / 8), size_t(width) * size_t(bits / 8));
    }
    return dib;
}

int IECopyDIBToBitmap(const QByteArray& dib, TIEBitmap& bitmap, const QByteArray& pixels, QSize* dpi)
{
    const std::optional<Header> header = Header::Read(dib);
    if (!header)
        return 0;
    TIEBitmap read;
    if (IEIsVideoLayout(header->compression)) {
        const QByteArray& data = pixels.isEmpty() ? dib : pixels;
        const qsizetype begin = pixels.isEmpty() ? qsizetype(header->size) : 0;
        // Every layout has at least one byte for two pixels, so that no size is believed that the data can't fill.
        if (int64_t(header->width) * header->Rows() / 2 > data.size() - begin
            || !read.Allocate(header->width, header->Rows(), ie24RGB)
            || !IEReadVideoPixels(header->compression, QByteArrayView(data).sliced(begin), read))
            return 0;
    } else if (!IsKnown(*header) || !ReadRows(*header, dib, pixels, read)) {
        return 0;
    }
    bitmap.SwitchTo(read);
    if (dpi && header->pelsPerMetreX > 0)
        dpi->setWidth(int(std::lrint(header->pelsPerMetreX / InchesPerMetre)));
    if (dpi && header->pelsPerMetreY > 0)
        dpi->setHeight(int(std::lrint(header->pelsPerMetreY / InchesPerMetre)));
    return header->bits;
}

int IEDIBToDibbitmap(const QByteArray& dib, QImage& image, const QByteArray& pixels)
{
    TIEBitmap bitmap;
    const int bits = IECopyDIBToBitmap(dib, bitmap, pixels);
    if (bits > 0)
        image = bitmap.ToQImage().copy();
    return bits;
}

void IEApplyGammaToDIB(QByteArray& dib, double gamma)
{
    const std::optional<Header> header = Header::Read(dib);
    if (!header || header->bits != 24 || header->compression != Uncompressed || !(gamma > 0))
        return;
    const size_t rowSize = RowSize(header->width, 24), rows = size_t(header->Rows());
    if ((size_t(dib.size()) - header->size) / rowSize < rows)
        return;
    const auto table = IEMakeLevelTable([gamma](int i) { return IERound(std::pow(i / 255.0, 1 / gamma) * 255); });
    for (char& level : std::span(dib.data() + header->size, rowSize * rows))
        level = char(table[uint8_t(level)]);
}
