#include "imaging/processing/pixels/HiddenColors.h"

#include "imaging/processing/pixels/BitRows.h"
#include "imaging/processing/pixels/ColorRows.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cstring>
#include <vector>

namespace {

constexpr int Layers = 32; // of pixels around what can be seen that get their neighbours' colours
constexpr int AsGoodAsHidden = 16; // where faint pixels are covered, what shows less

struct TWeighedColor
{
    std::array<uint64_t, 3> Sums = {};
    uint64_t Weight = 0;

    template <typename Sample> void Add(const Sample* pixel, size_t channels, uint64_t weight)
    {
        for (size_t c = 0; c < channels; ++c)
            Sums[c] += pixel[c] * weight;
        Weight += weight;
    }
    template <typename Sample> void Write(Sample* pixel, size_t channels) const
    {
        for (size_t c = 0; c < channels; ++c)
            pixel[c] = Sample((Sums[c] + Weight / 2) / Weight);
    }
};

// What pixels that show clearly less than one next to them are to their neighbours: the less they show, the more like
// what is around them.
template <typename Sample> class TFaintColors
{
public:
    TFaintColors(const TIEBitmap& bitmap, const TIEBitmap& alpha)
        : fBitmap(bitmap)
        , fAlpha(alpha)
        , fStep(size_t(bitmap.ChannelCount()))
        , fChannels(std::min<size_t>(fStep, 3))
    { }

    // Writes those of row y; the others stay.
    void WriteRow(int y, Sample* row) const
    {
        const int top = std::max(y - 1, 0), bottom = std::min(y + 1, fBitmap.Height() - 1), width = fBitmap.Width();
        const uint8_t* alpha = fAlpha.Scanline(y);
        std::vector<uint8_t> columns(size_t(width + 2)), most(static_cast<size_t>(width));
        IERunVectorised([=, above = fAlpha.Scanline(top), below = fAlpha.Scanline(bottom), highest = columns.data() + 1,
                            most = most.data()] {
            for (int x = 0; x < width; ++x)
                highest[x] = std::max(alpha[x], std::max(above[x], below[x]));
            for (int x = 0; x < width; ++x)
                most[x] = std::max(highest[x], std::max(highest[x - 1], highest[x + 1]));
        });
        for (int x = 0; x < width; ++x)
            if (const int own = alpha[x], all = most[size_t(x)]; own > 0 && own * 8 < all * 7)
                WritePixel({ x, y }, top, bottom, own, all, row + size_t(x) * fStep);
    }

private:
    void WritePixel(QPoint at, int top, int bottom, int alpha, int most, Sample* pixel) const
    {
        TWeighedColor around;
        for (int y = top; y <= bottom; ++y)
            for (int x = std::max(at.x() - 1, 0); x <= std::min(at.x() + 1, fBitmap.Width() - 1); ++x)
                around.Add(fBitmap.Scanline<Sample>(y) + size_t(x) * fStep, fChannels, fAlpha.Scanline(y)[x]);
        Sample color[4];
        around.Write(color, fChannels);
        for (size_t c = 0; c < fChannels; ++c)
            pixel[c] = Sample((pixel[c] * alpha + color[c] * (most - alpha) + most / 2) / most);
    }

    const TIEBitmap &fBitmap, &fAlpha;
    size_t fStep, fChannels;
};

// Covers the hidden pixels layer by layer, from the visible ones outwards.
template <typename Sample> class TCover
{
public:
    TCover(TIEBitmap& bitmap, const TIEBitmap& alpha, int leastAlpha)
        : fBitmap(bitmap)
        , fWeights(alpha)
        , fWaiting(IEWorkBitmap(alpha.Width(), alpha.Height(), ie8g))
        , fStep(size_t(bitmap.ChannelCount()))
        , fChannels(std::min<size_t>(fStep, 3))
    {
        if (leastAlpha > 1)
            IEForRows(TIEArea::Of(fWeights), {}, [&](int y) {
                for (uint8_t& weight : std::span(fWeights.Scanline(y), size_t(fWeights.Width())))
                    weight = weight < leastAlpha ? 0 : weight;
            });
    }

    void Run()
    {
        const TWeighedColor mean = MeanOfVisible();
        if (mean.Weight == 0)
            return;
        Sample far[4];
        mean.Write(far, fChannels);
        std::vector<std::vector<QPoint>> rims(size_t(fBitmap.Height()));
        IEForRows(TIEArea::Of(fBitmap), {}, [&](int y) { rims[size_t(y)] = CoverRow(y, far); });
        std::vector<QPoint> layer;
        for (const std::vector<QPoint>& rim : rims)
            layer.insert(layer.end(), rim.begin(), rim.end());
        for (int i = 0; i < Layers && !layer.empty(); ++i)
            layer = CoverLayer(layer);
    }

private:
    Sample* Pixel(int x, int y) { return fBitmap.Scanline<Sample>(y) + size_t(x) * fStep; }
    uint8_t& Weight(int x, int y) { return fWeights.Scanline(y)[x]; }

    TWeighedColor MeanOfVisible()
    {
        std::vector<TWeighedColor> rows(size_t(fBitmap.Height()));
        IEForRows(TIEArea::Of(fBitmap), {}, [&](int y) {
            TWeighedColor sum;
            for (int x = 0; x < fBitmap.Width(); ++x)
                sum.Add(Pixel(x, y), fChannels, Weight(x, y));
            rows[size_t(y)] = sum;
        });
        TWeighedColor mean;
        for (const TWeighedColor& row : rows) {
            std::ranges::transform(mean.Sums, row.Sums, mean.Sums.begin(), std::plus());
            mean.Weight += row.Weight;
        }
        return mean;
    }

    // Gives the row's hidden pixels this colour, and answers those next to visible ones.
    std::vector<QPoint> CoverRow(int y, const Sample* color)
    {
        const int width = fBitmap.Width();
        const uint8_t* rows[] = { fWeights.Scanline(std::max(y - 1, 0)), fWeights.Scanline(y),
            fWeights.Scanline(std::min(y + 1, fBitmap.Height() - 1)) };
        std::vector<uint8_t> seen(size_t(width + 2)); // in the column, from the one before the first
        for (int x = 0; x < width; ++x)
            seen[size_t(x + 1)] = rows[0][x] | rows[1][x] | rows[2][x];
        std::vector<QPoint> rim;
        for (int x = 0; x < width; ++x) {
            if (rows[1][x] > 0)
                continue;
            std::copy_n(color, fChannels, Pixel(x, y));
            if (const uint8_t* around = &seen[size_t(x)]; around[0] | around[1] | around[2])
                rim.emplace_back(x, y);
        }
        return rim;
    }

    template <typename Visit> void ForNeighbours(int x, int y, const Visit& visit)
    {
        for (int row = std::max(y - 1, 0); row <= std::min(y + 1, fBitmap.Height() - 1); ++row)
            for (int column = std::max(x - 1, 0); column <= std::min(x + 1, fBitmap.Width() - 1); ++column)
                visit(column, row);
    }

    TWeighedColor Around(int x, int y)
    {
        TWeighedColor color;
        ForNeighbours(x, y, [&](int column, int row) {
            if (const uint8_t weight = Weight(column, row))
                color.Add(Pixel(column, row), fChannels, weight);
        });
        return color;
    }

    // Answers the next layer.
    std::vector<QPoint> CoverLayer(const std::vector<QPoint>& layer)
    {
        std::vector<TWeighedColor> colors;
        for (const QPoint p : layer)
            colors.push_back(Around(p.x(), p.y()));
        for (size_t i = 0; i < layer.size(); ++i) {
            colors[i].Write(Pixel(layer[i].x(), layer[i].y()), fChannels);
            Weight(layer[i].x(), layer[i].y()) = uint8_t(std::clamp<uint64_t>(colors[i].Weight, 1, 255));
        }
        std::vector<QPoint> next;
        for (const QPoint p : layer)
            ForNeighbours(p.x(), p.y(), [&](int x, int y) {
                if (Weight(x, y) == 0 && !std::exchange(fWaiting.Scanline(y)[x], 1))
                    next.emplace_back(x, y);
            });
        return next;
    }

    TIEBitmap& fBitmap;
    TIEBitmap fWeights; // alpha, where covered pixels get the weight of their neighbours
    TIEBitmap fWaiting; // not 0 for those that are in a layer
    size_t fStep, fChannels;
};

void CoverBits(TIEBitmap& bitmap, const TIEBitmap& alpha)
{
    TIEBitmap levels = IEWorkBitmap(bitmap.Width(), bitmap.Height(), ie8g);
    for (int y = 0; y < bitmap.Height(); ++y)
        for (int x = 0; x < bitmap.Width(); ++x)
            levels.Scanline(y)[x] = IEGetBit(bitmap.Scanline(y), size_t(x)) ? 255 : 0;
    TCover<uint8_t>(levels, alpha, 1).Run();
    for (int y = 0; y < bitmap.Height(); ++y)
        for (int x = 0; x < bitmap.Width(); ++x)
            IESetBit(bitmap.Scanline(y), size_t(x), levels.Scanline(y)[x] > 127);
}

template <typename Sample> void CoverFaint(TIEBitmap& bitmap, const TIEBitmap& before, const TIEBitmap& alpha)
{
    const TFaintColors<Sample> faint(before, alpha);
    IEForRows(TIEArea::Of(bitmap), {}, [&](int y) { faint.WriteRow(y, bitmap.Scanline<Sample>(y)); });
}

// Whatever the work did with a faint pixel, it differs from its neighbours as before.
template <typename Sample>
void GiveBackDifferences(TIEBitmap& bitmap, const TIEBitmap& before, const TIEBitmap& covered, const TIEBitmap& alpha)
{
    const int channels = bitmap.ChannelCount();
    IEForRows(TIEArea::Of(bitmap), {}, [&](int y) {
        const Sample *old = before.Scanline<Sample>(y), *seen = covered.Scanline<Sample>(y);
        Sample* row = bitmap.Scanline<Sample>(y);
        for (int x = 0; x < bitmap.Width(); ++x)
            for (int i = x * channels; alpha.Scanline(y)[x] % 255 > 0 && i < x * channels + std::min(channels, 3); ++i)
                row[i] = Sample(std::clamp<int>(row[i] + old[i] - seen[i], 0, Sample(-1)));
    });
}

bool HasWords(const TIEBitmap& bitmap)
{
    return bitmap.PixelFormat() == ie16g || bitmap.PixelFormat() == ie48RGB;
}

} // namespace

