#include "imaging/processing/artistic/Hatching.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/bitmap/ThreadPool.h"

#include <cmath>
#include <cstring>
#include <random>

namespace {

// Bresenham's line; `plot(x, y)`.
template <typename Plot> void ThinLine(QPoint from, QPoint to, Plot plot)
{
    const int dx = std::abs(to.x() - from.x()), dy = std::abs(to.y() - from.y());
    const int stepX = from.x() < to.x() ? 1 : -1, stepY = from.y() < to.y() ? 1 : -1;
    int x = from.x(), y = from.y(), error = dx - dy;
    for (int left = std::max(dx, dy); left >= 0; --left) {
        plot(x, y);
        const int sideways = -int(2 * error >= -dy),
                  upright = -int(2 * error <= dx); // masks: branches would be guessed wrong
        x += stepX & sideways;
        y += stepY & upright;
        error += (dx & upright) - (dy & sideways);
    }
}

// A. Zingl, "A Rasterizing Algorithm for Drawing Curves", 7.1; `plot(x, y, coverage)`.
template <typename Plot> void ThickLine(QPoint from, QPoint to, double thickness, Plot plot)
{
    const int dx = std::abs(to.x() - from.x()), dy = std::abs(to.y() - from.y());
    const int stepX = from.x() < to.x() ? 1 : -1, stepY = from.y() < to.y() ? 1 : -1;
    const double length = std::max(1.0, std::hypot(dx, dy)), reach = (thickness + 1) / 2;
    const auto cover = [&](int x, int y, int error) {
        plot(x, y, std::clamp(reach - std::abs(error) / length, 0.0, 1.0));
    };
    for (int x = from.x(), y = from.y(), error = dx - dy;;) {
        cover(x, y, error - dx + dy);
        const int before = error, column = x;
        if (2 * before >= -dx) {
            for (int off = before + dy, row = y; off < length * reach && (row != to.y() || dx > dy); off += dx)
                cover(x, row += stepY, off);
            if (x == to.x())
                return;
            error -= dy;
            x += stepX;
        }
        if (2 * before <= dy) {
            for (int off = dx - before, beside = column; off < length * reach && (beside != to.x() || dx < dy);
                 off += dy)
                cover(beside += stepX, y, off);
            if (y == to.y())
                return;
            error += dx;
            y += stepY;
        }
    }
}

// `pixelAt(x, y)` answers the paper there, or nullptr.
template <typename PixelAt> void Hatch(QSize size, const TIEStrokes& strokes, uint32_t seed, PixelAt pixelAt)
{
    const double count =
        size.width() * strokes.Coverage * size.height() / strokes.Length / strokes.Thickness / strokes.Alpha;
    if (!std::isfinite(count) || strokes.Thickness <= 0)
        return;
    const TIELevelTable darker = IEMakeLevelTable([&](int level) { return IETrunc((1 - strokes.Alpha) * level); });
    const auto thin = [pixelAt, table = darker.data()](int x, int y) {
        if (uint8_t* pixel = pixelAt(x, y))
            *pixel = table[*pixel];
    };
    const auto thick = [&](int x, int y, double coverage) {
        if (uint8_t* pixel = pixelAt(x, y))
            *pixel = IELimit255(IETrunc((1 - coverage * strokes.Alpha) * *pixel));
    };
    std::mt19937 generator(seed);
    const auto random = [&] { return double(generator()) / 0x1p32; };
    for (int left = IETrunc(count); left > 0; --left) {
        TIEThreadPool::EndIfStopped();
        const double angle = strokes.Angle + strokes.Spread * IERound(2 * random() - 1) / 2;
        const double x = size.width() * random(), y = size.height() * random();
        const double halfX = std::cos(angle) * strokes.Length / 2, halfY = std::sin(angle) * strokes.Length / 2;
        const QPoint from(int(x + halfX), int(y + halfY)), to(int(x - halfX), int(y - halfY));
        if (strokes.Thickness == 1 && !strokes.Antialiased)
            ThinLine(from, to, thin);
        else
            ThickLine(from, to, std::min<double>(strokes.Thickness, size.width() + size.height()), thick);
    }
}

} // namespace

size_t TIEHatching::BytesFor(QSize sheet)
{
    return IsTiled(sheet) ? TileRowLength * TileSide : size_t(sheet.width() * sheet.height());
}

TIEHatching::TIEHatching(QSize sheet, const TIEStrokes& strokes, uint32_t seed)
    : fPaper(int(BytesFor(sheet)), 1)
{
    uint8_t* paper = fPaper[0];
    std::memset(paper, 255, BytesFor(sheet));
    if (IsTiled(sheet)) {
        Hatch({ TileSide, TileSide }, strokes, seed, [paper](int x, int y) { return paper + PlaceInTile(x, y); });
        return;
    }
    Hatch(sheet, strokes, seed, [paper, width = sheet.width(), height = sheet.height()](int x, int y) {
        return x >= 0 && y >= 0 && x < width && y < height ? paper + y * width + x : nullptr;
    });
}
