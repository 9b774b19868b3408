#include "imaging/processing/alpha/RoundCorners.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Rounding.h"

#include <vector>

namespace {

// One coordinate of a cubic Bézier curve whose second control point is its end.
int CurveAt(double start, double control, double end, double t)
{
    const double s = 1 - t;
    return IERound(start * s * s * s + control * 3 * t * s * s + end * 3 * t * t * s + end * t * t * t);
}

// Two corners that mirror each other: how many pixels go at both ends of each row, counted from their edge.
class TCornerPair
{
public:
    explicit TCornerPair(const TIEBitmap& bitmap)
        : fWidth(bitmap.Width())
        , fCut(size_t(bitmap.Height()))
    { }

    void Cut(int lastColumn, int lastRow)
    {
        if (lastRow < 0)
            return;
        int& cut = fCut[std::min(size_t(lastRow), fCut.size() - 1)];
        cut = std::max(cut, std::min(lastColumn, fWidth - 1) + 1);
    }

    void Apply(TIEBitmap& bitmap, bool atBottom) const
    {
        int cut = 0;
        for (int row = bitmap.Height() - 1; row >= 0; --row) {
            cut = std::max(cut, fCut[size_t(row)]);
            const int y = atBottom ? bitmap.Height() - 1 - row : row;
            bitmap.AlphaFillRect(0, y, cut - 1, y, 0);
            bitmap.AlphaFillRect(fWidth - cut, y, fWidth - 1, y, 0);
        }
    }

private:
    int fWidth;
    std::vector<int> fCut;
};

} // namespace

void IERoundCorners(TIEBitmap& bitmap, int roundWidth, int roundHeight)
{
    if (bitmap.IsEmpty() || roundWidth <= 0 || roundHeight <= 0)
        return;
    const int width = bitmap.Width(), height = bitmap.Height();
    TCornerPair top(bitmap), bottom(bitmap);
    const int64_t points = int64_t(roundWidth) + roundHeight;
    for (int64_t i = 1; i <= points; ++i) {
        const double t = double(i) / double(points);
        top.Cut(CurveAt(0, 0, roundWidth, t), CurveAt(roundHeight, 0, 0, t));
        bottom.Cut(width - std::max(CurveAt(width, width, width - roundWidth, t), 1),
            height - std::max(CurveAt(height - roundHeight, height, height, t), 1));
    }
    top.Apply(bitmap, false);
    bottom.Apply(bitmap, true);
}
