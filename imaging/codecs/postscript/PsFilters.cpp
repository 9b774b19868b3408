#include "imaging/codecs/postscript/PsFilters.h"

#include "imaging/codecs/packbits/PackBits.h"

#include "platform/ByteReader.h"

#include <algorithm>
#include <array>

QByteArray IERunLengthEncode(QByteArrayView data)
{
    constexpr char End = char(128);
    QByteArray packed;
    IEPackBits({ reinterpret_cast<const uint8_t*>(data.data()), size_t(data.size()) }, packed);
    return packed.append(End);
}

qint64 IEASCII85Encode(QByteArrayView data, QByteArray& output)
{
    constexpr int LongestLine = 74;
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
        if (column > LongestLine) {
            output += "\r\n";
            column = 0;
        }
    }
    output += "~>\r\n";
    return count;
}
