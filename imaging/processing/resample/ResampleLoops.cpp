#include "imaging/processing/resample/ResampleLoops.h"

#include "imaging/bitmap/Pixels.h"
#include "imaging/bitmap/Vectorise.h"

#ifdef __x86_64__
#include <emmintrin.h>
#else // the same functions, made of what the processor has
#define SIMDE_ENABLE_NATIVE_ALIASES
#include <simde/x86/sse2.h>
#endif

#include <cmath>
#include <cstring>
#include <limits>

namespace {

using Run = TIEResampleAxis::Run;

template <typename Sample> Sample Limited(int64_t value)
{
    return Sample(std::clamp<int64_t>(value, 0, std::numeric_limits<Sample>::max()));
}

template <typename Sample> Sample Mean(const Sample* source, size_t step, const int16_t* weights, const Run& run)
{
    int64_t sum = run.divisor / 2; // to round
    for (int i = 0; i < run.count; ++i)
        sum += int64_t(weights[i]) * source[size_t(i) * step];
    // The half keeps exact multiples from falling short; much faster than a division of whole numbers.
    return Limited<Sample>(int64_t((double(std::max<int64_t>(sum, 0)) + 0.5) / run.divisor));
}

// Eight pixels at a time.
inline int GraySum(const uint8_t* source, const int16_t* weights, int count)
{
    const __m128i zero = _mm_setzero_si128();
    __m128i sums = zero;
    for (int i = 0; i < count; i += 8) {
        const __m128i levels = _mm_unpacklo_epi8(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(source + i)), zero);
        sums =
            _mm_add_epi32(sums, _mm_madd_epi16(levels, _mm_loadu_si128(reinterpret_cast<const __m128i*>(weights + i))));
    }
    sums = _mm_add_epi32(sums, _mm_shuffle_epi32(sums, _MM_SHUFFLE(1, 0, 3, 2)));
    return _mm_cvtsi128_si32(_mm_add_epi32(sums, _mm_shuffle_epi32(sums, _MM_SHUFFLE(2, 3, 0, 1))));
}

// Four sums divided by a number whose reciprocal is given; half of it was added before, to round. The other half keeps
// exact multiples from falling short.
inline __m128i Quotients(__m128i sums, __m128 reciprocal)
{
    return _mm_cvttps_epi32(_mm_mul_ps(_mm_add_ps(_mm_cvtepi32_ps(sums), _mm_set1_ps(0.5f)), reciprocal));
}

inline void StorePixel(__m128i levels, uint8_t* dest)
{
    const __m128i words = _mm_packs_epi32(levels, levels);
    const int pixel = _mm_cvtsi128_si32(_mm_packus_epi16(words, words));
    std::memcpy(dest, &pixel, 4);
}

// The weighted sums of blue, green and red over a run of pixels, four pixels at a time.
inline __m128i ColorSums(const uint8_t* source, const int16_t* weights, int count, int half)
{
    const __m128i zero = _mm_setzero_si128();
    __m128i sums = _mm_set1_epi32(half);
    for (int i = 0; i < count; i += 4, source += 16, weights += 4) {
        const __m128i pixels = _mm_loadu_si128(reinterpret_cast<const __m128i*>(source));
        // Channel by channel pixel 0 beside 2, then 1 beside 3; their weights in the same order.
        const __m128i pairs = _mm_unpacklo_epi8(pixels, _mm_srli_si128(pixels, 8));
        const __m128i factors =
            _mm_shufflelo_epi16(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(weights)), _MM_SHUFFLE(3, 1, 2, 0));
        sums = _mm_add_epi32(
            sums, _mm_madd_epi16(_mm_unpacklo_epi8(pairs, zero), _mm_shuffle_epi32(factors, _MM_SHUFFLE(0, 0, 0, 0))));
        sums = _mm_add_epi32(
            sums, _mm_madd_epi16(_mm_unpackhi_epi8(pairs, zero), _mm_shuffle_epi32(factors, _MM_SHUFFLE(1, 1, 1, 1))));
    }
    return sums;
}

// 16 values of several rows, two rows at a time.
inline __m128i CombinedBytes(
    const uint8_t* const* rows, const int16_t* weights, const Run& run, size_t offset, __m128 reciprocal)
{
    const __m128i zero = _mm_setzero_si128(), half = _mm_set1_epi32(run.divisor / 2);
    __m128i sums[4] = { half, half, half, half };
    for (int i = 0; i < run.count; i += 2) {
        const int next = i + 1 < run.count ? i + 1 : i; // its weight is 0 then
        const __m128i upper = _mm_loadu_si128(reinterpret_cast<const __m128i*>(rows[i] + offset));
        const __m128i lower = _mm_loadu_si128(reinterpret_cast<const __m128i*>(rows[next] + offset));
        int pair;
        std::memcpy(&pair, weights + i, 4);
        const __m128i factors = _mm_set1_epi32(pair);
        const __m128i low = _mm_unpacklo_epi8(upper, lower);
        const __m128i high = _mm_unpackhi_epi8(upper, lower);
        sums[0] = _mm_add_epi32(sums[0], _mm_madd_epi16(_mm_unpacklo_epi8(low, zero), factors));
        sums[1] = _mm_add_epi32(sums[1], _mm_madd_epi16(_mm_unpackhi_epi8(low, zero), factors));
        sums[2] = _mm_add_epi32(sums[2], _mm_madd_epi16(_mm_unpacklo_epi8(high, zero), factors));
        sums[3] = _mm_add_epi32(sums[3], _mm_madd_epi16(_mm_unpackhi_epi8(high, zero), factors));
    }
    return _mm_packus_epi16(_mm_packs_epi32(Quotients(sums[0], reciprocal), Quotients(sums[1], reciprocal)),
        _mm_packs_epi32(Quotients(sums[2], reciprocal), Quotients(sums[3], reciprocal)));
}

