// What things are drawn with: pens, brushes and fonts. The ordinals of all enumerations are stored in files.
#pragma once

#include "imaging/bitmap/Pixels.h"

#include <QString>

class QBrush;
class QColor;
class QFont;
class QPen;
class QRectF;

enum TIEGPPenStyle : uint8_t { iepsSolid, iepsDash, iepsDot, iepsDashDot, iepsDashDotDot };
enum TIECanvasPenLineJoin : uint8_t { ieljMiter, ieljBevel, ieljRound, ieljMiterClipped };
enum TIECanvasPenLineCap : uint8_t { ielcFlat, ielcSquare, ielcRound };
enum TIEFillMode : uint8_t { iefmFillModeAlternate, iefmFillModeWinding };

// Where the first colour is; the second is farthest from there.
enum TIEGDIPlusGradient : uint8_t {
    gpgNone,
    gpgHorizontal, // left
    gpgVertical, // top
    gpgHorzCenter, // left and right
    gpgVertCenter,
    gpgDiagonal, // top left
    gpgDiagonal2, // top right
    gpgDiagCenter, // top left and bottom right
    gpgDiagCenter2,
    gpgLeft, // from here on: spreading in circles from that point of the border
    gpgRight,
    gpgTop,
    gpgBottom,
    gpgTopLeft,
    gpgTopRight,
    gpgBottomLeft,
    gpgBottomRight
};

// A transparency of 255 is opaque, here and below; clNone draws nothing.
QColor IEQColor(TColor color, int transparency = 255);

struct TIEPen
{
    TColor Color = clBlack;
    double Width = 1;
    int Transparency = 255;
    TIEGPPenStyle Style = iepsSolid;
    TIECanvasPenLineJoin LineJoin = ieljMiter;
    TIECanvasPenLineCap LineCap = ielcFlat;

    bool IsVisible() const { return Color != clNone && Width > 0 && Transparency > 0; }
    double Reach() const; // how far ink can lie from the line, at the sharpest corner
    QPen ToQPen() const;
};

struct TIEBrush
{
    TColor Color = clWhite;
    int Transparency = 255;
    TIEGDIPlusGradient Gradient = gpgNone;
    TColor Color2 = clNone; // without it there is no gradient
    int Transparency2 = 255;
    TIEFillMode FillMode = iefmFillModeAlternate;

    QBrush ToQBrush(const QRectF& filled) const;
};

enum TFontStyle : uint8_t { fsBold = 1, fsItalic = 2, fsUnderline = 4, fsStrikeOut = 8 };
using TFontStyles = uint8_t; // a set of them

// Counts at 96 dots per inch, whatever the screen.
struct TFont
{
    QString Name = QStringLiteral("Sans Serif");
    int Height = -16; // pixels; negative: of the letters' square, positive: of a whole line
    TColor Color = clBlack;
    TFontStyles Style = 0;
    uint8_t Charset = 1; // only kept

    int Size() const; // points
    void SetSize(int points);
    QFont ToQFont() const;
    bool operator==(const TFont&) const = default;
};

enum TIEAlignment : uint8_t { iejLeft, iejRight, iejCenter, iejJustify };
enum TIELayout : uint8_t { ielTop, ielBottom, ielCenter };

// An outline around letters, and a gradient from the font's colour in them.
struct TIECanvasTextStyling
{
    int BorderWidth = 0;
    TColor BorderColor = clBlack;
    TIECanvasPenLineJoin BorderLineJoin = ieljRound;
    int FillTransparency1 = 255;
    int FillTransparency2 = 255;
    TColor FillColor2 = clNone;
    TIEGDIPlusGradient FillGradient = gpgNone;
    bool operator==(const TIECanvasTextStyling&) const = default;
};
