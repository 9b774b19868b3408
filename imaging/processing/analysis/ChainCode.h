// The outlines of what a mask chooses, traced as Freeman chain codes.
#pragma once

#include <QPolygon>

#include <string>
#include <vector>

class TIEMask;

// Steps as the digits '0' (to the right) to '7', counter-clockwise.
struct TIEChainCode
{
    int Scale = 1; // steps for one pixel
    std::string Code;

    void Add(char step) { Code += step; }
    // In steps of whole pixels: `Scale` equal steps become one, and a run of one less is dropped.
    [[nodiscard]] TIEChainCode PostProcess() const;
};

// The corners of every outline, outer and inner, of the chosen pixels in `bounds`. Each pixel is traced as a square of
// `scale` cells a side, and a scale below 1 finds nothing. Specks give polygons without points.
[[nodiscard]] std::vector<QPolygon> IEMaskToPolygons(const TIEMask& mask, const QRect& bounds, int scale);
