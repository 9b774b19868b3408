// The bitmaps inside records. Follows [MS-WMF] 2.2.2.9, DeviceIndependentBitmap, and 2.2.2.1, Bitmap16.
// One that can't be read is a null image; only a lack of budget or memory aborts the load.
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/io/metafile/Objects.h"
#include "platform/ByteReader.h"

struct TIEMetaDib
{
    enum : uint32_t { Colors, PaletteEntries, PaletteIndices }; // what its table holds

    QByteArrayView Info; // header and table
    QByteArrayView Bits;
    uint32_t Usage = Colors;

    static TIEMetaDib Packed(QByteArrayView bytes, uint32_t usage);
    bool IsBottomUp() const;

    QImage Read(const TIEMetaPalette& palette, const TProgressRec& progress) const; // opaque
    QImage ReadWithAlpha(const TProgressRec& progress) const; // of 32 bits, premultiplied
    QImage ReadBits(const TProgressRec& progress) const; // of 1 bit, as Format_Mono whatever its table says
};

// A whole file of one of the formats that EMF+ embeds, with its transparency.
QImage IEReadEmbeddedImage(QByteArrayView file, const TProgressRec& progress);

// `gap` bytes lie between its header and its bits.
QImage IEReadBitmap16(TByteReader& record, size_t gap, const TProgressRec& progress);

// A rectangle that is counted from the first row stored, as counted from the top.
QRectF IEFromFirstRow(const QRectF& rect, const TIEMetaDib& dib, const QImage& image);