TIEHiddenColors::TIEHiddenColors(TIEBitmap& bitmap, TCovers covers)
    : fBitmap(bitmap)
{
    constexpr TIEPixelFormats Mixable = { ie1g, ie8g, ie16g, ie24RGB, ie32RGB, ie48RGB };
    if (!Mixable.Contains(bitmap.PixelFormat()) || !Keep())
        return;
    const bool faintToo = covers == FaintToo && bitmap.PixelFormat() != ie1g;
    const int hidden = faintToo ? AsGoodAsHidden : 1;
    if (faintToo)
        (HasWords(bitmap) ? CoverFaint<uint16_t> : CoverFaint<uint8_t>)(bitmap, fBefore, fAlpha);
    if (bitmap.PixelFormat() == ie1g)
        CoverBits(bitmap, fAlpha);
    else if (HasWords(bitmap))
        TCover<uint16_t>(bitmap, fAlpha, hidden).Run();
    else
        TCover<uint8_t>(bitmap, fAlpha, hidden).Run();
    if (faintToo)
        fCovered = IECopyOfArea(bitmap, TIEArea::Of(bitmap), bitmap.PixelFormat() == ie32RGB);
}

TIEHiddenColors::TIEHiddenColors(TIEBitmap& bitmap, TColor color)
    : fBitmap(bitmap)
{
    if (!Keep())
        return;
    for (int y = 0; y < bitmap.Height(); ++y)
        for (int x = 0; x < bitmap.Width(); ++x)
            if (fAlpha.Scanline(y)[x] == 0)
                bitmap.SetPixels(x, y, IEResolvedRGB(color));
}

