#include "imaging/bitmap/quantizer/BoxQuantizer.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Rounding.h"

#include <cmath>
#include <optional>

namespace {

constexpr int Bins = TIEBoxQuantizer::Bins;
using THistogram = std::vector<uint32_t>; // pixels in each cell

// Axis 0 is red, 1 green, 2 blue.
struct TBox
{
    int Low[3] = { 0, 0, 0 };
    int High[3] = { Bins, Bins, Bins }; // one past the last bin
    int64_t Pixels = 0;
    int64_t Counts[3][Bins] = {}; // pixels in each bin of each axis
    double Mean[3] = {};
    double Variance = 0;

    bool Measure(const THistogram& histogram, int64_t imagePixels);
    std::optional<int> CutOn(int axis) const;
};

template <typename TVisitor> void ForEachCell(const TBox& box, const TVisitor& visit)
{
    for (int r = box.Low[0]; r < box.High[0]; ++r)
        for (int g = box.Low[1]; g < box.High[1]; ++g)
            for (int b = box.Low[2]; b < box.High[2]; ++b)
                visit(size_t((r * Bins + g) * Bins + b), r, g, b);
}

// Counts the box's pixels, shrinks it to where there are any, and finds its mean and variance. False if it is empty.
bool TBox::Measure(const THistogram& histogram, int64_t imagePixels)
{
    Pixels = 0;
    std::fill_n(&Counts[0][0], 3 * Bins, 0);
    ForEachCell(*this, [&](size_t cell, int r, int g, int b) {
        const uint32_t count = histogram[cell];
        Pixels += count;
        Counts[0][r] += count;
        Counts[1][g] += count;
        Counts[2][b] += count;
    });
    if (Pixels == 0)
        return false;
    Variance = 0;
    for (int axis = 0; axis < 3; ++axis) {
        const int64_t* counts = Counts[axis];
        while (counts[Low[axis]] == 0)
            ++Low[axis];
        while (counts[High[axis] - 1] == 0)
            --High[axis];
        double sum = 0, squares = 0;
        for (int bin = Low[axis]; bin < High[axis]; ++bin) {
            sum += double(counts[bin]) * bin;
            squares += double(counts[bin]) * bin * bin;
        }
        Mean[axis] = sum / double(Pixels);
        Variance += squares - Mean[axis] * Mean[axis] * double(Pixels);
    }
    Variance /= double(imagePixels);
    return true;
}

// The last bin of the lower half, where the halves differ most.
std::optional<int> TBox::CutOn(int axis) const
{
    const int low = Low[axis], high = High[axis];
    if (high == low + 1)
        return std::nullopt;
    const double mean = Mean[axis];
    const int64_t* counts = Counts[axis];
    const int first = IERound((low + mean) / 2), last = std::min(IERound((high + mean) / 2), high - 1);
    int64_t below = 0;
    for (int bin = low; bin < first; ++bin)
        below += counts[bin];
    double part = 0, best = -1;
    std::optional<int> cut;
    for (int bin = first; bin <= last; ++bin) {
        below += counts[bin];
        if (below == Pixels)
            break;
        part += double(counts[bin]) * bin / double(Pixels);
        const double score = double(below) / double(Pixels - below) * (mean - part) * (mean - part);
        if (score > best) {
            best = score;
            cut = bin;
        }
    }
    return cut;
}

struct THalves
{
    TBox Lower, Upper;
    double Variance() const { return Lower.Variance + Upper.Variance; }
};

// Along the axis that leaves the least variance.
std::optional<THalves> Split(const TBox& box, const THistogram& histogram, int64_t imagePixels)
{
    std::optional<THalves> best;
    for (int axis = 0; axis < 3; ++axis) {
        const std::optional<int> cut = box.CutOn(axis);
        if (!cut)
            continue;
        THalves halves { box, box };
        halves.Lower.High[axis] = halves.Upper.Low[axis] = *cut + 1;
        if (halves.Lower.Measure(histogram, imagePixels) && halves.Upper.Measure(histogram, imagePixels)
            && (!best || halves.Variance() < best->Variance()))
            best = halves;
    }
    return best;
}

} // namespace

TIEBoxQuantizer::TIEBoxQuantizer(const TIEBitmap& image, std::span<TRGB> colorMap)
    : fBoxOfCell(size_t(Bins * Bins * Bins))
{
    THistogram histogram(fBoxOfCell.size());
    for (int y = 0; y < image.Height(); ++y) {
        const TRGB* row = image.Scanline<TRGB>(y);
        for (int x = 0; x < image.Width(); ++x)
            ++histogram[CellOf(row[x])];
    }

    const int64_t pixels = int64_t(image.Width()) * image.Height();
    std::vector<TBox> boxes(1);
    boxes[0].Measure(histogram, pixels);
    while (boxes.size() < colorMap.size()) {
        const auto widest = std::max_element(
            boxes.begin(), boxes.end(), [](const TBox& a, const TBox& b) { return a.Variance < b.Variance; });
        if (widest->Variance <= 0)
            break;
        if (const std::optional<THalves> halves = Split(*widest, histogram, pixels)) {
            *widest = halves->Lower;
            boxes.push_back(halves->Upper);
        } else {
            widest->Variance = 0;
        }
    }

    std::fill(colorMap.begin(), colorMap.end(), TRGB {});
    for (size_t i = 0; i < boxes.size(); ++i) {
        const auto level = [&](int axis) { return uint8_t(IERound(boxes[i].Mean[axis]) * 255 / (Bins - 1)); };
        colorMap[i] = { level(2), level(1), level(0) };
        ForEachCell(boxes[i], [&](size_t cell, int, int, int) { fBoxOfCell[cell] = uint16_t(i); });
    }
}
