#include "imaging/processing/transitions/ComplexRegion.h"

#include "imaging/bitmap/Vectorise.h"

#include <algorithm>
#include <cmath>

namespace {

struct TCrossing
{
    double X;
    int Winding;
};

void FindCrossings(const TEffectPolygon& points, int y, std::vector<TCrossing>& crossings)
{
    crossings.clear();
    QPoint from = points.back();
    for (QPoint to : points) {
        if ((from.y() <= y) != (to.y() <= y)) {
            // From the upper end, so that two shapes with a common edge agree on it.
            const bool down = from.y() < to.y();
            const QPoint top = down ? from : to, run = (down ? to : from) - top;
            crossings.push_back({ top.x() + (y + 0.5 - top.y()) * run.x() / run.y(), down ? 1 : -1 });
        }
        from = to;
    }
    std::sort(crossings.begin(), crossings.end(), [](const TCrossing& a, const TCrossing& b) { return a.X < b.X; });
}

IE_VECTORISED void CopyChosen(const QRgb* __restrict from, uint32_t chosen, int count, QRgb* __restrict to)
{
    for (int i = 0; i < count; ++i) {
        const QRgb taken = from[i], kept = to[i];
        to[i] = chosen >> i & 1 ? taken : kept;
    }
}

} // namespace

TComplexRegion::TComplexRegion(const TEffectFrame& frame)
    : fWidth(frame.W)
    , fHeight(frame.H)
    , fRowWords(size_t(frame.W + WordBits - 1) / WordBits)
    , fWords(fRowWords * frame.H)
{ }

void TComplexRegion::AddRect(int left, int top, int right, int bottom)
{
    left = std::max(left, 0);
    right = std::min(right, fWidth);
    if (left >= right)
        return;
    constexpr TWord All = ~TWord(0);
    const int first = left / WordBits, last = (right - 1) / WordBits;
    TWord head = All << left % WordBits, tail = All >> (WordBits - 1 - (right - 1) % WordBits);
    if (first == last)
        head = tail = head & tail;
    for (int y = std::max(top, 0), end = std::min(bottom, fHeight); y < end; ++y) {
        TWord* row = &fWords[y * fRowWords];
        row[first] |= head;
        if (first != last) {
            std::fill(row + first + 1, row + last, All);
            row[last] |= tail;
        }
    }
}

void TComplexRegion::AddSpan(int y, double left, double right)
{
    AddRect(int(std::ceil(left - 0.5)), y, int(std::ceil(right - 0.5)), y + 1);
}

void TComplexRegion::AddRoundRect(const QRect& rect, QSize cornerEllipse)
{
    const QSizeF radii = QSizeF(cornerEllipse.boundedTo(rect.size())) / 2;
    for (int y = std::max(rect.top(), 0); y <= std::min(rect.bottom(), fHeight - 1); ++y) {
        const double intoCorner = radii.height() - (std::min(y - rect.top(), rect.bottom() - y) + 0.5);
        double inset = 0;
        if (intoCorner > 0)
            inset = radii.width() * (1 - std::sqrt(1 - std::pow(intoCorner / radii.height(), 2)));
        AddSpan(y, rect.left() + inset, rect.right() + 1 - inset);
    }
}

void TComplexRegion::AddPolygon(const TEffectPolygon& points)
{
    const auto [top, bottom] =
        std::minmax_element(points.begin(), points.end(), [](QPoint a, QPoint b) { return a.y() < b.y(); });
    std::vector<TCrossing> crossings;
    for (int y = std::max(top->y(), 0); y < std::min(bottom->y(), fHeight); ++y) {
        FindCrossings(points, y, crossings);
        int winding = 0;
        for (size_t i = 0; i + 1 < crossings.size(); ++i) {
            winding += crossings[i].Winding;
            if (winding != 0)
                AddSpan(y, crossings[i].X, crossings[i + 1].X);
        }
    }
}

void TComplexRegion::Invert()
{
    for (TWord& word : fWords)
        word = ~word;
}

void TComplexRegion::Intersect(const TComplexRegion& other)
{
    std::transform(fWords.begin(), fWords.end(), other.fWords.begin(), fWords.begin(), std::bit_and());
}

void TComplexRegion::Reveal(const TEffectFrame& frame) const
{
    constexpr int Group = WordBits / 2;
    ForEffectRows({ 0, 0, fWidth, fHeight }, [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            const TWord* words = &fWords[y * fRowWords];
            const QRgb* from = PixelRow(frame.Image, y);
            QRgb* to = frame.DisplayRow(y);
            for (int x = 0; x < fWidth; x += Group) {
                const auto chosen = uint32_t(words[x / WordBits] >> x % WordBits);
                const int count = std::min(Group, fWidth - x);
                if (chosen == UINT32_MAX)
                    std::copy_n(from + x, count, to + x);
                else if (chosen != 0)
                    CopyChosen(from + x, chosen, count, to + x);
            }
        }
    });
}
