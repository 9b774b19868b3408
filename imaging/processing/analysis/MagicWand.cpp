#include "imaging/processing/analysis/MagicWand.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/processing/analysis/Averages.h"

#include <optional>
#include <unordered_set>

namespace {

// What is known of each pixel. A row is compared with the seed when it is first asked for.
class TRegion
{
public:
    enum TState : uint8_t { Other, Similar, Inside };

    TRegion(const TIEBitmap& bitmap, QPoint seed, int tolerance, int sampleSize, bool checkAlpha = false)
        : fBitmap(bitmap)
        , fTolerance(tolerance)
        , fRows(size_t(bitmap.Height()))
        , fColors(size_t(bitmap.Width()))
        , fAlphas(fColors.size())
    {
        const int half = std::min(sampleSize / 2, bitmap.Width() + bitmap.Height());
        const TIEArea disc = { seed.x() - half, seed.y() - half, seed.x() + half + 1, seed.y() + half + 1 };
        fColor = sampleSize < 2 ? bitmap.GetPixels(seed.x(), seed.y())
                                : IESampleAverageRGB(bitmap, {}, disc, INT32_MAX, true).Color;
        fHasHidden = bitmap.HasAlphaChannel(true);
        if (!fHasHidden && !checkAlpha)
            return;
        bitmap.CopyAlphaRow(seed.y(), fAlphas.data());
        const uint8_t alpha = fAlphas[size_t(seed.x())];
        fIsSeen = alpha > 0;
        if (checkAlpha && bitmap.HasAlphaChannel())
            fAlpha = sampleSize < 2 ? alpha : 255;
    }

    TState* Row(int y)
    {
        std::vector<TState>& row = fRows[size_t(y)];
        if (row.empty())
            row = Compared(y);
        return row.data();
    }

    void Grow(QPoint seed)
    {
        std::vector<QPoint> seeds = { seed };
        while (!seeds.empty()) {
            const QPoint point = seeds.back();
            seeds.pop_back();
            TState* row = Row(point.y());
            if (row[point.x()] != Similar)
                continue;
            int left = point.x(), right = left;
            while (left > 0 && row[left - 1] == Similar)
                --left;
            while (right + 1 < fBitmap.Width() && row[right + 1] == Similar)
                ++right;
            std::fill(row + left, row + right + 1, Inside);
            fBox |= QRect(left, point.y(), right - left + 1, 1);
            for (const int y : { point.y() - 1, point.y() + 1 })
                if (y >= 0 && y < fBitmap.Height())
                    AddSeeds(seeds, y, left, right);
        }
    }

    QRect Box() const { return fBox; }

    bool Contains(int x, int y, bool withNeighbours) const
    {
        const int reach = withNeighbours ? 1 : 0;
        for (int row = std::max(y - reach, fBox.top()); row <= std::min(y + reach, fBox.bottom()); ++row)
            for (int column = std::max(x - reach, fBox.left()); column <= std::min(x + reach, fBox.right()); ++column)
                if (fRows[size_t(row)][size_t(column)] == Inside)
                    return true;
        return false;
    }

private:
    std::vector<TState> Compared(int y)
    {
        const auto near = [tolerance = fTolerance](int a, int b) { return std::abs(a - b) <= tolerance; };
        fBitmap.CopyColorRow(y, fColors.data());
        std::vector<TState> row(fColors.size());
        std::ranges::transform(fColors, row.begin(), [near, seed = fColor](TRGB c) {
            return near(c.r, seed.r) && near(c.g, seed.g) && near(c.b, seed.b) ? Similar : Other;
        });
        if (fHasHidden || fAlpha)
            fBitmap.CopyAlphaRow(y, fAlphas.data());
        for (size_t x = 0; fHasHidden && x < row.size(); ++x)
            if (const bool isSeen = fAlphas[x] > 0; !isSeen || !fIsSeen)
                row[x] = isSeen == fIsSeen ? Similar : Other;
        for (size_t x = 0; fAlpha && x < row.size(); ++x)
            row[x] = near(fAlphas[x], *fAlpha) ? row[x] : Other;
        return row;
    }

    void AddSeeds(std::vector<QPoint>& seeds, int y, int left, int right)
    {
        const TState* row = Row(y);
        for (int x = left; x <= right; ++x)
            if (row[x] == Similar && (x == left || row[x - 1] != Similar))
                seeds.emplace_back(x, y);
    }

    const TIEBitmap& fBitmap;
    TRGB fColor;
    bool fHasHidden = false, fIsSeen = true; // the image's pixels; the seed
    std::optional<int> fAlpha;
    int fTolerance;
    std::vector<std::vector<TState>> fRows;
    std::vector<TRGB> fColors;
    std::vector<uint8_t> fAlphas;
    QRect fBox;
};

// Walks around a region on a grid of four cells to a pixel, on which pixel (0, 0) begins at cell (1, 1).
class TOutline
{
public:
    TOutline(const TRegion& region, bool withNeighbours)
        : fRegion(region)
        , fWithNeighbours(withNeighbours)
        , fStart(Start())
        , fCell(fStart)
    {
        Visit(fStart);
    }

