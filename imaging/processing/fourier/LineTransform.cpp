#include "imaging/processing/fourier/LineTransform.h"

#include "imaging/bitmap/Vectorise.h"

#include <cmath>
#include <numbers>

namespace {

IE_VECTORISED
void Combine(TIEComplexLanes* __restrict first, TIEComplexLanes* __restrict second, int count, float cosine, float sine)
{
    for (int i = 0; i < count; ++i) {
        TIEComplexLanes &a = first[i], &b = second[i];
#pragma GCC unroll 1
        for (size_t lane = 0; lane < TIEComplexLanes::Count; ++lane) {
            const float real = b.Real[lane] * cosine - b.Imag[lane] * sine,
                        imag = b.Real[lane] * sine + b.Imag[lane] * cosine;
            b.Real[lane] = a.Real[lane] - real;
            b.Imag[lane] = a.Imag[lane] - imag;
            a.Real[lane] += real;
            a.Imag[lane] += imag;
        }
    }
}

} // namespace

TIELineTransform::TIELineTransform(int length, TDirection direction)
    : fReversed(size_t(length))
    , fScale(float(1 / std::sqrt(length)))
{
    for (size_t i = 1; i < fReversed.size(); ++i)
        fReversed[i] = fReversed[i / 2] / 2 + (i % 2 ? length / 2 : 0);
    for (int block = 0; block < length / 2; ++block) {
        const double angle = 2 * std::numbers::pi * PlaceOf(2 * block) / length;
        fTwiddles.push_back({ float(std::cos(angle)), float(int(direction) * std::sin(angle)) });
    }
}

// Depth first, so that the small blocks stay in the cache.
void TIELineTransform::Butterflies(TIEComplexLanes* line, int start, int half) const
{
    if (half == 0)
        return;
    const auto [cosine, sine] = fTwiddles[size_t(start / (2 * half))];
    Combine(line + start, line + start + half, half, cosine, sine);
    if (half > 1) {
        Butterflies(line, start, half / 2);
        Butterflies(line, start + half, half / 2);
    }
}
