// The header of a DDS file: size and pixel layout.
#pragma once

#include "imaging/codecs/dds/BlockCompression.h"

#include <QSize>

#include <array>

class QIODevice;

struct TDdsLayout
{
    // Either blocks of 4 x 4 pixels
    TBlockDecoder Decoder = nullptr;
    int BlockSize = 0;
    // or plain pixels, whose bits these masks tell. Gray pixels have only the first.
    int BytesPerPixel = 0;
    std::array<uint32_t, 4> Masks = {}; // red, green, blue, alpha
    bool IsGray = false;

    bool IsKnown() const { return Decoder || BytesPerPixel; }
    qint64 RowSize(int width) const; // of a row of pixels or blocks
    int RowCount(int height) const { return Decoder ? (height + 3) / 4 : height; }
};

struct TDdsHeader
{
    QSize Size;
    int Levels = 1; // each half the size of the one before
    int Count = 1; // pictures: the textures of an array, the faces of a cube, the slices of a volume
    bool IsVolume = false; // whose slices follow each other within each level
    TDdsLayout Layout;

    double LevelBytes(int level) const; // of one picture
    double PictureOffset(int index) const; // behind the header
    bool Read(QIODevice& stream); // behind it the pixels begin. The layout may be unknown
};
