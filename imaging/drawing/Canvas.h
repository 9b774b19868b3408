// Draws lines, shapes and text on a bitmap of any format, or with a painter of the caller's.
//
//     TIECanvas canvas(bitmap);
//     canvas.Pen = { .Color = clBlack, .Width = 3 };
//     canvas.Brush = { .Color = clWhite, .Transparency = 128 };
//     canvas.DrawShape(iesHeart, { 10, 10, 80, 80 });
//
// Coordinates lie between the pixels: (0, 0) to (2, 2) covers four of them. Angles are degrees, clockwise. Each call
// is in the bitmap when it returns, and pixels that it doesn't touch keep their exact values.
#pragma once

#include "imaging/drawing/LineEnds.h"
#include "imaging/drawing/Shapes.h"
#include "imaging/drawing/Styles.h"

#include <QFont>
#include <QPen>
#include <QTransform>

#include <functional>

class TIEBitmap;
class TIETextBlock;

enum TIECompositingMode : uint8_t { iecmSourceOver, iecmSourceCopy };

// How a text stands in a box, and the shape around it.
struct TIETextFrame
{
    double TextAngle = 0;
    TIEAlignment TextAlign = iejLeft;
    TIELayout TextLayout = ielTop;
    TIECanvasTextStyling Styling = {};
    TIEShape Shape = iesRectangle;
    TIEPen Border = { .Color = clNone };
    TIEBrush Fill = { .Color = clNone };
    QSizeF Margin = { 0, 0 }; // pixels between the border and the text
    QPointF TextOffset = {};
    bool WordWrap = false;
    bool AutoShrink = false; // the font, until the text fits
    bool Clip = true; // what doesn't fit
};

class TIECanvas
{
public:
    // `writeAlpha`: where the bitmap has alpha, what is drawn becomes visible in it; else only the colours change.
    // Nothing is drawn outside of `clip`, where one is given.
    explicit TIECanvas(TIEBitmap& bitmap, bool antiAlias = true, bool writeAlpha = true, const QRect& clip = {});
    explicit TIECanvas(QPainter& painter, bool antiAlias = true);
    TIECanvas() = default; // for measuring

    TIEPen Pen;
    TIEBrush Brush;
    TFont Font;
    QTransform Transform; // from the coordinates of the calls to pixels
    bool AntiAlias = true;
    void SetCompositingMode(TIECompositingMode mode) { fCompositingMode = mode; }

    // ---- Filled with the brush, then outlined with the pen
    void DrawPath(QPainterPath path);
    void Rectangle(const QRectF& box);
    void RoundRect(const QRectF& box, double cornerWidth, double cornerHeight); // the corners' diameters
    void Ellipse(const QRectF& box);
    void PolygonD(std::span<const TDPoint> points) { DrawLinesPath(points, true); }
    void DrawLinesPath(std::span<const TDPoint> points, bool closed) { DrawPath(IEPathOf(points, closed)); }
    void DrawLinesPath(std::span<const TDPoint> points, std::span<const TIEPointFormat> formats);
    void DrawShape(TIEShape shape, const QRectF& box, int modifier = 0, int curving = 0); // the pen stays inside
    void DrawLineEnd(const TIELineEnd& end);

    // ---- With the pen alone, the brush alone, neither
    void StrokePath(const QPainterPath& path);
    void DrawLine(QPointF from, QPointF to);
    void FillRect(const QRectF& box);
    void GradientFillRect(const QRectF& box, TColor from, TColor to, TIEGDIPlusGradient direction);
    void DrawImage(const QImage& image, const QRectF& box, int transparency = 255);

    // ---- Text in the font and its colour; line breaks count
    QSize TextExtent(const QString& text) const;
    int TextWidth(const QString& text) const { return TextExtent(text).width(); }
    int TextHeight(const QString& text) const { return TextExtent(text).height(); }
    double TextAscent() const; // from the top of a line to its base line
    // `at` is on the text's top edge, at the side that the alignment names; the text turns about it.
    void DrawText(const QString& text, QPointF at, double angle = 0, TIEAlignment alignment = iejLeft);
    // Turned, into the top left corner of the box, and cut off at its edges.
    void DrawText(const QString& text, const QRectF& box, double angle = 0);
    // A width or height of 0 or less is as large as the text needs. Answers the size of the box.
    QSize AdvancedDrawText(const QString& text, QRectF box, const TIETextFrame& frame, bool calculateOnly = false);
    // How that sets the text, for writers of other formats: `take` gets it, its place, and the box in its final size.
    using TTakeText = std::function<void(const TIETextBlock& block, const QTransform& place, const QRectF& box)>;
    void LayOutText(const QString& text, QRectF box, const TIETextFrame& frame, const TTakeText& take) const;

    // For all else: `draw` gets a painter that is set up, maybe several times, and stays within `bounds`.
    void Paint(const QRectF& bounds, const std::function<void(QPainter&)>& draw);

private:
    void DrawPath(const QPainterPath& path, const TIEPen& pen, const TIEBrush& brush);
    void DrawBlock(
        const TIETextBlock& block, const QTransform& place, const TIECanvasTextStyling& styling, const QRectF& clip);
    QFont DeviceFont() const;

    TIEBitmap* fBitmap = nullptr;
    QPainter* fPainter = nullptr;
    bool fWriteAlpha = false;
    QRect fClip;
    TIECompositingMode fCompositingMode = iecmSourceOver;
};

TIEPen IEPenInsideShape(TIEPen pen, TIEShape shape, const QRectF& box); // as DrawShape uses it

// Fills the rectangle with a colour of constant opacity. The bitmap's alpha stays.
void IEDrawAlphaRect(TIEBitmap& bitmap, const QRect& rect, TColor color, int alpha);
