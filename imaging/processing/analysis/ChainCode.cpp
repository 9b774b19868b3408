#include "imaging/processing/analysis/ChainCode.h"

#include "imaging/bitmap/Mask.h"
#include "imaging/processing/pixels/Plane.h"

#include <bit>
#include <climits>
#include <optional>

namespace {

constexpr QPoint Steps[] = { { 1, 0 }, { 1, -1 }, { 0, -1 }, { -1, -1 }, { -1, 0 }, { -1, 1 }, { 0, 1 }, { 1, 1 } };
constexpr std::string_view SearchOrder = "02461357"; // edges before corners

constexpr QPoint StepOf(char code)
{
    return Steps[code - '0'];
}

// One bit for each cell: it lies on an outline and hasn't been visited.
class TOutlineCells
{
public:
    static constexpr int Margin = 2;

    TOutlineCells(const TIEMask& mask, const QRect& bounds, int scale)
        : fBits(CellsFor(bounds.width(), scale) / 64 + 1, CellsFor(bounds.height(), scale))
    {
        const int width = bounds.width();
        IEForStripes({ 0, 0, width, bounds.height() }, {}, [&](int first, int end, const TIERowDone&) {
            std::vector<uint8_t> above = Chosen(mask, bounds, first - 1), row = Chosen(mask, bounds, first);
            for (int y = first; y < end; ++y) {
                std::vector<uint8_t> below = Chosen(mask, bounds, y + 1);
                for (size_t x = 1; x <= size_t(width); ++x)
                    if (row[x] && !(row[x - 1] & row[x + 1] & above[x] & below[x]))
                        MarkSides({ int(x) - 1, y }, scale, { !row[x - 1], !row[x + 1], !above[x], !below[x] });
                above = std::exchange(row, std::move(below));
            }
        });
    }

    // The first cell in reading order. Cells are only ever taken, so the search goes on where it stopped.
    std::optional<QPoint> TakeFirst()
    {
        const uint64_t *words = fBits[0], *end = fBits[fBits.Height()];
        fSearched = std::find_if(words + fSearched, end, [](uint64_t word) { return word != 0; }) - words;
        if (words + fSearched == end)
            return {};
        const QPoint cell(
            int(fSearched % fBits.Width()) * 64 + std::countr_zero(words[fSearched]), int(fSearched / fBits.Width()));
        Take(cell);
        return cell;
    }

    bool Take(QPoint cell)
    {
        uint64_t& word = fBits[cell.y()][cell.x() / 64];
        return std::exchange(word, word & ~BitOf(cell.x())) & BitOf(cell.x());
    }

private:
    struct TSides
    {
        bool Left, Right, Top, Bottom;
    };

    static uint64_t BitOf(int column) { return uint64_t(1) << (column % 64); }

    static int CellsFor(int pixels, int scale)
    {
        if (pixels > (INT_MAX - 2 * Margin) / scale)
            IERaiseNoMemory();
        return pixels * scale + 2 * Margin;
    }

    // A row of the bounds, with a pixel that isn't chosen at both ends.
    static std::vector<uint8_t> Chosen(const TIEMask& mask, const QRect& bounds, int y)
    {
        std::vector<uint8_t> row(size_t(bounds.width()) + 2);
        for (int x = 0; y >= 0 && y < bounds.height() && x < bounds.width(); ++x)
            row[size_t(x) + 1] = mask.GetPixel(bounds.x() + x, bounds.y() + y) != 0;
        return row;
    }

    void MarkSides(QPoint pixel, int scale, TSides open)
    {
        const int left = pixel.x() * scale + Margin, top = pixel.y() * scale + Margin, last = scale - 1;
        const auto mark = [&](bool isOpen, int x, int y) {
            fBits[top + y][(left + x) / 64] |= isOpen ? BitOf(left + x) : 0;
        };
        for (int i = 0; i < scale; ++i) {
            mark(open.Left, 0, i);
            mark(open.Right, last, i);
            mark(open.Top, i, 0);
            mark(open.Bottom, i, last);
        }
    }

    TIEPlane<uint64_t> fBits;
    ptrdiff_t fSearched = 0;
};

TIEChainCode Trace(TOutlineCells& cells, QPoint start, int scale)
{
    TIEChainCode chain = { scale, {} };
    QPoint cell = start;
    const auto go = [&](char code) {
        if (!cells.Take(cell + StepOf(code)))
            return false;
        cell += StepOf(code);
        chain.Add(code);
        return true;
    };
    go('1');
    while (std::ranges::any_of(SearchOrder, go))
        go(chain.Code.back());
    for (const char code : SearchOrder)
        if (cell + StepOf(code) == start)
            chain.Add(code);
    return chain;
}

QPolygon CornersOf(const std::string& codes, QPoint point)
{
    QPolygon corners;
    for (size_t i = 0; i < codes.size(); ++i) {
        if (i == 0 || i + 1 == codes.size() || codes[i] != codes[i - 1])
            corners << point;
        point += StepOf(codes[i]);
    }
    return corners;
}

} // namespace

TIEChainCode TIEChainCode::PostProcess() const
{
    TIEChainCode result = { Scale, {} };
    const size_t whole = size_t(std::max(Scale, 1));
    for (size_t i = 0; i < Code.size();) {
        const std::string_view next = std::string_view(Code).substr(i, whole);
        const size_t equal = std::min(next.find_first_not_of(Code[i]), next.size());
        if (equal + 1 != whole)
            result.Add(Code[i]);
        i += equal + 1 >= whole ? equal : 1;
    }
    return result;
}

std::vector<QPolygon> IEMaskToPolygons(const TIEMask& mask, const QRect& bounds, int scale)
{
    const QRect part = bounds & QRect(0, 0, mask.Width(), mask.Height());
    if (scale < 1 || part.isEmpty())
        return {};
    TOutlineCells cells(mask, part, scale);
    std::vector<QPolygon> polygons;
    while (const std::optional<QPoint> start = cells.TakeFirst()) {
        const QPoint pixel((start->x() - TOutlineCells::Margin) / scale, (start->y() - TOutlineCells::Margin) / scale);
        polygons.push_back(CornersOf(Trace(cells, *start, scale).PostProcess().Code, part.topLeft() + pixel));
    }
    return polygons;
}
