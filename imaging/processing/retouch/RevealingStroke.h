// A stroke that uncovers another picture, which is made from the image tile by tile as the brush gets there. Crossing
// its own trace doesn't make it stronger.
#pragma once

#include "imaging/processing/retouch/BrushStroke.h"

class TIERevealingStroke : public TIEBrushStroke
{
public:
    using TIEBrushStroke::TIEBrushStroke;

protected:
    virtual TIEBitmap Revealed(const QRect& tile) const = 0;
    virtual int Opacity() const { return 100; } // percent

private:
    struct TTile
    {
        TIEBitmap Paint, Cover;
    };

    QRect Paint(const QLineF& way) override;
    void PaintTile(const QRect& tile, const QRect& part, TIEBitmap cover);

    std::map<std::pair<int, int>, TTile> fTiles;
};

// Copies the pixels that lie `offset` away, as they were before the stroke. The strength is its opacity.
class TIECloneStroke : public TIERevealingStroke
{
public:
    TIECloneStroke(TIEBitmap& bitmap, const TIEMask& selection, TIEBrushTip tip, QPoint offset)
        : TIERevealingStroke(bitmap, selection, tip)
        , fOffset(offset)
    { }

private:
    TIEBitmap Revealed(const QRect& tile) const override;
    int Opacity() const override { return fTip.Strength; }

    QPoint fOffset;
};