    std::vector<QPoint> Trace()
    {
        static constexpr QPoint Steps[] = { { 1, 0 }, { 0, -1 }, { -1, 0 }, { 0, 1 }, { 1, -1 }, { -1, -1 }, { -1, 1 },
            { 1, 1 } };
        for (const QPoint* step = Steps + 4; step != std::end(Steps);) {
            TryStep(*step);
            step = std::ranges::find_if(Steps, [this](QPoint next) { return TryStep(next); });
        }
        if (std::ranges::count(Steps, fStart - fCell) > 0)
            Step(fStart - fCell);
        return fCorners;
    }

private:
    bool InRegion(QPoint cell) const
    {
        const QPoint pixel((cell.x() - 1) >> 2, (cell.y() - 1) >> 2);
        return fRegion.Box().contains(pixel) && fRegion.Contains(pixel.x(), pixel.y(), fWithNeighbours);
    }

    bool OnBorder(QPoint cell) const
    {
        return !InRegion(cell)
            && (InRegion(cell + QPoint(1, 0)) || InRegion(cell - QPoint(1, 0)) || InRegion(cell + QPoint(0, 1))
                || InRegion(cell - QPoint(0, 1)));
    }

    // The border's cell nearest to the top left: it lies above or before the first pixel of some row.
    QPoint Start() const
    {
        const QRect box = fRegion.Box();
        std::tuple<int64_t, int, int> best = { INT64_MAX, 0, 0 };
        for (int y = box.top(); y <= box.bottom(); ++y) {
            int x = box.left();
            while (!fRegion.Contains(x, y, fWithNeighbours))
                ++x;
            for (const QPoint cell : { QPoint(4 * x + 1, 4 * y), QPoint(4 * x, 4 * y + 1) }) {
                const int64_t dx = cell.x() - 4 * box.left(), dy = cell.y() - 4 * box.top();
                best = std::min(best, { dx * dx + dy * dy, cell.y(), cell.x() });
            }
        }
        return { std::get<2>(best), std::get<1>(best) };
    }

    bool Visit(QPoint cell) { return fVisited.insert(int64_t(cell.y()) << 32 | cell.x()).second; }

    bool TryStep(QPoint step)
    {
        if (!OnBorder(fCell + step) || !Visit(fCell + step))
            return false;
        Step(step);
        return true;
    }

    void Step(QPoint step)
    {
        if (step != fLastStep)
            fCorners.emplace_back(fCell.x() / 4, fCell.y() / 4);
        fLastStep = step;
        fCell += step;
    }

    const TRegion& fRegion;
    bool fWithNeighbours;
    QPoint fStart, fCell, fLastStep;
    std::unordered_set<int64_t> fVisited;
    std::vector<QPoint> fCorners;
};

QRect BoundsOf(const TIEBitmap& bitmap)
{
    return { 0, 0, bitmap.Width(), bitmap.Height() };
}

} // namespace

void IEMagicWandFill(
    const TIEBitmap& bitmap, int x, int y, bool maxFilter, int tolerance, TIEMask& mask, int maskValue, int sampleSize)
{
    if (!BoundsOf(bitmap).contains(x, y))
        return;
    TRegion region(bitmap, { x, y }, tolerance, sampleSize);
    region.Grow({ x, y });
    const QRect box = region.Box();
    const int reach = maxFilter ? 1 : 0;
    for (int row = box.top(); row <= box.bottom(); ++row) {
        const TRegion::TState *states = region.Row(row), *end = states + box.right() + 1;
        for (auto *run = states + box.left(), *next = run; (run = std::find(next, end, TRegion::Inside)) != end;) {
            next = std::find_if(run, end, [](TRegion::TState state) { return state != TRegion::Inside; });
            const QRect pixels(int(run - states), row, int(next - run), 1);
            mask.DrawRectangle(pixels.adjusted(-reach, -reach, reach, reach) & BoundsOf(bitmap), maskValue);
        }
    }
}

std::vector<QPoint> IEMagicWandPolygon(
    const TIEBitmap& bitmap, int x, int y, bool maxFilter, int tolerance, int sampleSize, bool checkAlpha)
{
    if (!BoundsOf(bitmap).contains(x, y))
        return {};
    TRegion region(bitmap, { x, y }, tolerance, sampleSize, checkAlpha);
    region.Grow({ x, y });
    return region.Box().isEmpty() ? std::vector<QPoint>() : TOutline(region, maxFilter).Trace();
}

void IEMagicWandGlobal(
    const TIEBitmap& bitmap, int x, int y, int tolerance, TIEMask& mask, int maskValue, int sampleSize)
{
    if (!BoundsOf(bitmap).contains(x, y))
        return;
    TRegion region(bitmap, { x, y }, tolerance, sampleSize);
    for (int row = 0; row < bitmap.Height(); ++row) {
        const TRegion::TState* states = region.Row(row);
        for (int column = 0; column < bitmap.Width(); ++column)
            if (states[column] == TRegion::Similar)
                mask.SetPixel(column, row, maskValue);
    }
}
