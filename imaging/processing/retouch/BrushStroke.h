// One stroke of a round brush on a bitmap of any format. It keeps what it paints over, so that it can be taken back.
#pragma once

#include "imaging/bitmap/Bitmap.h"

#include <QLineF>

#include <map>

class TIEMask;

struct TIEBrushTip
{
    static constexpr int MaxSize = 1000;
    int Size = 40; // diameter in pixels
    int Softness = 50; // percent of the radius over which it fades
    int Strength = 50; // percent
};

// What lay below a stroke: its tiles, one under the other in one bitmap.
struct TIESavedTiles
{
    std::vector<QRect> Places;
    TIEBitmap Column;

    void Exchange(TIEBitmap& bitmap); // with what is in their places now
};

// Patches, here and in derived classes, are ie24RGB with an alpha plane where the image has alpha.
class TIEBrushStroke
{
public:
    // It stays inside `selection`, unless that is empty. Bitmap and mask must outlive it.
    TIEBrushStroke(TIEBitmap& bitmap, const TIEMask& selection, TIEBrushTip tip);
    virtual ~TIEBrushStroke() = default;

    QRect LineTo(QPointF point); // the first call is a dot. Answers where pixels may have changed
    QRect Bounds() const { return fBounds; } // of all of these
    bool HasChanged() const;
    void Exchange(); // the bitmap is as before the stroke; once more, and the stroke is there again
    TIESavedTiles SavedTiles() const;

protected:
    static constexpr int TileSize = 128;

    virtual QRect Paint(const QLineF& way) = 0;

    QRect ImageRect() const { return { 0, 0, fBitmap.Width(), fBitmap.Height() }; }
    QRect Reach(const QLineF& way) const; // within the image
    std::vector<QRect> TilesIn(const QRect& area) const;
    TIEBitmap Cover(const QLineF& way, const QRect& area, int percent) const; // ie8g: how much paint each pixel gets
    TIEBitmap Present(const QRect& area) const;
    TIEBitmap Original(const QRect& area) const; // as before the stroke
    void Put(const TIEBitmap& patch, QPoint at);

    const TIEBrushTip fTip;

private:
    TIEBitmap Raw(const QRect& area) const; // in the image's format

    TIEBitmap& fBitmap;
    const TIEMask& fSelection;
    std::optional<QPointF> fLast;
    QRect fBounds;
    std::map<std::pair<int, int>, TIEBitmap> fSaved; // raw tiles, by x and y of their corners
};

// Moves `patch` toward the part of `paint` that begins at `from`, by `cover`.
void IEMixPatch(TIEBitmap& patch, const TIEBitmap& paint, QPoint from, const TIEBitmap& cover);
