#include "imaging/codecs/cameraraw/RawInput.h"

#include <cstdio>

int TRawInput::seek(INT64 offset, int origin)
{
    const int64_t from = origin == SEEK_SET ? 0 : origin == SEEK_CUR ? fInput.Position() : fInput.Size();
    fInput.Seek(std::max<int64_t>(from + offset, 0));
    return 0;
}

// As fgets(): a line with its end.
char* TRawInput::gets(char* text, int size)
{
    int length = 0;
    while (length < size - 1) {
        const int c = fInput.Byte();
        if (c < 0)
            break;
        text[length++] = char(c);
        if (c == '\n')
            break;
    }
    if (size > 0)
        text[length] = 0;
    return length ? text : nullptr;
}

// As fscanf() with the format of a single number.
int TRawInput::scanf_one(const char* format, void* value)
{
    constexpr int LongestNumber = 63;
    char text[LongestNumber + 1] = {};
    int length = 0;
    for (int c = fInput.Byte(); c >= 0 && length < LongestNumber; c = fInput.Byte()) {
        const bool isBlank = c <= ' ';
        if (isBlank && length)
            break;
        if (!isBlank)
            text[length++] = char(c);
    }
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wformat-nonliteral"
#pragma GCC diagnostic ignored "-Wformat-security"
    return std::sscanf(text, format, value);
#pragma GCC diagnostic pop
}
