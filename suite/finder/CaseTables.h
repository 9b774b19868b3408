// Lower case and word borders, for bytes (Windows-1252) and for UTF-16 units. Made at first use, then only read.
#pragma once

#include <array>

struct TCaseTables
{
    std::array<char, 256> ByteLower;
    std::array<bool, 256> ByteDelimiter;
    std::array<char16_t, 65536> WideLower;
    std::array<bool, 65536> WideDelimiter;
};

const TCaseTables& FileContentsCaseTables();

int AnsiByteOf(char16_t unit); // -1 where Windows-1252 lacks the character
