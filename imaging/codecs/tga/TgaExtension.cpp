#include "imaging/codecs/tga/TgaExtension.h"

#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/BufferedReadStream.h"

#include <cmath>

namespace {

constexpr int AreaSize = 495, FooterSize = 26;
const QByteArrayView signature("TRUEVISION-XFILE.", 18); // with its zero
constexpr int TextSize = 41;

enum TOffset { author = 2, date = 367, jobName = 379, keyColor = 470, aspectRatio = 474, gammaValue = 478 };

QByteArray ReadText(const char* from)
{
    return QByteArray(from, qsizetype(qstrnlen(from, TextSize)));
}

void WriteText(const QByteArray& text, char* to)
{
    std::copy_n(text.begin(), std::min<qsizetype>(text.size(), TextSize - 1), to);
}

double ReadFraction(const char* from, double otherwise)
{
    const int numerator = IELoadLE16(from), denominator = IELoadLE16(from + 2);
    return numerator && denominator ? double(numerator) / denominator : otherwise;
}

// With as many decimals as have room.
void WriteFraction(double value, char* to)
{
    int denominator = 10000;
    value = std::isfinite(value) ? std::clamp(value, 0.0, 65535.0) : 0;
    while (denominator > 1 && value * denominator > 65535)
        denominator /= 10;
    // 2.2 times 10,000 must not become 21,999.
    IEStoreLE16(to, uint16_t(value * denominator + 1e-6));
    IEStoreLE16(to + 2, uint16_t(denominator));
}

QDateTime ReadDate(const char* from)
{
    int value[6]; // month, day, year, hour, minute, second
    for (int i = 0; i < 6; i++)
        value[i] = IELoadLE16(from + i * 2);
    const QDate day(value[2], value[0], value[1]);
    const QTime time(value[3], value[4], value[5]);
    const bool isDate = value[2] > 0 && value[2] < 2500 && day.isValid() && time.isValid();
    return isDate ? QDateTime(day, time) : QDateTime();
}

void WriteDate(const QDateTime& when, char* to)
{
    const QDate day = when.date();
    const QTime time = when.time();
    if (!when.isValid())
        return;
    for (const int value : { day.month(), day.day(), day.year(), time.hour(), time.minute(), time.second() }) {
        IEStoreLE16(to, uint16_t(value));
        to += 2;
    }
}

} // namespace

void IEReadTGAExtension(TIEBufferedReadStream& input, TIOParams& params)
{
    const TIOTGAFields defaults;
    params.TGA_Author.clear();
    params.TGA_ImageName.clear();
    params.TGA_Date = defaults.TGA_Date;
    params.TGA_Background = defaults.TGA_Background;
    params.TGA_AspectRatio = defaults.TGA_AspectRatio;
    params.TGA_Gamma = defaults.TGA_Gamma;

    input.Seek(-FooterSize, soEnd);
    const QByteArray footer = input.Bytes(FooterSize);
    if (footer.size() < FooterSize || !footer.endsWith(signature))
        return;
    const uint32_t position = IELoadLE32(footer.constData());
    if (position == 0)
        return;
    input.Seek(position);
    const QByteArray area = input.Bytes(AreaSize);
    if (area.size() < AreaSize)
        return;
    const char* const bytes = area.constData();
    params.TGA_Author = ReadText(bytes + author);
    params.TGA_ImageName = ReadText(bytes + jobName);
    if (const QDateTime when = ReadDate(bytes + date); when.isValid())
        params.TGA_Date = when;
    params.TGA_Background = { uint8_t(area[keyColor + 3]), uint8_t(area[keyColor + 2]), uint8_t(area[keyColor + 1]) };
    params.TGA_AspectRatio = ReadFraction(bytes + aspectRatio, defaults.TGA_AspectRatio);
    params.TGA_Gamma = ReadFraction(bytes + gammaValue, defaults.TGA_Gamma);
}

QByteArray IEMakeTGAExtension(const TIOParams& params, unsigned position)
{
    QByteArray area(AreaSize + FooterSize, '\0');
    char* const bytes = area.data();
    IEStoreLE16(bytes, uint16_t(AreaSize));
    WriteText(params.TGA_Author, bytes + author);
    WriteText(params.TGA_ImageName, bytes + jobName);
    WriteDate(params.TGA_Date, bytes + date);
    area[keyColor + 1] = char(params.TGA_Background.r);
    area[keyColor + 2] = char(params.TGA_Background.g);
    area[keyColor + 3] = char(params.TGA_Background.b);
    WriteFraction(params.TGA_AspectRatio, bytes + aspectRatio);
    WriteFraction(params.TGA_Gamma, bytes + gammaValue);
    IEStoreLE32(bytes + AreaSize, position);
    std::ranges::copy(signature, bytes + AreaSize + 8);
    return area;
}
