#include "imaging/codecs/raw/RawText.h"

#include "imaging/io/streams/BufferedReadStream.h"

#include <algorithm>
#include <charconv>

namespace {

bool BelongsToNumber(int c, TIOBMPRAWDataFormat format, bool isFloat)
{
    if (c >= '0' && c <= '9')
        return true;
    if (format == dfTextHex)
        return (c >= 'A' && c <= 'F') || (c >= 'a' && c <= 'f');
    return isFloat && c > 0 && std::strchr("+-.eE", c);
}

} // namespace

QByteArray IEReadRawNumber(TIEBufferedReadStream& input, TIOBMPRAWDataFormat format, bool isFloat)
{
    constexpr int LongestNumber = 34;
    int c = input.Byte();
    while (c >= 0 && !BelongsToNumber(c, format, isFloat))
        c = input.Byte();
    QByteArray text;
    while (BelongsToNumber(c, format, isFloat) && text.size() < LongestNumber) {
        text += char(c);
        c = input.Byte();
    }
    return text;
}

void IEStoreRawNumber(const QByteArray& text, TIOBMPRAWDataFormat format, int sampleSize, uint8_t* sample)
{
    if (sampleSize == 4) {
        const float value = text.toFloat();
        std::memcpy(sample, &value, sizeof(value));
        return;
    }
    bool fits = false;
    const qulonglong greatest = sampleSize == 2 ? 0xFFFF : 0xFF;
    const qulonglong number = text.toULongLong(&fits, format == dfTextHex ? 16 : 10);
    const uint16_t value = uint16_t(fits ? std::min(number, greatest) : greatest);
    if (sampleSize == 2)
        std::memcpy(sample, &value, sizeof(value));
    else
        *sample = uint8_t(value);
}

QByteArray IERawNumberText(const uint8_t* sample, TIOBMPRAWDataFormat format, int sampleSize)
{
    if (sampleSize == 4) {
        float value = 0;
        std::memcpy(&value, sample, sizeof(value));
        char text[32];
        return QByteArray(text, std::to_chars(text, text + sizeof(text), value).ptr - text);
    }
    uint16_t value = *sample;
    if (sampleSize == 2)
        std::memcpy(&value, sample, sizeof(value));
    if (format == dfTextHex)
        return QByteArray::number(value, 16).toUpper().rightJustified(4, '0');
    return QByteArray::number(value);
}