bool TIEHiddenColors::Keep()
{
    if (!fBitmap.HasAlphaChannel(true))
        return false;
    fAlpha = IEWorkBitmap(fBitmap.Width(), fBitmap.Height(), ie8g);
    IEForRows(TIEArea::Of(fBitmap), {}, [&](int y) { fBitmap.CopyAlphaRow(y, fAlpha.Scanline(y)); });
    fBefore = IECopyOfArea(fBitmap, TIEArea::Of(fBitmap), fBitmap.PixelFormat() == ie32RGB);
    return true;
}

void TIEHiddenColors::PutBack()
{
    if (fBefore.IsEmpty() || fBitmap.PixelFormat() != fBefore.PixelFormat() || fBitmap.Width() != fBefore.Width()
        || fBitmap.Height() != fBefore.Height())
        return;
    if (!fCovered.IsEmpty())
        (HasWords(fBitmap) ? GiveBackDifferences<uint16_t> : GiveBackDifferences<uint8_t>)(fBitmap, fBefore, fCovered,
            fAlpha);
    const size_t size = size_t(fBitmap.BitCount() / 8);
    IEForStripes(TIEArea::Of(fBitmap), {}, [&](int first, int end, const TIERowDone&) {
        std::vector<uint8_t> alpha(size_t(fBitmap.Width()));
        for (int y = first; y < end; ++y) {
            fBitmap.CopyAlphaRow(y, alpha.data());
            for (size_t x = 0; x < alpha.size(); ++x) {
                if (alpha[x] > 0)
                    continue;
                if (size == 0)
                    IESetBit(fBitmap.Scanline(y), x, IEGetBit(fBefore.Scanline(y), x));
                else
                    std::memcpy(fBitmap.Scanline(y) + x * size, fBefore.Scanline(y) + x * size, size);
            }
        }
    });
}
