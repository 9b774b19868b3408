#include "imaging/processing/enhance/Retinex.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/enhance/RecursiveFilter.h"
#include "imaging/processing/pixels/AlphaPlane.h"
#include "imaging/processing/pixels/NearLevel.h"
#include "imaging/processing/pixels/Stages.h"

#include <cmath>
#include <vector>

namespace {

float SigmaOf(int scale, int count, int curve, double highest)
{
    const double logarithmic = std::pow(highest - 2, double(scale) / count);
    switch (count > 2 ? curve : -1) {
    case 0:
        return float(2 + logarithmic);
    case 1:
        return float(highest - logarithmic);
    case 2:
        return float(2 + highest / count * scale);
    default:
        return float(scale == 0 ? highest / 2 : scale == 1 ? highest : 0);
    }
}

// Young and van Vliet, "Recursive implementation of the Gaussian filter", 1995.
TIERecursion GaussianOf(double sigma)
{
    const double q = sigma >= 2.5 ? 0.98711 * sigma - 0.96330
        : sigma >= 0.5            ? 3.97156 - 4.14554 * std::sqrt(1 - 0.26891 * sigma)
                                  : 0.1147705;
    const double q2 = q * q, q3 = q2 * q;
    const double b0 = 1.57825 + 2.44413 * q + 1.4281 * q2 + 0.422205 * q3;
    const double b1 = (2.44413 * q + 2.85619 * q2 + 1.26661 * q3) / b0;
    const double b2 = -(1.4281 * q2 + 1.26661 * q3) / b0, b3 = 0.422205 * q3 / b0;
    return { 1 - (b1 + b2 + b3), b1, b2, b3 };
}

// Each line goes on in its mirror images on both sides, as far as the blur reaches.
void Blur(TIEPlane<float>& plane, double sigma, const TIEProgressEvent& onProgress)
{
    const TIERecursion gaussian = GaussianOf(sigma);
    const auto imagesFor = [reach = 4 * sigma](
                               int length) { return reach > 0 ? int(std::min(reach / length, 99.0)) + 1 : 1; };
    const auto filter = [&](TIELanes* line, int length) {
        const int images = imagesFor(length);
        for (int i = 1; i <= images; ++i) {
            std::reverse_copy(line - (i - 1) * length, line - (i - 2) * length, line - i * length);
            std::reverse_copy(line + (i - 1) * length, line + i * length, line + i * length);
        }
        gaussian.Run(line - images * length, (2 * images + 1) * length, 1);
        gaussian.Run(line + (images + 1) * length - 1, (images + 1) * length, -1);
    };
    IEFilterRowsAndColumns(plane, imagesFor(std::min(plane.Width(), plane.Height())), filter, onProgress);
}

float Logarithm(float value)
{
    constexpr float OfSmallestDouble = -744.44007f;
    return value > 0 ? std::log(value) : OfSmallestDouble;
}

class TRetinex
{
public:
    TRetinex(TIEBitmap& bitmap, bool luminance)
        : fBitmap(bitmap)
        , fArea(TIEArea::Of(bitmap))
        , fLuminance(luminance)
        , fBlurred(fArea.x2, fArea.y2)
    {
        for (int channel = 0; channel < (luminance ? 1 : 3); ++channel)
            fResults.emplace_back(fArea.x2, fArea.y2);
        for (size_t i = 0; i < fLogarithms.size(); ++i)
            fLogarithms[i] = Logarithm(float(i));
    }

    void AddScale(double sigma, float share, const TIEProgressEvent& onProgress)
    {
        TIEStages stages(onProgress);
        const double part = 100.0 / double(fResults.size());
        for (size_t c = 0; c < fResults.size(); ++c) {
            ForInputs(c, [&](int x, int y, int input, int) { fBlurred[y][x] = float(input); });
            Blur(fBlurred, sigma, stages.Between(double(c) * part, double(c + 1) * part));
            ForInputs(c, [&](int x, int y, int input, int) {
                fResults[c][y][x] += (fLogarithms[size_t(input)] - Logarithm(fBlurred[y][x])) * share;
            });
        }
    }

    void RestoreColors()
    {
        for (size_t c = 0; c < fResults.size(); ++c)
            ForInputs(c, [&](int x, int y, int input, int allInputs) {
                fResults[c][y][x] *= fLogarithms[128] + fLogarithms[size_t(input)] - fLogarithms[size_t(allInputs)];
            });
    }

