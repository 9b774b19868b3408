#include "imaging/processing/compose/Join.h"

#include "imaging/bitmap/Blend.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/analysis/Compare.h"
#include "imaging/processing/pixels/AlphaPlane.h"
#include "imaging/processing/pixels/PixelMaps.h"

namespace {

// Speaks of both directions of joining alike: along the join, and across it.
struct TDirection
{
    bool Vertical;

    int Along(const TIEBitmap& bitmap) const { return Vertical ? bitmap.Height() : bitmap.Width(); }
    int Across(const TIEBitmap& bitmap) const { return Vertical ? bitmap.Width() : bitmap.Height(); }
    QPoint Point(int along, int across) const { return Vertical ? QPoint(across, along) : QPoint(along, across); }
    QSize Size(int along, int across) const { return Vertical ? QSize(across, along) : QSize(along, across); }
};

bool IsColor(const TIEBitmap& bitmap)
{
    return IEColorFormats.Contains(bitmap.PixelFormat());
}

TIEBitmap Broadened(TIEBitmap bitmap, TDirection direction, int breadth, TColor background)
{
    const QSize size = direction.Size(direction.Along(bitmap), breadth);
    if (direction.Across(bitmap) != breadth)
        IECheckMemory(bitmap.Resize(size.width(), size.height(), background, 255, iehCenter, ievCenter));
    return bitmap;
}

int FindOverlap(const TIEBitmap& first, const TIEBitmap& second, TDirection direction, const TIEOverlapSearch& search,
    const TIEProgressEvent& onProgress)
{
    const int shorter = std::min(direction.Along(first), direction.Along(second));
    const auto share = [shorter](double part) { return std::clamp(IETrunc(part * shorter), 0, shorter); };
    const int most = share(search.MaxOverlap);
    TProgressRec progress;
    progress.OnProgress = onProgress;
    double wanted = search.MinEquality;
    int found = 0;
    for (int overlap = share(search.MinOverlap) + 1; overlap <= most && (search.Exhaustive || !found); ++overlap) {
        progress.Report(int((overlap * int64_t(100) + most / 2) / most));
        const QSize size = direction.Size(overlap, direction.Across(second));
        const QRect start(QPoint(), size), end(direction.Point(direction.Along(first) - overlap, 0), size);
        const double equality = IECompareImageRects(second, start, first, end, { .Coverage = search.Coverage });
        if (equality >= wanted) {
            wanted = equality;
            found = overlap;
        }
    }
    return found;
}

TIEBitmap SideBySide(const TIEBitmap& first, const TIEBitmap& second, TDirection direction, TColor background)
{
    const int breadth = std::max(direction.Across(first), direction.Across(second));
    const QSize size = direction.Size(IETrunc(double(direction.Along(first)) + direction.Along(second)), breadth);
    TIEBitmap result = IEWorkBitmapLike(first, size.width(), size.height());
    result.Fill(IsColor(first) && IsColor(second) ? background : clWhite);
    int along = 0;
    for (const TIEBitmap* source : { &first, &second }) {
        const QPoint at = direction.Point(along, (breadth - direction.Across(*source)) / 2);
        if (IsColor(*source) && source->HasAlphaChannel())
            result.MergeWithAlpha(*source, at.x(), at.y(), 255, ielNormal);
        else
            source->CopyRectTo(result, 0, 0, at.x(), at.y(), source->Width(), source->Height());
        along += direction.Along(*source);
    }
    return result;
}

} // namespace

int IEJoinBitmaps(TIEBitmap& dest, const TIEBitmap& source1, const TIEBitmap& source2, bool joinVertically,
    TColor background, const TIEOverlapSearch* stripOverlap, const TIEProgressEvent& onProgress)
{
    const TDirection direction { joinVertically };
    if (!stripOverlap || source1.IsEmpty() || source2.IsEmpty()) {
        SideBySide(source1, source2, direction, background).SwitchTo(dest);
        return 0;
    }
    const int breadth = std::max(direction.Across(source1), direction.Across(source2));
    TIEBitmap first = Broadened(source1, direction, breadth, background);
    const TIEBitmap second = Broadened(source2, direction, breadth, background);
    TIEBitmap copies[2];
    const int overlap =
        FindOverlap(IEOnWhite(first, copies[0]), IEOnWhite(second, copies[1]), direction, *stripOverlap, onProgress);
    const QSize kept = direction.Size(direction.Along(first) - overlap, breadth);
    first = IECopyOfArea(first, { 0, 0, kept.width(), kept.height() }, true);
    SideBySide(first, second, direction, background).SwitchTo(dest);
    return overlap;
}

void IEMakeTile(TIEBitmap& bitmap, int columns, int rows)
{
    if (bitmap.IsEmpty() || columns < 1 || rows < 1)
        return;
    const int width = bitmap.Width(), height = bitmap.Height();
    IECheckMemory(int64_t(width) * columns <= INT32_MAX && int64_t(height) * rows <= INT32_MAX);
    TIEBitmap result = IEWorkBitmapLike(bitmap, width * columns, height * rows);
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            bitmap.CopyRectTo(result, 0, 0, column * width, row * height, width, height);
    bitmap.SwitchTo(result);
}
