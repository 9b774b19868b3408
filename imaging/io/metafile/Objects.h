// What a metafile creates and selects. Follows [MS-WMF] 2.2.1 and [MS-EMF] 2.2.
#pragma once

#include <QImage>
#include <QPainterPath>

#include <variant>

using TIEColorRef = uint32_t; // red in the low byte; with 1 in the high byte, an entry of the palette
using TIEMetaPalette = QList<QRgb>;

struct TIEMetaBrush
{
    enum : uint32_t { Solid, Null, Hatched, Pattern };

    uint32_t Style = Solid;
    TIEColorRef Color = 0xFFFFFF;
    uint32_t Hatch = 0;
    QImage Picture = {}; // of Format_Mono: in the colours of the text and its background
};

struct TIEMetaPen
{
    enum : uint32_t { Solid, Dash, Dot, DashDot, DashDotDot, Null, InsideFrame, UserStyle, Alternate };

    uint32_t Style = Solid; // with the bits for ends and joins
    double Width = 0; // 0: a pixel
    TIEMetaBrush Brush = { .Color = 0 };
    QList<double> Dashes = {};

    uint32_t Kind() const { return Style & 0xF; }
};

struct TIEMetaFont
{
    double Height = 0; // negative: of the em; positive: of the cell
    double Width = 0; // of an average character; 0: natural
    double Escapement = 0; // tenths of a degree
    int Weight = 400;
    bool Italic = false, Underline = false, StrikeOut = false;
    uint8_t CharSet = 0;
    uint8_t PitchAndFamily = 0;
    QString Face = {};
};

// A path is a region. What can't be used still takes its place in the table.
using TIEMetaObject = std::variant<std::monostate, TIEMetaPen, TIEMetaBrush, TIEMetaFont, TIEMetaPalette, QPainterPath>;

struct TIEMetaText
{
    enum : uint32_t {
        Opaque = 0x2,
        Clipped = 0x4,
        GlyphIndex = 0x10,
        NoRect = 0x100,
        SmallChars = 0x200,
        WithDy = 0x2000
    };

    QPointF Place = {};
    QString Text = {};
    QList<QPointF> Advances = {}; // one for each unit of the text, or none
    uint32_t Options = 0;
    QRectF Box = {};
};
