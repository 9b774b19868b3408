#include "imaging/processing/resample/WideColumns.h"

#include "imaging/processing/resample/ResampleLoops.h"

#include <cstring>

#ifdef __x86_64__
#include <immintrin.h>
#endif

static bool HasWideVectors()
{
#ifdef __x86_64__
    return __builtin_cpu_supports("avx2");
#else
    return false;
#endif
}

TIEWideColumns::TIEWideColumns(const TIEResampleAxis& columns, int first, int last, int sourceWidth, int pixelBytes)
    : fGroups((columns.LongestRun() + 3) / 4)
    , fPixelBytes(pixelBytes)
{
    if (!Allowed || !HasWideVectors() || fGroups * 4 > sourceWidth)
        return;
    const auto pairs = size_t(last - first) / 2 + 1;
    fPairs.resize(pairs);
    fWeights.resize(pairs * size_t(fGroups) * 8);
    for (int x = first; x <= last; ++x) {
        const TIEResampleAxis::Run& run = columns[x];
        if (run.divisor > IELargestFastDivisor)
            return;
        // Whole groups are read, so those at the right edge begin earlier.
        const int begin = std::min(run.first, sourceWidth - fGroups * 4);
        const auto pair = size_t(x - first) / 2, side = size_t(x - first) % 2;
        fPairs[pair].first[side] = begin * fPixelBytes;
        fPairs[pair].reciprocals[side] = 1.0f / float(run.divisor);
        fPairs[pair].halves[side] =
            float(run.divisor / 2) + 0.5f; // to round, and so that whole quotients don't fall short
        for (int i = 0; i < run.count; ++i) {
            const auto at = size_t(run.first - begin + i);
            fWeights[((pair * size_t(fGroups) + at / 4) * 2 + side) * 4 + at % 4] = columns.Weights(run)[i];
        }
    }
    fUsable = true;
}

#ifdef __x86_64__
namespace {

// Brings blue, green and red of two neighbouring pixels beside each other as words.
__attribute__((target("avx2"))) inline __m256i PixelPairs(int firstPixel, int pixelBytes)
{
    alignas(32) int8_t bytes[32];
    std::memset(bytes, -1, sizeof(bytes));
    for (int lane = 0; lane < 2; ++lane)
        for (int channel = 0; channel < 3; ++channel)
            for (int pixel = 0; pixel < 2; ++pixel)
                bytes[lane * 16 + channel * 4 + pixel * 2] = int8_t((firstPixel + pixel) * pixelBytes + channel);
    return _mm256_load_si256(reinterpret_cast<const __m256i*>(bytes));
}

__attribute__((target("avx2"))) inline __m256i Load(const uint8_t* low, const uint8_t* high)
{
    return _mm256_inserti128_si256(_mm256_castsi128_si256(_mm_loadu_si128(reinterpret_cast<const __m128i*>(low))),
        _mm_loadu_si128(reinterpret_cast<const __m128i*>(high)), 1);
}

// One number for each of two neighbouring pixels.
__attribute__((target("avx2"))) inline __m256 ForSides(const float (&both)[2])
{
    const __m128 numbers = _mm_castpd_ps(_mm_load_sd(reinterpret_cast<const double*>(both)));
    return _mm256_permutevar8x32_ps(_mm256_castps128_ps256(numbers), _mm256_setr_epi32(0, 0, 0, 0, 1, 1, 1, 1));
}

} // namespace

__attribute__((target("avx2"))) void TIEWideColumns::Stretch(const uint8_t* source, uint8_t* dest) const
{
    const __m256i firstTwo = PixelPairs(0, fPixelBytes), lastTwo = PixelPairs(2, fPixelBytes);
    const auto* weights = reinterpret_cast<const __m128i*>(fWeights.data());
    for (const Pair& pair : fPairs) {
        const uint8_t* left = source + pair.first[0];
        const uint8_t* right = source + pair.first[1];
        __m256i sums = _mm256_setzero_si256();
        for (int group = 0; group < fGroups; ++group) {
            const __m256i pixels = Load(left, right);
            const __m256i factors =
                _mm256_permute4x64_epi64(_mm256_castsi128_si256(_mm_loadu_si128(weights++)), _MM_SHUFFLE(1, 1, 0, 0));
            sums = _mm256_add_epi32(
                sums, _mm256_madd_epi16(_mm256_shuffle_epi8(pixels, firstTwo), _mm256_shuffle_epi32(factors, 0x00)));
            sums = _mm256_add_epi32(
                sums, _mm256_madd_epi16(_mm256_shuffle_epi8(pixels, lastTwo), _mm256_shuffle_epi32(factors, 0x55)));
            left += 4 * fPixelBytes;
            right += 4 * fPixelBytes;
        }
        const __m256i levels = _mm256_cvttps_epi32(
            _mm256_mul_ps(_mm256_add_ps(_mm256_cvtepi32_ps(sums), ForSides(pair.halves)), ForSides(pair.reciprocals)));
        const __m256i words = _mm256_packs_epi32(levels, levels);
        const __m256i bytes = _mm256_packus_epi16(words, words);
        const int first = _mm256_extract_epi32(bytes, 0), second = _mm256_extract_epi32(bytes, 4);
        std::memcpy(dest, &first, 4);
        std::memcpy(dest + 3, &second, 4);
        dest += 6;
    }
}
#else
void TIEWideColumns::Stretch(const uint8_t*, uint8_t*) const { }
#endif
