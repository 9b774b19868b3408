#include "imaging/processing/analysis/HiddenData.h"

#include "imaging/bitmap/Bitmap.h"

#include <QtEndian>

namespace {

constexpr int HeaderSize = 8;

int64_t MessageSpace(const TIEBitmap& bitmap)
{
    return int64_t(bitmap.Width()) * bitmap.Height() * 3 / 8;
}

// `visit(carrier, byte, bit)` for the bits of a message of `size` bytes, as far as the image goes.
template <typename Bitmap, typename Visit> void ForCarriers(Bitmap& bitmap, qsizetype size, const Visit& visit)
{
    const qsizetype bits = size * 8, rowLength = qsizetype(bitmap.Width()) * 3;
    qsizetype bit = 0;
    for (int y = 0; y < bitmap.Height() && bit < bits; ++y) {
        auto* row = bitmap.Scanline(y);
        for (qsizetype i = 0; i < rowLength && bit < bits; ++i, ++bit)
            visit(row[i], bit / 8, int(bit % 8));
    }
}

void Write(TIEBitmap& bitmap, QByteArrayView message)
{
    ForCarriers(bitmap, message.size(), [message](uint8_t& carrier, qsizetype byte, int bit) {
        const int differs = (carrier ^ message[byte] >> bit) & 1;
        carrier = uint8_t(carrier == 255 ? 255 - differs : carrier + differs);
    });
}

QByteArray Read(const TIEBitmap& bitmap, qsizetype size)
{
    QByteArray message(size, 0);
    ForCarriers(bitmap, size, [bytes = message.data()](uint8_t carrier, qsizetype byte, int bit) {
        bytes[byte] |= char((carrier & 1) << bit);
    });
    return message;
}

} // namespace

int IEHiddenDataSpace(const TIEBitmap& bitmap)
{
    return int(std::clamp<int64_t>(MessageSpace(bitmap) - HeaderSize, 0, INT32_MAX));
}

bool IECanHide(const TIEBitmap& bitmap, qsizetype count)
{
    return MessageSpace(bitmap) >= HeaderSize && count >= 0 && count <= IEHiddenDataSpace(bitmap);
}

void IEWriteHiddenData(TIEBitmap& bitmap, QByteArrayView data)
{
    if (!bitmap.CheckFormat_Exception({ ie24RGB }) || !IECanHide(bitmap, data.size()))
        return;
    QByteArray message(HeaderSize, 0);
    qToLittleEndian(int32_t(data.size()), message.data() + 4);
    Write(bitmap, message.append(data));
}

void IESpoilHiddenHeader(TIEBitmap& bitmap)
{
    if (bitmap.CheckFormat_Exception({ ie24RGB }))
        Write(bitmap, QByteArray(HeaderSize - 1, '\xFF'));
}

int IEHiddenDataLength(const TIEBitmap& bitmap)
{
    if (!bitmap.CheckFormat_Exception({ ie24RGB }))
        return 0;
    const QByteArray header = Read(bitmap, HeaderSize);
    const auto length = qFromLittleEndian<int32_t>(header.data() + 4);
    return qFromLittleEndian<int32_t>(header.data()) == 0 && IECanHide(bitmap, length) ? length : 0;
}

QByteArray IEReadHiddenData(const TIEBitmap& bitmap, int atMost)
{
    const qsizetype count = std::min(IEHiddenDataLength(bitmap), atMost);
    return count > 0 ? Read(bitmap, HeaderSize + count).sliced(HeaderSize) : QByteArray();
}
