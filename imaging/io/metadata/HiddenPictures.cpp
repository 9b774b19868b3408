#include "imaging/io/metadata/HiddenPictures.h"

#include "platform/ByteReader.h"

#include <algorithm>

namespace {

// Of the stream whose second byte stands at `second`: some makers spoil the first. -1: it isn't one, or has no picture.
qsizetype EndOfJPEG(QByteArrayView data, qsizetype second)
{
    constexpr uint8_t EndOfImage = 0xD9, StartOfScan = 0xDA, FirstRestart = 0xD0, LastRestart = 0xD7, Fill = 0xFF;
    bool inScan = false;
    for (qsizetype at = second + 1; at + 1 < data.size();) {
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

} // namespace

void IEBlankPictures(QByteArray& data)
{
    constexpr QByteArrayView Start("\xD8\xFF");
    for (qsizetype at = 0; (at = QByteArrayView(data).indexOf(Start, at)) >= 0; ++at)
        if (const qsizetype end = EndOfJPEG(data, at); end >= 0) {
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
    int run = 0, word = 0;
    return std::ranges::any_of(text, [&](QChar c) {
        if (isDigit(c)) {
            ++word;
            return ++run == Shortest;
        }
        if (!c.isSpace() || (word > 0 && word < ShortestLine))
            run = 0;
        word = 0;
        return false;
    });
}
