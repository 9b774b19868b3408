// The building blocks of TIFF structured data.
#pragma once

#include <cstdint>

enum TIETagType : uint16_t {
    ttUnknown,
    ttByte,
    ttAscii,
    ttShort,
    ttLong,
    ttRational,
    ttSByte,
    ttUndefined,
    ttSShort,
    ttSLong,
    ttSRational,
    ttFloat,
    ttDouble,
    ttLongOffset, // of a directory
    ttLong8 = 16,
    ttSLong8,
    ttIFD8,
    ttUtf8 = 129 // of EXIF 3
};

constexpr int IETagMakerNote = 37500;

// Bytes of one element; 0 for a type that doesn't exist.
constexpr int IETagTypeSize(int type)
{
    constexpr uint8_t Sizes[] = { 0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4, 1, 1, 8, 8, 8 };
    return type >= 0 && type < int(sizeof(Sizes)) ? Sizes[type] : type == ttUtf8 ? 1 : 0;
}
