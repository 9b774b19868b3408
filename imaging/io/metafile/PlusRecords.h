// The records of EMF+, which travel in the comments of an enhanced metafile. Follows [MS-EMFPLUS] 2.1.1.1, RecordType.
#pragma once

#include "imaging/io/metafile/EmfRecords.h"

#include <QColor>

enum class TIEPlusRecord : uint16_t {
    Header = 0x4001,
    Object = 0x4008,
    Clear,
    FillRects,
    DrawRects,
    FillPolygon,
    DrawLines,
    FillEllipse,
    DrawEllipse,
    FillPie,
    DrawPie,
    DrawArc,
    FillRegion,
    FillPath,
    DrawPath,
    FillClosedCurve,
    DrawClosedCurve,
    DrawCurve,
    DrawBeziers,
    DrawImage,
    DrawImagePoints,
    DrawString,
    Save = 0x4025,
    Restore,
    BeginContainer,
    BeginContainerNoParams,
    EndContainer,
    SetWorldTransform,
    ResetWorldTransform,
    MultiplyWorldTransform,
    TranslateWorldTransform,
    ScaleWorldTransform,
    RotateWorldTransform,
    SetPageTransform,
    ResetClip,
    SetClipRect,
    SetClipPath,
    SetClipRegion,
    OffsetClip,
    DrawDriverString
};

// The data of a record, or of an object.
struct TIEPlusReader : TIEEMFReader
{
    enum : uint32_t {
        Relative = 0x800, // points are steps from the one before
        Variant = 0x2000, // a closed line, filling by winding, a transform that comes last
        Compressed = 0x4000, // coordinates of 16 bits
        BrushIsColor = 0x8000
    };

    TIEPlusRecord Kind = {};
    uint32_t Flags = 0;

    uint8_t Id() const { return uint8_t(Flags); } // of the object that the record uses
    TIEPlusReader Part(size_t size) { return { { Next(size) } }; }
    QColor Color() { return QColor::fromRgba(Word()); }
    QPointF RealPoint() { return QPointF { Float(), Float() }; }
    QRectF RealRect() { return QRectF { Float(), Float(), Float(), Float() }; }

    // As the flags say.
    QRectF Rect();
    QPolygonF Points(size_t count); // as many of them as are there

private:
    double Coordinate();
};
