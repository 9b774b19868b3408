#include "imaging/processing/pixels/HiddenColors.h"

#include "imaging/processing/pixels/BitRows.h"
#include "imaging/processing/pixels/ColorRows.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <array>

namespace {

constexpr int Layers = 16; // of pixels around what can be seen that get their neighbours' colours
constexpr int AsGoodAsHidden = 16; // where faint pixels are covered, what shows less

template <typename Sample, size_t Count> using TPixelOf = std::array<Sample, Count>;

// Calls `work` with a pixel of the bitmap's size, so that the loops know it.
template <typename Work> void WithPixel(const TIEBitmap& bitmap, const Work& work)
{
    const int size = bitmap.BitCount() / 8;
    if (bitmap.PixelFormat() == ie16g || bitmap.PixelFormat() == ie48RGB)
        size == 2 ? work(TPixelOf<uint16_t, 1>()) : work(TPixelOf<uint16_t, 3>());
    else
        size == 1       ? work(TPixelOf<uint8_t, 1>())
            : size == 3 ? work(TPixelOf<uint8_t, 3>())
                        : work(TPixelOf<uint8_t, 4>());
}

template <typename Pixel> using SampleOf = typename Pixel::value_type;
template <typename Pixel> constexpr size_t ColorsOf = std::min<size_t>(std::tuple_size_v<Pixel>, 3);

// Its numbers hold the sums of a few neighbours, or those of a whole picture.
template <typename Pixel, typename Number = uint32_t> struct TWeighedColor
{
    std::array<Number, ColorsOf<Pixel>> Sums = {};
    Number Weight = 0;

    void Add(const Pixel& pixel, Number weight)
    {
        for (size_t c = 0; c < Sums.size(); ++c)
            Sums[c] += pixel[c] * weight;
        Weight += weight;
    }
    void Write(Pixel& pixel) const
    {
        for (size_t c = 0; c < Sums.size(); ++c)
            pixel[c] = SampleOf<Pixel>((Sums[c] + Weight / 2) / Weight);
    }
};

// What pixels that show clearly less than one next to them are to their neighbours: the less they show, the more like
// what is around them.
template <typename Pixel> class TFaintColors
{
public:
    TFaintColors(const TIEBitmap& bitmap, const TIEBitmap& alpha)
        : fBitmap(bitmap)
        , fAlpha(alpha)
    { }

    // Writes those of row y; the others stay.
    void WriteRow(int y, Pixel* row) const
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
                WritePixel({ x, y }, top, bottom, own, all, row[x]);
    }

private:
    void WritePixel(QPoint at, int top, int bottom, int alpha, int most, Pixel& pixel) const
    {
        TWeighedColor<Pixel> around;
        for (int y = top; y <= bottom; ++y)
            for (int x = std::max(at.x() - 1, 0); x <= std::min(at.x() + 1, fBitmap.Width() - 1); ++x)
                around.Add(fBitmap.Scanline<Pixel>(y)[x], fAlpha.Scanline(y)[x]);
        Pixel color;
        around.Write(color);
        for (size_t c = 0; c < ColorsOf<Pixel>; ++c)
            pixel[c] = SampleOf<Pixel>((pixel[c] * alpha + color[c] * (most - alpha) + most / 2) / most);
    }

    const TIEBitmap &fBitmap, &fAlpha;
};

