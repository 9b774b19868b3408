// A set of pixels of a frame, collected from shapes: one bit for each, so that thousands of shapes cost no more to
// reveal than one. A pixel belongs to a shape when its centre does; edges aren't smoothed.
#pragma once

#include "imaging/processing/transitions/EffectFrame.h"

#include <vector>

using TEffectPolygon = std::vector<QPoint>;

class TComplexRegion
{
public:
    explicit TComplexRegion(const TEffectFrame& frame); // empty

    // Right and bottom are excluded. What is empty or inverted adds nothing.
    void AddRect(int left, int top, int right, int bottom);
    void AddRect(const QRect& rect) { AddRect(rect.left(), rect.top(), rect.right() + 1, rect.bottom() + 1); }
    void AddRoundRect(const QRect& rect, QSize cornerEllipse);
    void AddPolygon(const TEffectPolygon& points); // by the winding rule

    void Invert();
    void Intersect(const TComplexRegion& other);

    // Shows the new picture inside the region.
    void Reveal(const TEffectFrame& frame) const;

private:
    using TWord = uint64_t;
    static constexpr int WordBits = 64;

    void AddSpan(int y, double left, double right);

    int fWidth, fHeight;
    size_t fRowWords;
    std::vector<TWord> fWords;
};
