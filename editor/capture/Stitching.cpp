#include "editor/capture/Stitching.h"

#include <QHash>
#include <QPainter>

#include <map>

namespace {

const QRgb* RowOf(const QImage& image, int y)
{
    return reinterpret_cast<const QRgb*>(image.constScanLine(y));
}

QRect ChangedArea(const QImage& before, const QImage& after)
{
    QRect area;
    for (int y = 0; y < before.height(); ++y) {
        const QRgb *old = RowOf(before, y), *now = RowOf(after, y);
        int left = 0, right = before.width();
        while (left < right && old[left] == now[left])
            ++left;
        while (left < right && old[right - 1] == now[right - 1])
            --right;
        area |= QRect(left, y, right - left, right > left);
    }
    return area;
}

std::vector<size_t> RowHashes(const QImage& image, const QRect& area)
{
    std::vector<size_t> hashes;
    for (int y = area.top(); y <= area.bottom(); ++y)
        hashes.push_back(qHashBits(RowOf(image, y) + area.left(), size_t(area.width()) * sizeof(QRgb)));
    return hashes;
}

} // namespace

// Each row that has changed votes for the shifts that explain it; one that many rows are like counts for less.
std::optional<TSeam> FindSeam(const QImage& before, const QImage& after, bool wholePages)
{
    constexpr int ScrollBar = 32;
    constexpr size_t MostAlike = 16;
    constexpr double LeastVotes = 2;
    if (before.size() != after.size())
        return {};
    QRect area = ChangedArea(before, after);
    if (area.width() > 2 * ScrollBar)
        area.setRight(area.right() - ScrollBar);
    const std::vector<size_t> old = RowHashes(before, area), now = RowHashes(after, area);
    QHash<size_t, std::vector<int>> oldRows;
    for (int y = 0; y < area.height(); ++y)
        oldRows[old[size_t(y)]].push_back(y);

    struct TVotes
    {
        double Weight = 0;
        int LastRow = 0;
    };
    std::map<int, TVotes> shifts;
    int changedRows = 0;
    for (int y = 0; y < area.height(); ++y) {
        if (now[size_t(y)] == old[size_t(y)])
            continue;
        ++changedRows;
        if (const std::vector<int>& alike = oldRows[now[size_t(y)]]; alike.size() <= MostAlike)
            for (const int row : alike)
                shifts[row - y] = { shifts[row - y].Weight + 1.0 / double(alike.size()), y };
    }
    const auto best = std::ranges::max_element(shifts, {}, [](const auto& shift) { return shift.second.Weight; });
    const auto overlaps = [&](int shift, int lastRow) { // pages that share nothing have rows alike by chance
        int unlike = 0;
        for (int y = 0; y <= lastRow && shift > 0; ++y)
            unlike += now[size_t(y)] != old[size_t(y + shift)];
        return shift > 0 && unlike <= lastRow / 8;
    };
    if (best != shifts.end() && best->second.Weight >= LeastVotes
        && (!wholePages || overlaps(best->first, best->second.LastRow)))
        return best->first > 0 ? std::optional(TSeam { best->first, area.top() + best->second.LastRow }) : std::nullopt;
    if (wholePages && changedRows > before.height() / 4)
        return TSeam { area.height(), area.top() };
    return {};
}

TStitcher::TStitcher(const QImage& first)
    : fLast(first)
    , fPieces { { 0, first } }
{ }

bool TStitcher::Add(const QImage& next, bool wholePages)
{
    const std::optional<TSeam> seam = FindSeam(fLast, next, wholePages);
    if (!seam)
        return false;
    fLast = next;
    fTop += seam->Shift;
    fPieces.emplace_back(fTop + seam->Row, next.copy(0, seam->Row, next.width(), next.height() - seam->Row));
    return true;
}

QImage TStitcher::Result() const
{
    QImage result(Size(), QImage::Format_RGB32);
    if (result.isNull())
        throw std::bad_alloc();
    QPainter painter(&result);
    for (const auto& [top, piece] : fPieces)
        painter.drawImage(0, top, piece);
    return result;
}
