// The drawing state that the records of both formats work on. Follows [MS-WMF] 3.1.5 and [MS-EMF] 3.1.1.
// Logical coordinates go through the world transform, then from window to viewport into the units of the device that
// the file was made for, then to the surface's pixels.
#pragma once

#include "imaging/io/metafile/Fonts.h"
#include "imaging/io/metafile/Objects.h"
#include "imaging/io/metafile/Surface.h"

#include <map>

enum TIEMapMode : uint32_t {
    iemmText = 1,
    iemmLoMetric,
    iemmHiMetric,
    iemmLoEnglish,
    iemmHiEnglish,
    iemmTwips,
    iemmIsotropic,
    iemmAnisotropic
};
enum TIEClipMode : uint32_t { iecmAnd = 1, iecmOr, iecmXor, iecmDiff, iecmCopy };
enum TIEArcKind : uint8_t { ieakOpen, ieakChord, ieakPie, ieakFromPosition };

double IEMillimetersPerUnit(uint32_t mapMode); // 0 for the modes without a fixed unit
QImage IEHatchTile(uint32_t hatch, const QColor& line, const QColor& back); // of the hatches 0 to 5
QPainterPath IETextRules(const TIEMetaFont& font, double length); // under and through a text, in ems

struct TIEMetaMapping
{
    uint32_t Mode = iemmText;
    QPointF WindowOrigin, ViewportOrigin;
    QSizeF WindowExtent = { 1, 1 }, ViewportExtent = { 1, 1 };
    QSizeF UnitsPerMillimeter = { 1, 1 }; // of the device
    QTransform World;

    void SetMode(uint32_t mode);
    void SetExtent(QSizeF& extent, QSizeF value) const; // where the mode allows it
    QTransform Page() const;
};

struct TIEMetaState
{
    TIEMetaMapping Mapping;
    TIEMetaPen Pen;
    TIEMetaBrush Brush;
    TIEMetaFont Font;
    TIEMetaPalette Palette;
    TIEColorRef TextColor = 0, BackColor = 0xFFFFFF;
    bool IsBackOpaque = true;
    bool IsClockwise = false;
    Qt::FillRule FillRule = Qt::OddEvenFill;
    int Mix = IEMixCopy;
    uint32_t TextAlign = 0;
    double CharacterExtra = 0, BreakExtra = 0;
    double MiterLimit = 10;
    QPointF Position;
    QPointF BrushOrigin; // in units of the device
    std::optional<QRegion> Clip; // in pixels
    QRegion OuterClip;

    void SetBackMode(uint32_t mode) { IsBackOpaque = mode != 1; }
    void SetFillMode(uint32_t mode) { FillRule = mode == 2 ? Qt::WindingFill : Qt::OddEvenFill; }
    void SetRop2(uint32_t mode) { Mix = mode >= 1 && mode <= 16 ? int(mode) - 1 : IEMixCopy; }
};

class TIEMetaDevice
{
public:
    TIEMetaDevice(TIEMetaSurface& surface, const QTransform& deviceToPixels);

    TIEMetaSurface& Surface;
    const QTransform DeviceToPixels;
    int Depth = 0; // of a drawing within a drawing
    TIEMetaState State;
    std::map<uint32_t, TIEMetaObject> Objects;

    QTransform ToPixels() const { return State.Mapping.World * State.Mapping.Page() * DeviceToPixels; }
    void Save();
    void Restore(int level); // negative: counted back from the last
    void Select(const TIEMetaObject& object);
    void Select(uint32_t index);
    template <typename Kind> Kind* Find(uint32_t index)
    {
        const auto found = Objects.find(index);
        return found == Objects.end() ? nullptr : std::get_if<Kind>(&found->second);
    }

    // ---- Clipping
    void Clip(const QPainterPath& pixels, uint32_t mode);
    void ClipRect(const QRectF& rect, TIEClipMode mode);
    void OffsetClip(QPointF offset);
    void FixClip(); // what is clipped now stays so

    // ---- Lines and shapes: painted, or added to the path that is open
    void MoveTo(QPointF point);
    void Continue(const QPainterPath& line); // which starts at the position, and moves it
    void LineTo(QPointF point);
    void Line(const QPainterPath& line);
    void Shape(const QPainterPath& outline);
    void Rectangle(const QRectF& box, QSizeF corner = { 0, 0 });
    void Ellipse(const QRectF& box);
    void Arc(const QRectF& box, QPointF from, QPointF to, TIEArcKind kind);
    void AngleArc(QPointF centre, double radius, double start, double sweep);
    void Text(const TIEMetaText& text);

    // ---- The path
    void BeginPath();
    void EndPath() { fIsPathOpen = false; }
    void CloseFigure() { fPath.closeSubpath(); }
    void WidenPath();
    QPainterPath TakePath();
    void PaintPath(bool fill, bool stroke);

    // ---- Areas and bitmaps
    void SetPixel(QPointF point, TIEColorRef color);
    // From the point up to the colour, or with `isSurface` as far as the colour goes.
    void FloodFill(QPointF point, TIEColorRef color, bool isSurface);
    void FillRegion(const QPainterPath& region, const TIEMetaBrush& brush, int mix);
    void FrameRegion(const QPainterPath& region, const TIEMetaBrush& brush, QSizeF thickness);
    void Gradient(const TIEMetaVertex& from, const TIEMetaVertex& to, bool isVertical);
    void Shade(std::array<TIEMetaVertex, 3> corners);
    // Rectangles with a negative side mirror. An operation without a source needs none.
    void Blit(const QRectF& to, const QImage& source, const QRectF& from, uint8_t rop, double opacity = 1);

private:
    TIEMetaSurface& Clipped();
    QColor ColorOf(TIEColorRef color) const;
    QBrush BrushOf(const TIEMetaBrush& brush) const;
    QPen Pen() const;
    QRectF InsideFrame(const QRectF& box) const;
    bool Record(const QPainterPath& pixels, bool connect = false);
    void Paint(QPainterPath pixels, bool fill, bool stroke);

    std::vector<TIEMetaState> fSaved;
    QPainterPath fPath; // in pixels
    bool fIsPathOpen = false;
    TIEMetaFonts fFonts;
};
