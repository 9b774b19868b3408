#include "imaging/processing/geometry/ContentBounds.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Rounding.h"

#include <cmath>
#include <numeric>
#include <optional>
#include <vector>

namespace {

QRect Whole(const TIEBitmap& bitmap)
{
    return { 0, 0, bitmap.Width(), bitmap.Height() };
}

struct TBackground
{
    TRGB Color;
    int Tolerance;

    bool Matches(TRGB c) const
    {
        return std::max({ std::abs(c.r - Color.r), std::abs(c.g - Color.g), std::abs(c.b - Color.b) }) <= Tolerance;
    }

    // Walking from `first` towards `end`, which is excluded: the column of the `count`th pixel of content.
    std::optional<int> FindContent(const std::vector<TRGB>& row, int first, int end, int count) const
    {
        for (int x = first, step = first < end ? 1 : -1; x != end; x += step)
            if (!Matches(row[size_t(x)]) && --count <= 0)
                return x;
        return {};
    }

    int CountIn(const TIEBitmap& bitmap, int x1, int y1, int x2, int y2) const
    {
        int count = 0;
        for (int y = y1; y <= y2; ++y)
            for (int x = x1; x <= x2; ++x)
                count += Matches(bitmap.GetPixels(x, y));
        return count;
    }
};

// The first and the last line that is plain together with its inner neighbour.
std::pair<int, int> PlainRange(const std::vector<int64_t>& sums, double borderRate)
{
    const int count = int(sums.size());
    const double mean = std::accumulate(sums.begin(), sums.end(), 0.0) / count;
    const auto plain = [&](int i) { return std::abs(double(sums[size_t(i)]) - mean) < mean / borderRate; };
    int first = 0, last = count - 1;
    while (first < count - 1 && !(plain(first) && plain(first + 1)))
        ++first;
    while (last > 0 && !(plain(last) && plain(last - 1)))
        --last;
    return { first, last };
}

} // namespace

TRGB IEEstimateBackgroundColor(const TIEBitmap& bitmap)
{
    if (bitmap.IsEmpty())
        return {};
    const int columns[] = { 0, bitmap.Width() / 2, bitmap.Width() - 1 };
    const int rows[] = { 0, bitmap.Height() / 2, bitmap.Height() - 1 };
    int blue = 0, green = 0, red = 0;
    for (const int cell : { 0, 1, 2, 3, 5, 6, 7, 8 }) {
        const TRGB color = bitmap.GetPixels(columns[cell % 3], rows[cell / 3]);
        blue += color.b;
        green += color.g;
        red += color.r;
    }
    return { uint8_t(blue / 8), uint8_t(green / 8), uint8_t(red / 8) };
}

QRect IEAutoCropRect(const TIEBitmap& bitmap, int tolerance, TRGB backgroundColor, double cropThreshold)
{
    const TBackground background { backgroundColor, tolerance };
    const int width = bitmap.Width(), height = bitmap.Height();
    std::vector<TRGB> row(static_cast<size_t>(width));
    const auto firstContent = [&](int first, int end, int step) -> std::optional<QPoint> {
        for (int y = first; y != end; y += step) {
            bitmap.CopyColorRow(y, row.data());
            if (const auto x = background.FindContent(row, 0, width, IERound(width * cropThreshold)))
                return QPoint(*x, y);
        }
        return {};
    };
    const std::optional<QPoint> start = firstContent(0, height, 1);
    const int top = start ? start->y() : 0, count = IERound((height - top) * cropThreshold);
    int left = start ? start->x() : 0, right = 0;
    for (int y = top; y < height; ++y) {
        bitmap.CopyColorRow(y, row.data());
        left = background.FindContent(row, 0, left, count).value_or(left);
        right = background.FindContent(row, width - 1, right, count).value_or(right);
    }
    if (!start)
        return right == 0 ? Whole(bitmap) : QRect(0, 0, right + 1, height);
    return { QPoint(left, top), QPoint(std::max(left, right), firstContent(height - 1, -1, -1)->y()) };
}

QRect IEInnerCropRect(const TIEBitmap& bitmap, int tolerance, TRGB backgroundColor, double cropThreshold)
{
    const TBackground background { backgroundColor, tolerance };
    const auto isBorder = [&](int x1, int y1, int x2, int y2) {
        return cropThreshold < double(background.CountIn(bitmap, x1, y1, x2, y2)) / (x2 - x1 + y2 - y1);
    };
    for (QRect rect = Whole(bitmap); rect.width() > 1 && rect.height() > 1;) {
        const int x1 = rect.left(), y1 = rect.top(), x2 = rect.right(), y2 = rect.bottom();
        const QRect peeled = rect.adjusted(
            isBorder(x1, y1, x1, y2), isBorder(x1, y1, x2, y1), -isBorder(x2, y1, x2, y2), -isBorder(x1, y2, x2, y2));
        if (peeled == rect)
            return rect;
        rect = peeled;
    }
    return Whole(bitmap);
}

QRect IEAutoCrop2Rect(const TIEBitmap& bitmap, double borderRate)
{
    if (bitmap.IsEmpty())
        return {};
    std::vector<TRGB> row(size_t(bitmap.Width()));
    std::vector<int64_t> columnSums(row.size()), rowSums;
    for (int y = 0; y < bitmap.Height(); ++y) {
        bitmap.CopyColorRow(y, row.data());
        int64_t sum = 0;
        for (size_t x = 0; x < row.size(); ++x) {
            const int brightness = (row[x].r + row[x].g + row[x].b) / 3;
            columnSums[x] += brightness;
            sum += brightness;
        }
        rowSums.push_back(sum);
    }
    const auto [left, right] = PlainRange(columnSums, borderRate);
    const auto [top, bottom] = PlainRange(rowSums, borderRate);
    return { QPoint(left, top), QPoint(right, bottom) };
}

QRect IEFindAlphaBounds(const TIEBitmap& bitmap, int threshold)
{
    if (!bitmap.HasAlphaChannel())
        return Whole(bitmap);
    int left = bitmap.Width(), top = bitmap.Height(), right = -1, bottom = -1;
    std::vector<uint8_t> alpha(size_t(bitmap.Width()));
    const auto visible = [threshold](uint8_t value) { return value > threshold; };
    for (int y = 0; y < bitmap.Height(); ++y) {
        bitmap.CopyAlphaRow(y, alpha.data());
        const auto first = std::find_if(alpha.begin(), alpha.end(), visible);
        if (first == alpha.end())
            continue;
        left = std::min(left, int(first - alpha.begin()));
        right = std::max(right, int(alpha.rend() - std::find_if(alpha.rbegin(), alpha.rend(), visible)) - 1);
        top = std::min(top, y);
        bottom = y;
    }
    return { QPoint(left, top), QPoint(right, bottom) };
}