// Covers the hidden pixels layer by layer, from the visible ones outwards.
template <typename Pixel> class TCover
{
public:
    TCover(TIEBitmap& bitmap, const TIEBitmap& alpha, int leastAlpha)
        : fBitmap(bitmap)
        , fWeights(alpha)
        , fWaiting(IEWorkBitmap(alpha.Width(), alpha.Height(), ie8g))
    {
        if (leastAlpha > 1)
            IEForRows(TIEArea::Of(fWeights), {}, [&](int y) {
                IERunVectorised([=, weights = fWeights.Scanline(y), width = fWeights.Width()] {
                    for (int x = 0; x < width; ++x)
                        weights[x] = weights[x] < leastAlpha ? 0 : weights[x];
                });
            });
    }

    void Run()
    {
        const TMean mean = MeanOfVisible();
        if (mean.Weight == 0)
            return;
        std::vector<std::vector<QPoint>> rims(size_t(fBitmap.Height()));
        IEForRows(TIEArea::Of(fBitmap), {}, [&](int y) { rims[size_t(y)] = CoverRow(y, mean); });
        for (const std::vector<QPoint>& rim : rims)
            fLayer.insert(fLayer.end(), rim.begin(), rim.end());
        for (int i = 0; i < Layers && !fLayer.empty(); ++i)
            CoverLayer();
    }

private:
    using TMean = TWeighedColor<Pixel, uint64_t>;

    Pixel& PixelAt(int x, int y) { return fBitmap.Scanline<Pixel>(y)[x]; }
    uint8_t& Weight(int x, int y) { return fWeights.Scanline(y)[x]; }

    TMean MeanOfVisible()
    {
        std::vector<TMean> rows(size_t(fBitmap.Height()));
        IEForRows(TIEArea::Of(fBitmap), {}, [&](int y) {
            const Pixel* pixels = fBitmap.Scanline<Pixel>(y);
            const uint8_t* weights = fWeights.Scanline(y);
            TMean sum;
            for (int x = 0; x < fBitmap.Width(); ++x)
                sum.Add(pixels[x], weights[x]);
            rows[size_t(y)] = sum;
        });
        TMean mean;
        for (const TMean& row : rows) {
            std::ranges::transform(mean.Sums, row.Sums, mean.Sums.begin(), std::plus());
            mean.Weight += row.Weight;
        }
        return mean;
    }

    // Gives the row's hidden pixels this colour, and answers those next to visible ones.
    std::vector<QPoint> CoverRow(int y, const TMean& color)
    {
        const int width = fBitmap.Width();
        const uint8_t* rows[] = { fWeights.Scanline(std::max(y - 1, 0)), fWeights.Scanline(y),
            fWeights.Scanline(std::min(y + 1, fBitmap.Height() - 1)) };
        std::vector<uint8_t> seen(size_t(width + 2)); // in the column, from the one before the first
        for (int x = 0; x < width; ++x)
            seen[size_t(x + 1)] = rows[0][x] | rows[1][x] | rows[2][x];
        std::vector<QPoint> rim;
        Pixel far;
        color.Write(far);
        Pixel* pixels = fBitmap.Scanline<Pixel>(y);
        for (int x = 0; x < width; ++x) {
            if (rows[1][x] > 0)
                continue;
            std::copy_n(far.begin(), ColorsOf<Pixel>, pixels[x].begin());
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

    TWeighedColor<Pixel> Around(int x, int y)
    {
        TWeighedColor<Pixel> color;
        ForNeighbours(x, y, [&](int column, int row) { color.Add(PixelAt(column, row), Weight(column, row)); });
        return color;
    }

    // And finds the next one.
    void CoverLayer()
    {
        fColors.clear();
        for (const QPoint p : fLayer)
            fColors.push_back(Around(p.x(), p.y()));
        for (size_t i = 0; i < fLayer.size(); ++i) {
            fColors[i].Write(PixelAt(fLayer[i].x(), fLayer[i].y()));
            Weight(fLayer[i].x(), fLayer[i].y()) = uint8_t(std::clamp<uint64_t>(fColors[i].Weight, 1, 255));
        }
        fNext.clear();
        for (const QPoint p : fLayer)
            ForNeighbours(p.x(), p.y(), [&](int x, int y) {
                if (Weight(x, y) == 0 && !std::exchange(fWaiting.Scanline(y)[x], 1))
                    fNext.emplace_back(x, y);
            });
        fLayer.swap(fNext);
    }

    TIEBitmap& fBitmap;
    TIEBitmap fWeights; // alpha, where covered pixels get the weight of their neighbours
    TIEBitmap fWaiting; // not 0 for those that are in a layer
    std::vector<QPoint> fLayer, fNext;
    std::vector<TWeighedColor<Pixel>> fColors; // of the layer
};

void CoverBits(TIEBitmap& bitmap, const TIEBitmap& alpha)
{
    TIEBitmap levels = IEWorkBitmap(bitmap.Width(), bitmap.Height(), ie8g);
    for (int y = 0; y < bitmap.Height(); ++y)
        for (int x = 0; x < bitmap.Width(); ++x)
            levels.Scanline(y)[x] = IEGetBit(bitmap.Scanline(y), size_t(x)) ? 255 : 0;
    TCover<TPixelOf<uint8_t, 1>>(levels, alpha, 1).Run();
    for (int y = 0; y < bitmap.Height(); ++y)
        for (int x = 0; x < bitmap.Width(); ++x)
            IESetBit(bitmap.Scanline(y), size_t(x), levels.Scanline(y)[x] > 127);
}

// Whatever the work did with a faint pixel, it differs from its neighbours as before.
template <typename Pixel> void GiveBackDifference(Pixel& pixel, const Pixel& before, const Pixel& covered)
{
    for (size_t c = 0; c < ColorsOf<Pixel>; ++c)
        pixel[c] = SampleOf<Pixel>(std::clamp<int>(pixel[c] + before[c] - covered[c], 0, SampleOf<Pixel>(-1)));
}

void ColorHidden(TIEBitmap& bitmap, const uint8_t* alpha, int y, TRGB color)
{
    const int width = bitmap.Width(), first = int(std::find(alpha, alpha + width, 0) - alpha);
    if (first == width)
        return;
    bitmap.SetPixels(first, y, color);
    if (bitmap.PixelFormat() == ie1g) {
        for (int x = first + 1; x < width; ++x)
            if (alpha[x] == 0)
                bitmap.SetPixels(x, y, color);
        return;
    }
    WithPixel(bitmap, [&]<typename Pixel>(Pixel) {
        Pixel* row = bitmap.Scanline<Pixel>(y);
        for (int x = first + 1; x < width; ++x)
            if (alpha[x] == 0)
                row[x] = row[first];
    });
}

} // namespace

TIEHiddenColors::TIEHiddenColors(TIEBitmap& bitmap, TIEHiddenPixels covers)
    : fBitmap(bitmap)
{
    constexpr TIEPixelFormats Mixable = { ie1g, ie8g, ie16g, ie24RGB, ie32RGB, ie48RGB };
    if (covers == iehpInStep || !Mixable.Contains(bitmap.PixelFormat()) || !Keep())
        return;
    if (bitmap.PixelFormat() == ie1g) {
        CoverBits(bitmap, fAlpha);
        return;
    }
    WithPixel(bitmap, [&]<typename Pixel>(Pixel) {
        if (covers == iehpFaintToo) {
            const TFaintColors<Pixel> faint(fBefore, fAlpha);
            IEForRows(TIEArea::Of(bitmap), {}, [&](int y) { faint.WriteRow(y, bitmap.Scanline<Pixel>(y)); });
        }
        TCover<Pixel>(bitmap, fAlpha, covers == iehpFaintToo ? AsGoodAsHidden : 1).Run();
    });
    if (covers == iehpFaintToo)
        fCovered = IECopyOfArea(bitmap, TIEArea::Of(bitmap), bitmap.PixelFormat() == ie32RGB);
}

TIEHiddenColors::TIEHiddenColors(TIEBitmap& bitmap, TColor color)
    : fBitmap(bitmap)
{
    if (!Keep())
        return;
    for (int y = 0; y < bitmap.Height(); ++y)
        ColorHidden(bitmap, fAlpha.Scanline(y), y, IEResolvedRGB(color));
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
    const int width = fBitmap.Width();
    IEForStripes(TIEArea::Of(fBitmap), {}, [&](int first, int end, const TIERowDone&) {
        std::vector<uint8_t> alpha(static_cast<size_t>(width));
        for (int y = first; y < end; ++y) {
            fBitmap.CopyAlphaRow(y, alpha.data());
            if (fBitmap.PixelFormat() == ie1g) {
                for (size_t x = 0; x < alpha.size(); ++x)
                    if (alpha[x] == 0)
                        IESetBit(fBitmap.Scanline(y), x, IEGetBit(fBefore.Scanline(y), x));
                continue;
            }
            WithPixel(fBitmap, [&]<typename Pixel>(Pixel) {
                Pixel* row = fBitmap.Scanline<Pixel>(y);
                const Pixel* before = fBefore.Scanline<Pixel>(y);
                const Pixel* covered = fCovered.IsEmpty() ? nullptr : fCovered.Scanline<Pixel>(y);
                const uint8_t* alphaBefore = fAlpha.Scanline(y);
                for (int x = 0; x < width; ++x)
                    if (alpha[size_t(x)] == 0)
                        row[x] = before[x];
                    else if (covered && alphaBefore[x] % 255 > 0)
                        GiveBackDifference(row[x], before[x], covered[x]);
            });
        }
    });
}