// Whole numbers in double precision: exact for every sum that can occur, and fast for words as well as bytes. Compiled
// into the functions below, for each kind of processor.
template <typename Sample>
[[gnu::always_inline]] inline void MeanOfRows(
    const Sample* const* rows, const int16_t* weights, const Run& run, Sample* dest, size_t count)
{
    constexpr size_t Block = 512;
    constexpr int Highest = std::numeric_limits<Sample>::max();
    const double reciprocal = 1.0 / run.divisor;
    double sums[Block];
    for (size_t begin = 0; begin < count; begin += Block) {
        const size_t size = std::min(Block, count - begin);
        std::fill_n(sums, size, run.divisor / 2 + 0.5);
        for (int row = 0; row < run.count; ++row) {
            const double weight = weights[row];
            const Sample* values = rows[row] + begin;
            for (size_t i = 0; i < size; ++i)
                sums[i] += weight * values[i];
        }
        for (size_t i = 0; i < size; ++i)
            dest[begin + i] = Sample(std::min(std::max(int(sums[i] * reciprocal), 0), Highest));
    }
}

IE_VECTORISED
void WeighRows(const float* const* rows, const int16_t* weights, const Run& run, float* dest, size_t count)
{
    std::fill_n(dest, count, 0.0F);
    for (int row = 0; row < run.count; ++row) {
        const float weight = float(weights[row]) / float(run.divisor);
        for (size_t i = 0; i < count; ++i)
            dest[i] += weight * rows[row][i];
    }
}

// Pixels of four bytes to pixels of `Channels` bytes.
template <int Channels>
void StretchColorRow(const uint8_t* source, uint8_t* dest, const TIEResampleAxis& columns, int first, int last)
{
    for (int x = first; x <= last; ++x, dest += Channels) {
        const Run& run = columns[x];
        const uint8_t* from = source + size_t(run.first) * 4;
        if (run.divisor <= IELargestFastDivisor) {
            const __m128i sums = ColorSums(from, columns.Weights(run), run.count, run.divisor / 2);
            StorePixel(Quotients(sums, _mm_set1_ps(1.0f / float(run.divisor))), dest);
        } else {
            for (int c = 0; c < Channels; ++c)
                dest[c] = Mean(from + c, 4, columns.Weights(run), run);
        }
    }
}

} // namespace

void IEStretchColorRow(const uint8_t* source, uint8_t* dest, const TIEResampleAxis& columns, int first, int last)
{
    StretchColorRow<3>(source, dest, columns, first, last);
}

void IEStretchAlphaColorRow(const uint8_t* source, uint8_t* dest, const TIEResampleAxis& columns, int first, int last)
{
    StretchColorRow<4>(source, dest, columns, first, last);
}

void IEStretchGrayRow(const uint8_t* source, uint8_t* dest, const TIEResampleAxis& columns, int first, int last)
{
    for (int x = first; x <= last; ++x, ++dest) {
        const Run& run = columns[x];
        const uint8_t* from = source + run.first;
        if (run.divisor > IELargestFastDivisor) {
            *dest = Mean(from, 1, columns.Weights(run), run);
        } else {
            const int sum = GraySum(from, columns.Weights(run), run.count) + run.divisor / 2;
            *dest = IELimit255(int((float(sum) + 0.5f) * (1.0f / float(run.divisor))));
        }
    }
}

void IEStretchWeighedRow(const float* source, float* dest, const TIEResampleAxis& columns, int first, int last)
{
    for (int x = first; x <= last; ++x, dest += 4) {
        const Run& run = columns[x];
        const int16_t* weights = columns.Weights(run);
        const float* from = source + size_t(run.first) * 4;
        __m128 sum = _mm_setzero_ps();
        for (int i = 0; i < run.count; ++i)
            sum = _mm_add_ps(sum, _mm_mul_ps(_mm_set1_ps(weights[i]), _mm_loadu_ps(from + i * 4)));
        _mm_storeu_ps(dest, _mm_mul_ps(sum, _mm_set1_ps(1 / float(run.divisor))));
    }
}

void IECombineRows(const uint8_t* const* rows, const TIEResampleAxis& axis, const Run& run, uint8_t* dest, size_t count)
{
    const int16_t* weights = axis.Weights(run);
    if (run.divisor > IELargestFastDivisor) {
        MeanOfRows(rows, weights, run, dest, count);
        return;
    }
    const __m128 reciprocal = _mm_set1_ps(1.0f / float(run.divisor));
    size_t i = 0;
    for (; i + 16 <= count; i += 16)
        _mm_storeu_si128(reinterpret_cast<__m128i*>(dest + i), CombinedBytes(rows, weights, run, i, reciprocal));
    if (i < count) {
        const __m128i rest = CombinedBytes(rows, weights, run, i, reciprocal);
        std::memcpy(dest + i, &rest, count - i);
    }
}

void IECombineRows(const float* const* rows, const TIEResampleAxis& axis, const Run& run, float* dest, size_t count)
{
    WeighRows(rows, axis.Weights(run), run, dest, count);
}
