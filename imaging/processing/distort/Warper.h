// The brush that pushes a patch of an image along a drag: fully at its centre, not at all at its rim.
#pragma once

#include "imaging/bitmap/Bitmap.h"

#include <optional>
#include <vector>

template <typename Point> class TIEPointGrid
{
public:
    TIEPointGrid() = default;
    TIEPointGrid(int columns, int rows)
        : fColumns(columns)
        , fRows(rows)
        , fPoints(size_t(columns) * size_t(rows))
    { }
    int Columns() const { return fColumns; }
    int Rows() const { return fRows; }
    Point& At(int column, int row) { return fPoints[size_t(row) * size_t(fColumns) + size_t(column)]; }
    const Point& At(int column, int row) const { return fPoints[size_t(row) * size_t(fColumns) + size_t(column)]; }

private:
    int fColumns = 0, fRows = 0;
    std::vector<Point> fPoints;
};

using TPointArray2D = TIEPointGrid<QPoint>;
using TPointFArray2D = TIEPointGrid<QPointF>;

// A coarse grid of control points over the patch, and from it the place that each pixel is taken from.
class TIEWarperCanvas
{
public:
    TIEWarperCanvas(const QRect& boundary, int maxHeight, int maxWidth);

    void Update(QPoint start, QPoint end);
    bool ResizeGrid(QPoint end); // grows the patch within the image; true when it then holds the point
    const TPointFArray2D& GetOffsetPoints() const { return m_OffsetPoints; }
    const QRect& GetBoundary() const { return m_Boundary; }

private:
    void Initialize(const QRect& boundary);
    void ResetGridPos();
    void CalcOffsets();

    TPointArray2D m_GridPoints;
    TPointFArray2D m_OffsetPoints;
    QRect m_Boundary;
    int m_MaxWidth, m_MaxHeight;
};

// Works on a copy of the image; the caller copies warpedImage() to warpedImagePosition().
class TIEWarper
{
public:
    explicit TIEWarper(const TIEBitmap& bitmap); // raises for other formats than ie24RGB and ie32RGB

    void BeginWarp(QPoint centre, QPoint brushSize); // without a size, or off the image, the warped image stays empty
    void UpdateWarp(QPoint mouse); // only the latest point counts
    void EndWarp(); // renders smoothly, and keeps the result for the next stroke

    const TIEBitmap& warpedImage() const { return m_warpedImage; }
    QPoint warpedImagePosition() const { return m_warpedImagePosition; }

    static void OffsetFilter(const TIEBitmap& original, const TPointFArray2D& offsets, TIEBitmap& result); // nearest
    static void FilterSmooth(const TIEBitmap& original, const TPointFArray2D& offsets, TIEBitmap& result); // no alpha

private:
    TIEBitmap m_imgOriginal;
    std::optional<TIEWarperCanvas> m_canvas;
    QPoint m_ptCenterPos;
    TIEBitmap m_warpedImage;
    QPoint m_warpedImagePosition;
};

// One whole stroke on an ie24RGB or ie32RGB bitmap.
void IEWarp(TIEBitmap& bitmap, QPoint origin, QPoint dest, int brushSize);
