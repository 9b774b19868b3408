// The pixels that a metafile is played onto. All coordinates here are pixels. A few bytes can ask for any amount of
// painting, so each call is paid by IEClaimWork; once the load can't pay, nothing more is painted.
#pragma once

#include "imaging/bitmap/Progress.h"

#include <QPainter>
#include <QPainterPath>

// Raster operations are truth tables: bit (pen * 2 + destination) of a mix, bit (pattern * 4 + source * 2 +
// destination) of a ternary operation.
constexpr int IEMixCopy = 0xC;
constexpr int IEMixInvert = 0x5;
constexpr uint8_t IERopCopy = 0xCC;

constexpr bool IERopUsesSource(uint8_t rop)
{
    return (rop >> 2 & 0x33) != (rop & 0x33);
}

constexpr double IECostOfPoint = 8; // of an outline, for Claim()

struct TIEMetaVertex
{
    QPointF Place;
    QColor Color;
};

class TIEMetaSurface
{
public:
    // `image` has pixels of 32 bits. A null image takes no paint: the surface only measures.
    TIEMetaSurface(QImage& image, bool smooth, TProgressRec& progress);

    const TProgressRec& Progress() const { return fProgress; }
    [[nodiscard]] bool Claim(double work) const;
    [[nodiscard]] bool ClaimSaved(size_t before) const; // one more state of a player, which has saved so many
    QRect Rect() const { return fImage.rect(); }
    QRectF PaintedBounds() const { return fPainted; }

    QRegion RegionOf(const QPainterPath& path) const;
    QPainterPath FloodArea(QPoint start, const std::function<bool(QRgb)>& isInside) const;
    void SetClip(const QRegion& clip);

    void Fill(const QPainterPath& path, const QBrush& brush, int mix = IEMixCopy);
    void FillSharp(const QPainterPath& path, const QBrush& brush, int mix); // upright edges lie between pixels
    void Stroke(const QPainterPath& path, const QPen& pen, int mix);
    QPainterPath Widened(const QPainterPath& path, const QPen& pen) const;
    void Shade(const TIEMetaVertex& a, const TIEMetaVertex& b, const TIEMetaVertex& c);

    // Transparent pixels of the source leave the surface as it is.
    void Draw(QImage source, QTransform place, double opacity = 1);
    void Combine(QImage source, QTransform place, const QBrush& pattern, uint8_t rop);

private:
    static constexpr double NoLine = 1e9;

    // `lineWidth` is that of the line which the path is the outline of, if it is one.
    QPainterPath Affordable(const QPainterPath& path, double lineWidth = NoLine) const;
    void Paint(const QPainterPath& path, const QBrush& brush, int mix, bool smooth, double lineWidth = NoLine);
    QRect Settle(QImage& source, QTransform& place, bool reduce);

    QImage& fImage;
    const bool fSmooth;
    TProgressRec& fProgress;
    QPainter fPainter;
    QRegion fClip;
    QRectF fPainted;
};
