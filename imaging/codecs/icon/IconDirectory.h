// The list of images at the head of icon and cursor files.
#pragma once

#include "platform/ByteReader.h"

#include <vector>

class TIEBufferedReadStream;

enum TIEIconKind : uint16_t { iekiIcon = 1, iekiCursor = 2 };

struct TIEIconEntry
{
    // As stored: 0 means 256, or more than fits
    uint8_t Width = 0;
    uint8_t Height = 0;
    uint8_t ColorCount = 0;
    uint8_t Reserved = 0;
    uint16_t PlanesOrHotSpotX = 0;
    uint16_t BitsOrHotSpotY = 0;
    uint32_t DataSize = 0;
    uint32_t DataOffset = 0; // from the start of the file

    int RealWidth() const { return Width ? Width : 256; }
    int RealHeight() const { return Height ? Height : 256; }
};

constexpr int IEIconHeaderSize = 6;
constexpr int IEIconEntrySize = 16;

// Fewer entries than the header says where the file ends before.
std::vector<TIEIconEntry> IEReadIconDirectory(TIEBufferedReadStream& input, TIEIconKind& kind);
