#include "imaging/processing/enhance/LocalAdaptation.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/colour/Recolor.h"
#include "imaging/processing/enhance/RecursiveFilter.h"
#include "imaging/processing/pixels/Stages.h"

#include <cmath>
#include <numeric>

namespace {

// The filter of Young, van Vliet and Verbeek (2002), started at the far end as Triggs and Sdika (2006) show.
class TGaussian
{
public:
    explicit TGaussian(double sigma)
    {
        const double q =
            sigma < 3.556 ? 0.0561 * sigma * sigma + 0.5784 * sigma - 0.2568 : 0.9804 * (sigma - 3.556) + 2.5091;
        const double d = (q * q + 2.21566 * q + 3.2037296485) * (q + 1.1668);
        const double a1 = q * (3 * q * q + 6.76492 * q + 5.7889617365) / d;
        const double a2 = -q * q * (3 * q + 3.38246) / d, a3 = q * q * q / d;
        fGain = 3.7381117538698 / d;
        fCausal = { 1, a1, a2, a3 };
        fAnticausal = { fGain * fGain, a1, a2, a3 };
        fBoundaryScale = 1 / ((1 + a1 - a2 + a3) * (1 - a1 - a2 - a3) * (1 + a2 + a3 * (a1 - a3)));
        fBoundary = { { { 1 - a2 - a1 * a3 - a3 * a3, (a1 + a3) * (a2 + a1 * a3), a3 * (a1 + a2 * a3) },
            { a1 + a2 * a3, -(a2 - 1) * (a2 + a1 * a3), -a3 * (a2 + a1 * a3 + a3 * a3 - 1) },
            { a2 + a1 * a3 + a1 * a1 - a2 * a2, a3 + a1 * a2 + a2 * a2 * a3 - a1 * a3 * a3 - a3 * a3 * a3 - a2 * a3,
                a3 * (a1 + a2 * a3) } } };
    }

    void operator()(TIELanes* line, int length) const
    {
        TIELanes* last = line + length - 1;
        const TIELanes lastInput = *last;
        for (size_t lane = 0; lane < lastInput.size(); ++lane)
            line[-1][lane] = line[-2][lane] = line[-3][lane] = line[0][lane] / fGain;
        fCausal.Run(line, length, 1);
        for (size_t lane = 0; lane < lastInput.size(); ++lane) {
            const double steady = lastInput[lane] / fGain;
            const std::array excess = { last[0][lane] - steady, last[-1][lane] - steady, last[-2][lane] - steady };
            for (size_t i = 0; i < 3; ++i) {
                const double echo = std::inner_product(excess.begin(), excess.end(), fBoundary[i].begin(), 0.0);
                last[i][lane] = fGain * fGain * (echo * fBoundaryScale + steady / fGain);
            }
        }
        fAnticausal.Run(last - 1, length - 1, -1);
    }

private:
    double fGain, fBoundaryScale;
    TIERecursion fCausal, fAnticausal;
    std::array<std::array<double, 3>, 3> fBoundary;
};

TIEPlane<float> LuminanceOf(const TIEBitmap& bitmap, const TIEProgressEvent& onProgress)
{
    TIEPlane<float> luminance(bitmap.Width(), bitmap.Height());
    IEForRows(luminance.Area(), onProgress, [&](int y) {
        const TRGB* pixels = bitmap.Scanline<TRGB>(y);
        std::transform(
            pixels, pixels + bitmap.Width(), luminance[y], [](TRGB color) { return float(IELuma(color)) / 255; });
    });
    return luminance;
}

void Adapt(TIEPlane<float>& luminance, TIEPlane<float>& around, double sigma, const TIEProgressEvent& onProgress)
{
    const int width = luminance.Width(), height = luminance.Height();
    std::vector<double> sums(static_cast<size_t>(height));
    IEForRows(luminance.Area(), {}, [&](int y) {
        // Long black runs would let the recursion fade into denormal numbers, which are many times slower.
        std::transform(luminance[y], luminance[y + 1], around[y], [](float value) { return value + 1e-20f; });
        sums[size_t(y)] = std::accumulate(luminance[y], luminance[y + 1], 0.0);
    });
    const auto halfMean = float(0.5 * std::accumulate(sums.begin(), sums.end(), 0.0) / (double(width) * height));
    IEFilterRowsAndColumns(around, 0, TGaussian(sigma), onProgress);
    IEForRows(luminance.Area(), {}, [&](int y) {
        std::transform(luminance[y], luminance[y + 1], around[y], luminance[y], [halfMean](float own, float blurred) {
            const float level = blurred + halfMean;
            return own + level > 0 ? own * (level + 1) / (own + level) : 0;
        });
    });
}

TIELevelTable GammaTable(double gamma)
{
    return IEMakeLevelTable([&](int level) { return IERound(255 * std::pow(level / 255.0, 1 / gamma)); });
}

void Recolor(TIEBitmap& bitmap, const TIEPlane<float>& adapted, double gamma, const TIEProgressEvent& onProgress)
{
    TIELevelTable input = GammaTable(2.2);
    input[0] = 1;
    const TIELevelTable output = GammaTable(gamma);
    IEForRows(TIEArea::Of(bitmap), onProgress, [&](int y) {
        const float* luminance = adapted[y];
        for (TRGB& pixel : std::span(bitmap.Scanline<TRGB>(y), size_t(bitmap.Width()))) {
            const double gain = 255.0 * *luminance++ / input[size_t(IELuma(pixel))];
            const auto level = [&](uint8_t old) { return output[IELimit255(IETrunc(input[old] * gain))]; };
            pixel = { level(pixel.b), level(pixel.g), level(pixel.r) };
        }
    });
}

} // namespace

void IEAdaptLuminance(TIEBitmap& bitmap, double gamma, int saturation, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception(ie24RGB, 6060114) || bitmap.IsEmpty())
        return;
    if (!(gamma > 0))
        throw EIEException("Invalid Gamma value");
    TIEStages stages(onProgress);
    TIEPlane<float> luminance = LuminanceOf(bitmap, stages.Between(0, 9));
    TIEPlane<float> around(luminance.Width(), luminance.Height());
    Adapt(luminance, around, 3, stages.Between(9, 45));
    Adapt(luminance, around, 1.5, stages.Between(45, 81));
    Recolor(bitmap, luminance, gamma, stages.Between(81, 90));
    IEScaleSaturation(bitmap, TIEArea::Of(bitmap), saturation, stages.Between(90, 99));
}