    // The mean and the standard deviation.
    std::pair<double, double> Spread() const
    {
        const TIEVisible visible(fBitmap);
        std::vector<std::array<double, 3>> rows(size_t(fArea.y2));
        IEForRows(fArea, {}, [&](int y) {
            double sum = 0, squares = 0, count = 0;
            visible.ForRuns(y, 0, fArea.x2, [&](int first, int end) {
                for (const TIEPlane<float>& result : fResults) {
                    for (const double value : std::span(result[y] + first, result[y] + end)) {
                        sum += value;
                        squares += value * value;
                    }
                }
                count += double(fResults.size()) * (end - first);
            });
            rows[size_t(y)] = { sum, squares, count };
        });
        double mean = 0, meanSquare = 0, total = 0;
        for (const auto& [sum, squares, count] : rows) {
            mean += sum;
            meanSquare += squares;
            total += count;
        }
        mean /= std::max(total, 1.0);
        meanSquare /= std::max(total, 1.0);
        return { mean, std::sqrt(std::max(0.0, meanSquare - mean * mean)) };
    }

    void WriteBack(double lowest, double range)
    {
        IEForColorRows(fBitmap, fArea, {}, [&](auto* pixels, int count, int y) {
            for (int x = 0; x < count; ++x) {
                const auto level = [&](size_t c) {
                    return IELimit255(IETrunc((fResults[c][y][x] - lowest) * 255 / range));
                };
                const TRGB color = fLuminance ? WithLuma({ pixels[x].b, pixels[x].g, pixels[x].r }, level(0))
                                              : TRGB { level(0), level(1), level(2) };
                pixels[x].b = color.b;
                pixels[x].g = color.g;
                pixels[x].r = color.r;
            }
        });
    }

private:
    // The chroma is found in whole numbers, so that gray stays gray.
    static TRGB WithLuma(TRGB c, int luma)
    {
        const int cb = (-16874 * c.r - 33126 * c.g + 50000 * c.b + 12800000) / 100000 - 128;
        const int cr = (50000 * c.r - 41869 * c.g - 8131 * c.b + 12800000) / 100000 - 128;
        return { IETruncLevel(luma + 1.772 * cb), IETruncLevel(luma - 0.34414 * cb - 0.71414 * cr),
            IETruncLevel(luma + 1.402 * cr) };
    }

    // `visit(x, y, input, sum of the pixel's inputs)`; an input is a level plus 1.
    template <typename Visit> void ForInputs(size_t channel, const Visit& visit)
    {
        IEForColorRows(std::as_const(fBitmap), fArea, {}, [&](const auto* pixels, int count, int y) {
            if (fLuminance) {
                for (int x = 0; x < count; ++x)
                    visit(x, y, IELuma(pixels[x]) + 1, IELuma(pixels[x]) + 1);
                return;
            }
            for (int x = 0; x < count; ++x) {
                const auto [b, g, r] = TRGB { pixels[x].b, pixels[x].g, pixels[x].r };
                visit(x, y, (channel == 0 ? b : channel == 1 ? g : r) + 1, b + g + r + 3);
            }
        });
    }

    TIEBitmap& fBitmap;
    TIEArea fArea;
    bool fLuminance;
    TIEPlane<float> fBlurred;
    std::vector<TIEPlane<float>> fResults;
    std::array<float, 3 * 256 + 1> fLogarithms;
};

} // namespace

void IERetinex(TIEBitmap& bitmap, int scaleCount, int scaleCurve, double variance, int scaleHigh, bool luminance,
    const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception(IEColorFormats, 6060111) || bitmap.IsEmpty() || scaleCount < 1)
        return;
    if (bitmap.IsBlank()) // else errors of rounding would be stretched
        return;
    TIEStages stages(onProgress);
    stages.Report(0);
    TRetinex retinex(bitmap, luminance);
    stages.Report(10);
    const double part = 50.0 / scaleCount;
    for (int i = 0; i < scaleCount; ++i)
        retinex.AddScale(SigmaOf(i, scaleCount, scaleCurve, scaleHigh), 1 / float(scaleCount),
            stages.Between(20 + i * part, 20 + (i + 1) * part));
    stages.Report(80);
    retinex.RestoreColors();
    const auto [mean, deviation] = retinex.Spread();
    stages.Report(90);
    const double half = float(variance) * deviation;
    retinex.WriteBack(mean - half, half == 0 ? 1 : 2 * half);
    stages.Report(100);
}
