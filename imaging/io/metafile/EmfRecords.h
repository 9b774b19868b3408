// The records of an enhanced metafile. Follows [MS-EMF] 2.1.1, RecordType.
#pragma once

#include "imaging/io/metafile/Players.h"

enum class TIEEMFRecord : uint32_t {
    Header = 1,
    PolyBezier,
    Polygon,
    Polyline,
    PolyBezierTo,
    PolylineTo,
    PolyPolyline,
    PolyPolygon,
    SetWindowExt,
    SetWindowOrg,
    SetViewportExt,
    SetViewportOrg,
    SetBrushOrg,
    EndOfFile,
    SetPixel,
    SetMapperFlags,
    SetMapMode,
    SetBkMode,
    SetPolyFillMode,
    SetRop2,
    SetStretchBltMode,
    SetTextAlign,
    SetColorAdjustment,
    SetTextColor,
    SetBkColor,
    OffsetClipRgn,
    MoveTo,
    SetMetaRgn,
    ExcludeClipRect,
    IntersectClipRect,
    ScaleViewportExt,
    ScaleWindowExt,
    SaveDC,
    RestoreDC,
    SetWorldTransform,
    ModifyWorldTransform,
    SelectObject,
    CreatePen,
    CreateBrushIndirect,
    DeleteObject,
    AngleArc,
    Ellipse,
    Rectangle,
    RoundRect,
    Arc,
    Chord,
    Pie,
    SelectPalette,
    CreatePalette,
    SetPaletteEntries,
    ExtFloodFill = 53,
    LineTo,
    ArcTo,
    PolyDraw,
    SetArcDirection,
    SetMiterLimit,
    BeginPath,
    EndPath,
    CloseFigure,
    FillPath,
    StrokeAndFillPath,
    StrokePath,
    FlattenPath,
    WidenPath,
    SelectClipPath,
    AbortPath,
    Comment = 70,
    FillRgn,
    FrameRgn,
    InvertRgn,
    PaintRgn,
    ExtSelectClipRgn,
    BitBlt,
    StretchBlt,
    MaskBlt,
    PlgBlt,
    SetDIBitsToDevice,
    StretchDIBits,
    ExtCreateFontIndirectW,
    ExtTextOutA,
    ExtTextOutW,
    PolyBezier16,
    Polygon16,
    Polyline16,
    PolyBezierTo16,
    PolylineTo16,
    PolyPolyline16,
    PolyPolygon16,
    PolyDraw16,
    CreateMonoBrush,
    CreateDIBPatternBrush,
    ExtCreatePen,
    PolyTextOutA,
    PolyTextOutW,
    SmallTextOut = 108,
    AlphaBlend = 114,
    TransparentBlt = 116,
    GradientFill = 118,
    SetTextJustification = 120
};

// One record, standing behind its type and size; offsets count from its start.
struct TIEEMFReader : TByteReader
{
    TIEEMFRecord Type = {};

    uint32_t Word() { return LE<uint32_t>(); }
    double Int() { return LE<int32_t>(); }
    double Float()
    {
        const float value = LE<float>();
        return std::isfinite(value) ? value : 0;
    }
    QPointF Point() { return IEReadMetaPoint<int32_t>(*this); }
    QSizeF Extent() { return QSizeF { Int(), Int() }; }
    QRectF Corners() { return IEReadMetaRect<int32_t>(*this); }
    QRectF Area() { return QRectF { Point(), Extent() }; }
    QTransform Transform() { return QTransform { Float(), Float(), Float(), Float(), Float(), Float() }; }
    void SkipBounds() { Skip(16); }
    TByteReader From(size_t offset) const { return Range(offset, Size() - std::min(offset, Size())); }
};

// Each answers whether the record was its own.
bool IEPlayEMFShape(TIEEMFReader& record, TIEMetaDevice& device);
bool IEPlayEMFText(TIEEMFReader& record, TIEMetaDevice& device);
bool IEPlayEMFBitmap(TIEEMFReader& record, TIEMetaDevice& device);

void IESelectEMFObject(uint32_t index, TIEMetaDevice& device);
QPainterPath IEReadEMFRegion(TByteReader data);
QString IEReadEMFString(TByteReader& record, size_t length);
QImage IEReadEMFPattern(TIEEMFReader& record, uint32_t usage, const TIEMetaDevice& device);
