#include "imaging/processing/pixels/HiddenColors.h"

#include "imaging/processing/pixels/BitRows.h"
#include "imaging/processing/pixels/ColorRows.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cstring>
#include <vector>

namespace {

constexpr int Layers = 32; // of pixels around what can be seen that get their neighbours' colours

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

// Covers the hidden pixels layer by layer, from the visible ones outwards. `weights` is the alpha plane, where covered
// pixels get the weight of their neighbours.
template <typename Sample> class TCover
{
public:
    TCover(TIEBitmap& bitmap, TIEBitmap& weights)
        : fBitmap(bitmap)
        , fWeights(weights)
        , fStep(size_t(bitmap.ChannelCount()))
        , fChannels(std::min<size_t>(fStep, 3))
    { }

    void Run()
    {
        const TWeighedColor mean = MeanOfVisible();
        if (mean.Weight == 0)
            return;
        std::vector<QPoint> layer;
        for (int y = 0; y < fBitmap.Height(); ++y)
            for (int x = 0; x < fBitmap.Width(); ++x)
                if (Weight(x, y) == 0) {
                    mean.Write(Pixel(x, y), fChannels);
                    if (Around(x, y).Weight > 0)
                        layer.emplace_back(x, y);
                }
        for (int i = 0; i < Layers && !layer.empty(); ++i)
            layer = CoverLayer(layer);
    }

private:
    Sample* Pixel(int x, int y) { return fBitmap.Scanline<Sample>(y) + size_t(x) * fStep; }
    uint8_t& Weight(int x, int y) { return fWeights.Scanline(y)[x]; }

    TWeighedColor MeanOfVisible()
    {
        TWeighedColor mean;
        for (int y = 0; y < fBitmap.Height(); ++y)
            for (int x = 0; x < fBitmap.Width(); ++x)
                mean.Add(Pixel(x, y), fChannels, Weight(x, y));
        return mean;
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
                if (Weight(x, y) == 0)
                    next.emplace_back(x, y);
            });
        const auto key = [](QPoint p) { return std::pair(p.y(), p.x()); };
        std::ranges::sort(next, {}, key);
        next.erase(std::ranges::unique(next).begin(), next.end());
        return next;
    }

    TIEBitmap& fBitmap;
    TIEBitmap& fWeights;
    size_t fStep, fChannels;
};

void CoverBits(TIEBitmap& bitmap, TIEBitmap& weights)
{
    TIEBitmap levels = IEWorkBitmap(bitmap.Width(), bitmap.Height(), ie8g);
    for (int y = 0; y < bitmap.Height(); ++y)
        for (int x = 0; x < bitmap.Width(); ++x)
            levels.Scanline(y)[x] = IEGetBit(bitmap.Scanline(y), size_t(x)) ? 255 : 0;
    TCover<uint8_t>(levels, weights).Run();
    for (int y = 0; y < bitmap.Height(); ++y)
        for (int x = 0; x < bitmap.Width(); ++x)
            IESetBit(bitmap.Scanline(y), size_t(x), levels.Scanline(y)[x] > 127);
}

} // namespace

TIEHiddenColors::TIEHiddenColors(TIEBitmap& bitmap)
    : fBitmap(bitmap)
{
    constexpr TIEPixelFormats Mixable = { ie1g, ie8g, ie16g, ie24RGB, ie32RGB, ie48RGB };
    if (!Mixable.Contains(bitmap.PixelFormat()) || !Keep())
        return;
    if (bitmap.PixelFormat() == ie1g)
        CoverBits(bitmap, fWeights);
    else if (bitmap.PixelFormat() == ie16g || bitmap.PixelFormat() == ie48RGB)
        TCover<uint16_t>(bitmap, fWeights).Run();
    else
        TCover<uint8_t>(bitmap, fWeights).Run();
    fWeights.FreeImage();
}

TIEHiddenColors::TIEHiddenColors(TIEBitmap& bitmap, TColor color)
    : fBitmap(bitmap)
{
    if (!Keep())
        return;
    for (int y = 0; y < bitmap.Height(); ++y)
        for (int x = 0; x < bitmap.Width(); ++x)
            if (fWeights.Scanline(y)[x] == 0)
                bitmap.SetPixels(x, y, IEResolvedRGB(color));
    fWeights.FreeImage();
}

bool TIEHiddenColors::Keep()
{
    if (!fBitmap.HasAlphaChannel(true))
        return false;
    fWeights = IEWorkBitmap(fBitmap.Width(), fBitmap.Height(), ie8g);
    bool hides = false;
    for (int y = 0; y < fBitmap.Height(); ++y) {
        fBitmap.CopyAlphaRow(y, fWeights.Scanline(y));
        hides = hides || std::memchr(fWeights.Scanline(y), 0, size_t(fBitmap.Width()));
    }
    if (hides)
        fBefore = IECopyOfArea(fBitmap, TIEArea::Of(fBitmap), fBitmap.PixelFormat() == ie32RGB);
    return hides;
}

void TIEHiddenColors::PutBack()
{
    if (fBefore.IsEmpty() || fBitmap.PixelFormat() != fBefore.PixelFormat() || fBitmap.Width() != fBefore.Width()
        || fBitmap.Height() != fBefore.Height())
        return;
    std::vector<uint8_t> alpha(size_t(fBitmap.Width()));
    const size_t size = size_t(fBitmap.BitCount() / 8);
    for (int y = 0; y < fBitmap.Height(); ++y) {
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
}
