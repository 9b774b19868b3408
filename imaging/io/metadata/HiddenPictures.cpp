#include "imaging/io/metadata/HiddenPictures.h"

#include "platform/ByteReader.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace {

// Of the stream whose second byte stands at `second`: some makers spoil the first. -1: it isn't one, or has no picture.
// `seen` are the places before a picture's pixels that were looked at, so that no chain of segments is followed twice.
qsizetype EndOfJPEG(QByteArrayView data, qsizetype second, std::vector<bool>& seen)
{
    constexpr uint8_t EndOfImage = 0xD9, StartOfScan = 0xDA, FirstRestart = 0xD0, LastRestart = 0xD7, Fill = 0xFF;
    bool inScan = false;
    for (qsizetype at = second + 1; at + 1 < data.size();) {
        if (!inScan && seen[size_t(at)])
            return -1;
        seen[size_t(at)] = true;
        if (uint8_t(data[at]) != 0xFF) {
            if (!inScan)
                return -1;
            at = data.indexOf('\xFF', at);
            if (at < 0)
                break;
            continue;
        }
        const auto marker = uint8_t(data[at + 1]);
        if (marker == EndOfImage)
            return inScan ? at + 2 : -1;
        if (marker == Fill) {
            ++at;
        } else if (marker == 0 || (marker >= FirstRestart && marker <= LastRestart)) {
            if (!inScan)
                return -1;
            at += 2;
        } else {
            const int length = at + 4 <= data.size() ? IELoadBE16(data.data() + at + 2) : 0;
            if (length < 2 || marker < 0xC0)
                break;
            inScan |= marker == StartOfScan;
            at += 2 + length;
        }
    }
    return inScan ? data.size() : -1;
}

bool HasPicture(const QByteArray& data)
{
    constexpr QByteArrayView AtStart[] = { "BM", { "II*\0", 4 }, { "MM\0*", 4 } };
    constexpr QByteArrayView Anywhere[] = { "\xFF\xD8\xFF", "\x89PNG\r\n", "GIF8", "WEBPVP8", "ftyp", "jP  \r\n" };
    return std::ranges::any_of(AtStart, [&](QByteArrayView start) { return data.startsWith(start); })
        || std::ranges::any_of(Anywhere, [&](QByteArrayView start) { return data.contains(start); });
}

// What was written before them without a blank may have shifted them.
bool IsPictureInDigits(const QByteArray& digits)
{
    const bool isHex = std::ranges::all_of(digits, [](char c) { return std::isxdigit(uint8_t(c)); });
    for (int shift = 0; shift < (isHex ? 2 : 4); ++shift) {
        const QByteArray shifted = digits.mid(shift);
        const QByteArray data = isHex ? QByteArray::fromHex(shifted) : QByteArray::fromBase64(shifted);
        if (HasPicture(data) || (shift == 0 && IEHoldsPicture(QString::fromLatin1(data))))
            return true;
    }
    return false;
}

} // namespace

void IEBlankPictures(QByteArray& data)
{
    constexpr QByteArrayView Start("\xD8\xFF");
    std::vector<bool> seen(size_t(data.size()));
    for (qsizetype at = 0; (at = QByteArrayView(data).indexOf(Start, at)) >= 0; ++at)
        if (const qsizetype end = EndOfJPEG(data, at, seen); end >= 0) {
            std::fill(data.begin() + std::max<qsizetype>(at - 1, 0), data.begin() + end, '\0');
            at = end - 1;
        }
}

bool IEHoldsPicture(const QString& text)
{
    constexpr int Shortest = 500; // a smaller picture shows nothing
    constexpr int ShortestLine = 40; // of such data; attributes have blanks for line ends
    const auto isDigit = [](QChar c) {
        return (c.unicode() < 128 && c.isLetterOrNumber()) || c == u'+' || c == u'/' || c == u'=';
    };
    QByteArray run;
    int word = 0;
    const auto endsAsPicture = [&] {
        word = 0;
        const QByteArray digits = std::exchange(run, {});
        return digits.size() >= Shortest && IsPictureInDigits(digits);
    };
    for (const QChar c : text)
        if (isDigit(c)) {
            ++word;
            run += c.toLatin1();
        } else if (c.isSpace() && (word == 0 || word >= ShortestLine)) {
            word = 0;
        } else if (endsAsPicture()) {
            return true;
        }
    return endsAsPicture();
}
