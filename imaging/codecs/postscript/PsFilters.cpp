#include "imaging/codecs/postscript/PsFilters.h"

#include "platform/ByteReader.h"

#include <algorithm>
#include <array>

QByteArray IERunLengthEncode(QByteArrayView data)
{
    constexpr ptrdiff_t longest = 128;
    constexpr int endOfData = 128;
    QByteArray output;
    for (auto next = data.begin(); next != data.end();) {
        const auto limit = next + std::min(longest, data.end() - next);
        const auto endOfRun = std::find_if(next, limit, [=](char byte) { return byte != *next; });
        if (endOfRun - next > 1) {
            output.append(char(257 - (endOfRun - next))).append(*next);
            next = endOfRun;
        } else {
            // Two equal bytes alone aren't worth a run.
            auto end = next + 1;
            while (end != limit && !(data.end() - end > 2 && end[0] == end[1] && end[1] == end[2]))
                ++end;
            output.append(char(end - next - 1)).append(next, end - next);
            next = end;
        }
    }
    return output.append(char(endOfData));
}

qint64 IEASCII85Encode(QByteArrayView data, QByteArray& output)
{
    constexpr int longestLine = 74;
    qint64 count = 0;
    int column = 0;
    for (qsizetype i = 0; i < data.size(); i += 4) {
        const qsizetype size = std::min<qsizetype>(4, data.size() - i);
        std::array<char, 4> group = {};
        std::copy_n(data.begin() + i, size, group.begin());
        uint32_t value = IELoadBE32(group.data());
        std::array<char, 5> characters;
        for (auto character = characters.rbegin(); character != characters.rend(); ++character, value /= 85)
            *character = char('!' + value % 85);
        const bool isZero = size == 4 && group == std::array<char, 4> {};
        const int length = isZero ? 1 : int(size) + 1;
        output.append(isZero ? "z" : characters.data(), length);
        count += length;
        column += length;
        if (column > longestLine) {
            output += "\r\n";
            column = 0;
        }
    }
    output += "~>\r\n";
    return count;
}
