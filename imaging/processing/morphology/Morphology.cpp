#include "imaging/processing/morphology/Morphology.h"

#include "imaging/processing/pixels/BitRows.h"
#include "imaging/processing/pixels/GrayPlane.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <vector>

namespace {

// Finds the winner of each pixel's window in one row: first in every column, then among the columns. Among equals the
// upper one wins, then the left one.
class TWindowSearch
{
public:
    TWindowSearch(const TIEBitmap& gray, int radius, bool darkest)
        : fGray(gray)
        , fRadius(radius)
        , fInversion(darkest ? 255 : 0)
        , fInColumn(size_t(gray.Width()))
        , fBest(fInColumn.size())
        , fBestColumn(fInColumn.size())
    { }

    void SearchRow(int y)
    {
        const int width = fGray.Width(), reach = std::min(fRadius, width - 1);
        fRow = y;
        fTop = std::max(y - fRadius, 0);
        std::fill(fInColumn.begin(), fInColumn.end(), 0);
        std::fill(fBest.begin(), fBest.end(), 0);
        for (int row = fTop; row <= std::min(y + fRadius, fGray.Height() - 1); ++row)
            IERunVectorised([levels = fGray.Scanline(row), ranks = fInColumn.data(), width, inversion = fInversion,
                                earliness = RowMask - (row - fTop)] {
                for (int x = 0; x < width; ++x)
                    ranks[x] = std::max(ranks[x], (levels[x] ^ inversion) << RowBits | earliness);
            });
        for (int shift = -reach; shift <= reach; ++shift)
            IERunVectorised([ranks = fInColumn.data(), best = fBest.data(), columns = fBestColumn.data(), shift,
                                end = width - std::max(shift, 0)] {
                for (int x = std::max(-shift, 0); x < end; ++x) {
                    const int rank = ranks[x + shift], before = best[x], column = columns[x];
                    columns[x] = rank > before ? x + shift : column;
                    best[x] = std::max(rank, before);
                }
            });
    }

    // The pixel itself where the window holds nothing but the worst level.
    QPoint Winner(int x) const
    {
        const int rank = fBest[size_t(x)];
        return rank > RowMask ? QPoint(fBestColumn[size_t(x)], fTop + RowMask - (rank & RowMask)) : QPoint(x, fRow);
    }

    // A rank holds the level above so many bits that say how early its row comes.
    static constexpr int RowBits = 23, RowMask = (1 << RowBits) - 1;

private:
    const TIEBitmap& fGray;
    int fRadius, fInversion, fRow = 0, fTop = 0;
    std::vector<int> fInColumn, fBest, fBestColumn;
};

void Pass(TIEBitmap& bitmap, const TIEArea& area, int radius, bool darkest, const TIEProgressEvent& onProgress)
{
    const TIEBitmap before = IECopyOfArea(bitmap, area), gray = IEGrayPlane(before);
    IEForStripes(TIEArea::Of(before), onProgress, [&](int first, int end, const TIERowDone& rowDone) {
        TWindowSearch search(gray, radius, darkest);
        const bool bits = bitmap.PixelFormat() == ie1g;
        for (int y = first; y < end; ++y) {
            search.SearchRow(y);
            uint8_t* row = bitmap.Scanline(area.y1 + y);
            for (int x = 0, width = area.Width(), left = area.x1; x < width; ++x) {
                const QPoint from = search.Winner(x);
                if (bits)
                    IESetBit(row, size_t(left + x), gray.Scanline(from.y())[from.x()] != 0);
                else
                    reinterpret_cast<TRGB*>(row)[left + x] = before.Scanline<TRGB>(from.y())[from.x()];
            }
            rowDone(y);
        }
    });
}

} // namespace

void IEMorphology(
    TIEBitmap& bitmap, int windowSize, TIEMorphology operation, const TIEArea& area, const TIEProgressEvent& onProgress)
{
    const TIEArea part = area.ClippedTo(bitmap);
    if (!bitmap.CheckFormat_Exception({ ie1g, ie24RGB }, 6060072) || part.IsEmpty() || windowSize <= 0)
        return;
    const int radius = std::min(windowSize, TWindowSearch::RowMask / 2);
    const int passes = operation == iemoOpening || operation == iemoClosing ? 2 : 1;
    const bool darkestFirst = operation == iemoMinimum || operation == iemoOpening;
    TProgressRec progress;
    progress.OnProgress = onProgress;
    for (int pass = 0; pass < passes; ++pass)
        Pass(bitmap, part, radius, darkestFirst == (pass == 0),
            [&](int percent) { progress.Report((100 * pass + percent) / passes); });
}
