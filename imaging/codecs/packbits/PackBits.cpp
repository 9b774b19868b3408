#include "imaging/codecs/packbits/PackBits.h"

#include <algorithm>
#include <cstring>

size_t IEUnpackBits(QByteArrayView packed, std::span<uint8_t> row)
{
    const auto* next = reinterpret_cast<const uint8_t*>(packed.data());
    const uint8_t* const end = next + packed.size();
    uint8_t* out = row.data();
    uint8_t* const rowEnd = out + row.size();
    // Most packets are short: while there is room, they are copied and filled in pieces of a fixed size.
    constexpr ptrdiff_t Piece = 16;
    while (next < end && out < rowEnd) {
        const int control = *next++;
        const bool isRoomy = end - next >= Piece && rowEnd - out >= Piece;
        if (control < 128) {
            const ptrdiff_t count = std::min({ ptrdiff_t(control) + 1, end - next, rowEnd - out });
            if (isRoomy && count <= Piece)
                std::memcpy(out, next, Piece);
            else
                std::memcpy(out, next, size_t(count));
            next += count;
            out += count;
        } else if (next < end) {
            const ptrdiff_t count = std::min(ptrdiff_t(257 - control), rowEnd - out);
            if (isRoomy && count <= Piece)
                std::memset(out, *next, Piece);
            else
                std::memset(out, *next, size_t(count));
            ++next;
            out += count;
        }
    }
    return size_t(out - row.data());
}

void IEPackBits(std::span<const uint8_t> row, QByteArray& packed, size_t shortestRun)
{
    constexpr size_t Longest = 128;
    const auto putLiterals = [&](size_t from, size_t end) {
        while (from < end) {
            const size_t count = std::min(Longest, end - from);
            packed.append(char(count - 1));
            packed.append(reinterpret_cast<const char*>(row.data() + from), qsizetype(count));
            from += count;
        }
    };
    size_t pending = 0; // where the bytes begin that aren't written yet
    for (size_t at = 0; at < row.size();) {
        size_t run = 1;
        while (run < Longest && at + run < row.size() && row[at + run] == row[at])
            ++run;
        if (run >= shortestRun) {
            putLiterals(pending, at);
            packed.append(char(257 - run));
            packed.append(char(row[at]));
            pending = at + run;
        }
        at += run;
    }
    putLiterals(pending, row.size());
}
