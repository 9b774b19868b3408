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
    TDdsLayout Layout;

    bool Read(QIODevice& stream); // behind it the pixels begin. False: nothing that can be shown
};
