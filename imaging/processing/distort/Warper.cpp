#include "imaging/processing/distort/Warper.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/Area.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>

namespace {

constexpr int GridStep = 10;

// A point outside, moved to the border along the line from the middle.
QPoint DrawnInto(const QRect& patch, QPoint point)
{
    if (patch.contains(point))
        return point;
    const int halfWidth = patch.width() / 2, halfHeight = patch.height() / 2;
    const QPoint middle = patch.topLeft() + QPoint(halfWidth, halfHeight);
    const double dx = double(point.x()) - middle.x(), dy = double(point.y()) - middle.y();
    double across = 0, down = halfHeight;
    if (dx != 0) {
        const double slope = std::abs(dy / dx);
        const bool atSide = slope * halfWidth <= halfHeight;
        across = atSide ? halfWidth : halfHeight / slope;
        down = atSide ? slope * halfWidth : halfHeight;
    }
    return { IETrunc(middle.x() + std::copysign(across, dx)), IETrunc(middle.y() + std::copysign(down, dy)) };
}

// The two pixels around a place on one axis, and the weight of the second.
struct TNeighbours
{
    int First, Second;
    double Weight;

    TNeighbours(double place, int size)
        : First(std::clamp(IETrunc(std::floor(place)), 0, size - 1))
        , Second(std::min(First + 1, size - 1))
        , Weight(place < First || place > Second ? 0.5 : place - First)
    { }
    double Mix(double first, double second) const { return first + (second - first) * Weight; }
};

} // namespace

TIEWarperCanvas::TIEWarperCanvas(const QRect& boundary, int maxHeight, int maxWidth)
    : m_MaxWidth(maxWidth)
    , m_MaxHeight(maxHeight)
{
    Initialize(boundary);
}

void TIEWarperCanvas::Initialize(const QRect& boundary)
{
    m_Boundary = boundary;
    m_OffsetPoints = { boundary.width(), boundary.height() };
    ResetGridPos();
    CalcOffsets();
}

void TIEWarperCanvas::ResetGridPos()
{
    const int width = m_Boundary.width(), height = m_Boundary.height();
    m_GridPoints = { (width + GridStep - 1) / GridStep + 1, (height + GridStep - 1) / GridStep + 1 };
    for (int j = 0; j < m_GridPoints.Rows(); ++j)
        for (int i = 0; i < m_GridPoints.Columns(); ++i)
            m_GridPoints.At(i, j) =
                m_Boundary.topLeft() + QPoint(std::min(i * GridStep, width), std::min(j * GridStep, height));
}

void TIEWarperCanvas::Update(QPoint start, QPoint end)
{
    ResetGridPos();
    const QPointF drag = QPointF(end) - start, inPatch = QPointF(start) - m_Boundary.topLeft();
    const double reach = std::min(std::max(m_Boundary.width() - inPatch.x(), inPatch.x()),
        std::max(m_Boundary.height() - inPatch.y(), inPatch.y()));
    for (int j = 1; j < m_GridPoints.Rows(); ++j)
        for (int i = 1; i < m_GridPoints.Columns(); ++i) {
            QPoint& point = m_GridPoints.At(i, j);
            const QPointF away = QPointF(point) - start;
            if (const auto pull = float(std::hypot(away.x(), away.y()) / reach - 1); pull < 0)
                point += { IETrunc(float(drag.x()) * pull), IETrunc(float(drag.y()) * pull) };
        }
    CalcOffsets();
}

void TIEWarperCanvas::CalcOffsets()
{
    const int width = m_Boundary.width(), height = m_Boundary.height();
    const auto withinCell = [](int at, int size) {
        return double(float(at % GridStep) / float(std::min(GridStep, size - at / GridStep * GridStep)));
    };
    const auto between = [](QPointF from, QPointF to, double share) { return from + share * (to - from); };
    IEForRows({ 0, 0, width, height }, {}, [&](int y) {
        const int j = y / GridStep;
        const double down = withinCell(y, height);
        for (int x = 0; x < width; ++x) {
            const int i = x / GridStep;
            const double across = withinCell(x, width);
            const QPointF source = between(between(m_GridPoints.At(i, j), m_GridPoints.At(i + 1, j), across),
                between(m_GridPoints.At(i, j + 1), m_GridPoints.At(i + 1, j + 1), across), down);
            // Seven tenths of ten pixels are seven, not a hair less: else pixels at rest would slip by one.
            const auto snapped = [](double place) { return IERound(place * 1024) / 1024.0; };
            m_OffsetPoints.At(x, y) = { snapped(source.x()), snapped(source.y()) };
        }
    });
}

