#include "imaging/processing/resample/WeighColors.h"

#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/resample/SeparableResample.h"

#include <cmath>

namespace {

// The highest level times full alpha: half of what fits, since filters overshoot.
constexpr int Whole = 32767;

template <typename Sample> class TWeighing
{
public:
    TWeighing(const TIEBitmap& source, const TIEBitmap& alpha, TIEBitmap& target, TResampleFilter filter)
        : fSource(source)
        , fAlpha(alpha)
        , fTarget(target)
        , fStep(size_t(target.ChannelCount()))
        , fColumns(TIEResampleAxis::Between(source.Width(), target.Width(), filter))
        , fRows(TIEResampleAxis::Between(source.Height(), target.Height(), filter))
        , fProducts(IEWorkBitmap(source.Width(), source.Height(), ie16g))
        , fWeights(IEWorkBitmap(target.Width(), target.Height(), ie16g))
        , fSums(IEWorkBitmap(target.Width(), target.Height(), ie16g))
    { }

    void Run()
    {
        Resample(fWeights, [](const Sample*, size_t) { return Highest; });
        for (size_t channel = 0; channel < fStep; ++channel) {
            Resample(fSums, [=, this](const Sample* row, size_t x) { return row[x * fStep + channel]; });
            Write(channel);
        }
    }

private:
    static constexpr Sample Highest = Sample(-1);

    // `level(row, x)` answers what is weighed.
    template <typename Level> void Resample(TIEBitmap& sums, const Level& level)
    {
        IEForStripes(TIEArea::Of(fSource), {}, [&](int first, int end, const TIERowDone&) {
            std::vector<TRGB> colors(size_t(fSource.Width()));
            for (int y = first; y < end; ++y) {
                const bool converted = fSource.PixelFormat() != fTarget.PixelFormat();
                if (converted)
                    fSource.CopyColorRow(y, colors.data());
                const Sample* row =
                    converted ? reinterpret_cast<const Sample*>(colors.data()) : fSource.Scanline<Sample>(y);
                const uint8_t* alpha = fAlpha.Scanline(y);
                uint16_t* products = fProducts.Scanline<uint16_t>(y);
                for (size_t x = 0; x < colors.size(); ++x)
                    products[x] = uint16_t(float(level(row, x)) * alpha[x] * (float(Whole) / (255.f * Highest)) + 0.5f);
            }
        });
        IEResampleLevels(fProducts, sums, fColumns, fRows, { 0, 0, sums.Width(), sums.Height() });
    }

    // Where nothing can be seen the colours stay, for when they are uncovered.
    void Write(size_t channel)
    {
        IEForRows(TIEArea::Of(fTarget), {}, [&](int y) {
            const uint16_t *sums = fSums.Scanline<uint16_t>(y), *weights = fWeights.Scanline<uint16_t>(y);
            Sample* levels = fTarget.Scanline<Sample>(y) + channel;
            for (size_t x = 0; x < size_t(fTarget.Width()); ++x)
                if (weights[x] > 0 && weights[x] != Whole)
                    levels[x * fStep] = Sample(std::min(float(sums[x]) * Highest / weights[x] + 0.5f, float(Highest)));
        });
    }

    const TIEBitmap &fSource, &fAlpha;
    TIEBitmap& fTarget;
    size_t fStep;
    TIEResampleAxis fColumns, fRows;
    TIEBitmap fProducts, fWeights, fSums;
};

} // namespace

void IEWeighResampledColors(const TIEBitmap& source, const TIEBitmap& alpha, TIEBitmap& target, TResampleFilter filter)
{
    if (target.PixelFormat() == ie16g || target.PixelFormat() == ie48RGB)
        TWeighing<uint16_t>(source, alpha, target, filter).Run();
    else
        TWeighing<uint8_t>(source, alpha, target, filter).Run();
}
