// Which pixels of a bitmap an analysis counts.
#pragma once

#include "imaging/bitmap/Mask.h"

class TIESelected
{
public:
    TIESelected() = default; // all, as with an absent or empty mask

    static TIESelected InImage(const TIEMask* mask) { return { mask, {} }; }
    // For a bitmap that was cut out along the mask's bounding box.
    static TIESelected InRegion(const TIEMask* mask) { return { mask, mask ? mask->Bounds().topLeft() : QPoint() }; }

    bool All() const { return !fMask; }
    bool Contains(int x, int y) const { return !fMask || fMask->GetPixel(x + fOrigin.x(), y + fOrigin.y()) > 0; }

    // `visit(first, end)` for each run of selected pixels of row y between x1 and x2.
    template <typename Visit> void ForRuns(int y, int x1, int x2, const Visit& visit) const
    {
        if (All())
            return visit(x1, x2);
        for (int x = x1; x < x2; ++x) {
            const int first = x;
            while (x < x2 && Contains(x, y))
                ++x;
            if (x > first)
                visit(first, x);
        }
    }

private:
    TIESelected(const TIEMask* mask, QPoint origin)
        : fMask(mask && !mask->IsEmpty() ? mask : nullptr)
        , fOrigin(origin)
    { }

    const TIEMask* fMask = nullptr;
    QPoint fOrigin;
};