bool TIEWarperCanvas::ResizeGrid(QPoint end)
{
    const auto grow = [](int& start, int& size, int wanted, int limit) {
        const int before = std::clamp(start - std::max(wanted, 0), 0, start);
        start -= before;
        size = std::max(size + before, std::min(wanted, limit - 1) - start);
    };
    int x = m_Boundary.x(), y = m_Boundary.y(), width = m_Boundary.width(), height = m_Boundary.height();
    grow(x, width, end.x(), m_MaxWidth);
    grow(y, height, end.y(), m_MaxHeight);
    const QRect grown(x, y, width, height);
    if (grown.contains(end) && grown != m_Boundary)
        Initialize(grown);
    return grown.contains(end);
}

TIEWarper::TIEWarper(const TIEBitmap& bitmap)
{
    if (bitmap.CheckFormat_Exception({ ie24RGB, ie32RGB }, 0, true))
        m_imgOriginal = bitmap;
}

void TIEWarper::BeginWarp(QPoint centre, QPoint brushSize)
{
    const auto start = [](int middle, int brush) { return std::max(0, IETrunc(middle - 2.0 * brush)); };
    m_ptCenterPos = centre;
    m_warpedImagePosition = { start(centre.x(), brushSize.x()), start(centre.y(), brushSize.y()) };
    const int width = std::min(m_imgOriginal.Width() - m_warpedImagePosition.x(), IETrunc(4.0 * brushSize.x()));
    const int height = std::min(m_imgOriginal.Height() - m_warpedImagePosition.y(), IETrunc(4.0 * brushSize.y()));
    m_canvas.reset();
    m_warpedImage.FreeImage();
    if (width <= 0 || height <= 0)
        return;
    m_warpedImage = IEWorkBitmapLike(m_imgOriginal, width, height);
    m_canvas.emplace(QRect(m_warpedImagePosition, QSize(width, height)), m_imgOriginal.Height(), m_imgOriginal.Width());
    OffsetFilter(m_imgOriginal, m_canvas->GetOffsetPoints(), m_warpedImage);
}

void TIEWarper::UpdateWarp(QPoint mouse)
{
    if (!m_canvas)
        return;
    m_canvas->Update(m_ptCenterPos, DrawnInto(m_canvas->GetBoundary(), mouse));
    OffsetFilter(m_imgOriginal, m_canvas->GetOffsetPoints(), m_warpedImage);
}

void TIEWarper::EndWarp()
{
    if (!m_canvas)
        return;
    FilterSmooth(m_imgOriginal, m_canvas->GetOffsetPoints(), m_warpedImage);
    m_warpedImage.CopyRectTo(m_imgOriginal, 0, 0, m_warpedImagePosition.x(), m_warpedImagePosition.y(),
        m_warpedImage.Width(), m_warpedImage.Height());
}

void TIEWarper::OffsetFilter(const TIEBitmap& original, const TPointFArray2D& offsets, TIEBitmap& result)
{
    const int step = original.BitCount() / 8;
    const TIEBitmap* alpha = original.AlphaLocation() == iaRGBA ? nullptr : original.AlphaChannelOpt();
    if (alpha)
        result.AlphaChannel().SetFull(alpha->Full());
    IEForRows(TIEArea::Of(result), {}, [&](int y) {
        for (int x = 0; x < result.Width(); ++x) {
            const int fromX = std::clamp(IETrunc(offsets.At(x, y).x()), 0, original.Width() - 1);
            const int fromY = std::clamp(IETrunc(offsets.At(x, y).y()), 0, original.Height() - 1);
            std::copy_n(original.Scanline(fromY) + fromX * step, step, result.Scanline(y) + x * step);
            if (alpha)
                result.AlphaChannel().Scanline(y)[x] = alpha->Scanline(fromY)[fromX];
        }
    });
}

void TIEWarper::FilterSmooth(const TIEBitmap& original, const TPointFArray2D& offsets, TIEBitmap& result)
{
    const int step = original.BitCount() / 8;
    IEForRows(TIEArea::Of(result), {}, [&](int y) {
        for (int x = 0; x < result.Width(); ++x) {
            const TNeighbours across(offsets.At(x, y).x(), original.Width());
            const TNeighbours down(offsets.At(x, y).y(), original.Height());
            for (int channel = 0; channel < 3; ++channel) {
                const auto inRow = [&](int row) {
                    const uint8_t* in = original.Scanline(row) + channel;
                    return across.Mix(in[across.First * step], in[across.Second * step]);
                };
                result.Scanline(y)[x * step + channel] = uint8_t(down.Mix(inRow(down.First), inRow(down.Second)) + 0.5);
            }
        }
    });
}

void IEWarp(TIEBitmap& bitmap, QPoint origin, QPoint dest, int brushSize)
{
    if (!bitmap.CheckFormat_Exception({ ie24RGB, ie32RGB }, 6060131))
        return;
    TIEWarper warper(bitmap);
    warper.BeginWarp(origin, { brushSize, brushSize });
    warper.UpdateWarp(dest);
    const TIEBitmap& patch = warper.warpedImage();
    const QPoint position = warper.warpedImagePosition();
    patch.CopyRectTo(bitmap, 0, 0, position.x(), position.y(), patch.Width(), patch.Height());
}
