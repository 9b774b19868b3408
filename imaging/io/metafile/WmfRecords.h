// The records of a Windows metafile. Follows [MS-WMF] 2.1.1.1, RecordType, whose low byte alone tells them apart.
#pragma once

#include "platform/ByteReader.h"

#include <QRectF>

enum class TIEWMFRecord : uint8_t {
    EndOfFile = 0x00,
    SetBkColor,
    SetBkMode,
    SetMapMode,
    SetRop2,
    SetRelAbs,
    SetPolyFillMode,
    SetStretchBltMode,
    SetTextCharExtra,
    SetTextColor,
    SetTextJustification,
    SetWindowOrg,
    SetWindowExt,
    SetViewportOrg,
    SetViewportExt,
    OffsetWindowOrg,
    ScaleWindowExt,
    OffsetViewportOrg,
    ScaleViewportExt,
    LineTo,
    MoveTo,
    ExcludeClipRect,
    IntersectClipRect,
    Arc,
    Ellipse,
    FloodFill,
    Pie,
    Rectangle,
    RoundRect,
    PatBlt,
    SaveDC,
    SetPixel,
    OffsetClipRgn,
    TextOut,
    BitBlt,
    StretchBlt,
    Polygon,
    Polyline,
    Escape,
    RestoreDC,
    FillRegion,
    FrameRegion,
    InvertRegion,
    PaintRegion,
    SelectClipRegion,
    SelectObject,
    SetTextAlign,
    Chord = 0x30,
    ExtTextOut = 0x32,
    SetDibToDev,
    SelectPalette,
    SetPalEntries = 0x37,
    PolyPolygon,
    DibBitBlt = 0x40,
    DibStretchBlt,
    DibCreatePatternBrush,
    StretchDib,
    ExtFloodFill = 0x48,
    DeleteObject = 0xF0,
    CreatePalette = 0xF7,
    CreateBrush,
    CreatePatternBrush,
    CreatePenIndirect,
    CreateFontIndirect,
    CreateBrushIndirect,
    CreateBitmapIndirect,
    CreateBitmap,
    CreateRegion
};

// Walks through the records of a file.
class TIEWMFRecords
{
public:
    explicit TIEWMFRecords(QByteArrayView file)
        : fFile(file)
    {
        constexpr uint32_t PlaceableKey = 0x9AC6CDD7;
        constexpr size_t PlaceableSize = 22, HeaderWords = 9;
        if (TByteReader(file).LE<uint32_t>() == PlaceableKey)
            Placeable = fFile.Next(PlaceableSize);
        TByteReader header = fFile.Next(HeaderWords * 2);
        const int kind = header.LE<uint16_t>();
        HasHeader = (kind == 1 || kind == 2) && header.LE<uint16_t>() == HeaderWords;
    }

    bool HasHeader = false;
    TByteReader Placeable; // empty when the file has no such header

    TIEWMFRecord Type = {};
    size_t FixedWords = 0; // how many parameters the type has without a bitmap
    TByteReader Parameters;

    bool Next()
    {
        constexpr size_t HeadWords = 3;
        if (fFile.Left() < HeadWords * 2) // many end without their last record
            return false;
        const size_t words = fFile.LE<uint32_t>();
        Type = TIEWMFRecord(fFile.Byte());
        FixedWords = fFile.Byte();
        if (Type == TIEWMFRecord::EndOfFile && FixedWords == 0)
            return false;
        Parameters = fFile.Next((words - HeadWords) * 2);
        return !fFile.Failed();
    }
    bool IsCutOff() const { return fFile.Failed(); }
    size_t Position() const { return fFile.Position(); }

    // Most records have their parameters in reverse.
    double Number() { return Parameters.LE<int16_t>(); }
    QPointF Point()
    {
        const double y = Number();
        return { Number(), y };
    }
    QSizeF Size()
    {
        const QPointF size = Point();
        return { size.x(), size.y() };
    }
    QRectF Corners()
    {
        const QPointF bottomRight = Point();
        return { Point(), bottomRight };
    }
    QRectF Area()
    {
        const QSizeF size = Size();
        return { Point(), size };
    }

private:
    TByteReader fFile;
};
