#include "imaging/processing/filters/GaussianBlur.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/pixels/Stages.h"
#include "imaging/processing/pixels/UnevenBlocks.h"
#include "imaging/processing/pixels/WeighedRows.h"

#include <cmath>
#include <cstring>
#include <vector>

#ifdef __x86_64__
#include <immintrin.h>
#endif

namespace {

constexpr int MaxReach = 100;
constexpr int One = 65536;

// The weights from the centre outwards, in 16.16 fixed point.
using TKernel = std::vector<int>;

TKernel MakeKernel(double radius)
{
    const auto bell = [radius](int i) { return std::exp(-(i / radius) * (i / radius) / 2); };
    double sum = 0;
    for (int i = -MaxReach; i <= MaxReach; ++i)
        sum += bell(i);
    TKernel kernel;
    for (int i = 0; i <= MaxReach; ++i)
        kernel.push_back(IERound(bell(i) * One / sum));
    while (kernel.size() > 2 && kernel.back() == 0)
        kernel.pop_back();
    return kernel;
}

// Both passes add up lines of bytes: shifted copies of one row, or the rows above and below. `lines` points at the
// centre's entry in a list that reaches as far as the kernel to both sides.
using TLines = const uint8_t* const*;

#ifdef __x86_64__
struct TWideSums
{
    __m256i Part[4];
};

struct TWidePair // 32 sums of two bytes
{
    __m256i Low, High;
};

[[gnu::target("avx2")]] inline TWidePair AddBytes(__m256i a, __m256i b)
{
    const __m256i ones = _mm256_set1_epi8(1);
    return { _mm256_maddubs_epi16(_mm256_unpacklo_epi8(a, b), ones),
        _mm256_maddubs_epi16(_mm256_unpackhi_epi8(a, b), ones) };
}

[[gnu::target("avx2")]] inline __m256i Load(const uint8_t* bytes)
{
    return _mm256_loadu_si256(reinterpret_cast<const __m256i*>(bytes));
}

[[gnu::target("avx2")]] inline void AddWeighted(TWideSums& sums, TWidePair a, int weightA, TWidePair b, int weightB)
{
    const __m256i weights = _mm256_set1_epi32(weightA | weightB << 16);
    const __m256i mixed[4] = { _mm256_unpacklo_epi16(a.Low, b.Low), _mm256_unpackhi_epi16(a.Low, b.Low),
        _mm256_unpacklo_epi16(a.High, b.High), _mm256_unpackhi_epi16(a.High, b.High) };
    for (int i = 0; i < 4; ++i)
        sums.Part[i] = _mm256_add_epi32(sums.Part[i], _mm256_madd_epi16(mixed[i], weights));
}

// Answers how many bytes it did. Weights have 15 bits here, so the centre's is taken as two halves and a rest.
[[gnu::target("avx2")]] int WeighLinesWide(TLines lines, const TKernel& kernel, uint8_t* out, int count)
{
    const int reach = int(kernel.size()) - 1;
    const int* weights = kernel.data();
    int x = 0;
    for (; x + 32 <= count; x += 32) {
        const __m256i half = _mm256_set1_epi32(One / 2), centre = Load(lines[0] + x);
        TWideSums sums = { { half, half, half, half } };
        AddWeighted(
            sums, AddBytes(centre, centre), weights[0] / 2, AddBytes(centre, _mm256_setzero_si256()), weights[0] % 2);
        for (int i = 1; i <= reach; i += 2) {
            const int next = std::min(i + 1, reach);
            AddWeighted(sums, AddBytes(Load(lines[-i] + x), Load(lines[i] + x)), weights[i],
                AddBytes(Load(lines[-next] + x), Load(lines[next] + x)), i < reach ? weights[next] : 0);
        }
        for (__m256i& part : sums.Part)
            part = _mm256_srli_epi32(part, 16);
        _mm256_storeu_si256(reinterpret_cast<__m256i*>(out + x),
            _mm256_packus_epi16(
                _mm256_packs_epi32(sums.Part[0], sums.Part[1]), _mm256_packs_epi32(sums.Part[2], sums.Part[3])));
    }
    return x;
}
#endif

void WeighLines(TLines lines, const TKernel& kernel, uint8_t* out, int count)
{
    int x = 0;
#ifdef __x86_64__
    if (__builtin_cpu_supports("avx2"))
        x = WeighLinesWide(lines, kernel, out, count);
#endif
    for (; x < count; ++x) {
        int sum = One / 2 + kernel[0] * lines[0][x];
        for (int i = 1; i < int(kernel.size()); ++i)
            sum += kernel[size_t(i)] * (lines[-i][x] + lines[i][x]);
        out[x] = IELimit255(sum >> 16);
    }
}

void BlurRows(TIEBitmap& bitmap, const TIEArea& area, const TKernel& kernel, const TIEProgressEvent& onProgress)
{
    const int reach = int(kernel.size()) - 1, step = bitmap.BitCount() / 8, length = area.Width() * step;
    IEForStripes(area, onProgress, [&](int first, int end, const TIERowDone& rowDone) {
        std::vector<uint8_t> padded(size_t(length + 2 * reach * step));
        std::vector<const uint8_t*> lines;
        for (int i = 0; i <= 2 * reach; ++i)
            lines.push_back(padded.data() + i * step);
        uint8_t* middle = padded.data() + reach * step;
        for (int y = first; y < end; ++y) {
            uint8_t* row = bitmap.Scanline(y) + area.x1 * step;
            std::copy_n(row, length, middle);
            for (int i = 0; i < reach * step; ++i) {
                padded[size_t(i)] = row[i % step];
                middle[length + i] = row[length - step + i % step];
            }
            WeighLines(lines.data() + reach, kernel, row, length);
            rowDone(y);
        }
    });
}

// Goes down a band of `length` bytes in place; a ring keeps the rows that are already overwritten.
void BlurBand(TIEBitmap& bitmap, const TIEArea& area, int offset, int length, const TKernel& kernel)
{
    const int reach = int(kernel.size()) - 1;
    std::vector<uint8_t> ring(size_t((reach + 1) * length));
    const auto kept = [&](int y) { return ring.data() + y % (reach + 1) * length; };
    std::vector<const uint8_t*> lines(size_t(2 * reach + 1));
    const uint8_t** centre = lines.data() + reach;
    for (int y = area.y1; y < area.y2; ++y) {
        uint8_t* row = bitmap.Scanline(y) + offset;
        std::copy_n(row, length, kept(y));
        for (int i = -reach; i <= reach; ++i) {
            const int line = std::clamp(y + i, area.y1, area.y2 - 1);
            centre[i] = line <= y ? kept(line) : bitmap.Scanline(line) + offset;
        }
        WeighLines(centre, kernel, row, length);
    }
}

void BlurColumns(TIEBitmap& bitmap, const TIEArea& area, const TKernel& kernel, const TIEProgressEvent& onProgress)
{
    constexpr int Vector = 32, VectorsInBand = 48; // the rows of a band stay in the cache
    const int step = bitmap.BitCount() / 8, length = area.Width() * step;
    const int threads = IEGlobalSettings().ImageProcThreads(int64_t(area.Width()) * area.Height());
    TIEThreadPool::RunStripes((length + Vector - 1) / Vector, threads, [&](int first, int end, int stripe) {
        for (int band = first; band < end; band += VectorsInBand) {
            const int bandEnd = std::min(band + VectorsInBand, end);
            BlurBand(bitmap, area, area.x1 * step + band * Vector, std::min(bandEnd * Vector, length) - band * Vector,
                kernel);
            if (stripe == 0 && onProgress)
                onProgress(99 * bandEnd / end);
        }
    });
}

// `sums` is moved on by the weighted pixels of a row.
void AddRow(float* sums, const float* row, size_t count, float weight)
{
    IERunVectorised([=] {
        for (size_t i = 0; i < count; ++i)
            sums[i] += weight * row[i];
    });
}

// The colours, each as far as it shows.
void BlurVisible(TIEBitmap& part, const TIEArea& block, const TKernel& kernel)
{
    const int reach = int(kernel.size()) - 1, last = part.Height() - 1;
    const auto weight = [&](int i) { return float(kernel[size_t(std::abs(i))]) / One; };
    const size_t width = size_t(part.Width()), values = size_t(4 * block.Width());
    const int top = std::max(block.y1 - reach, 0), bottom = std::min(block.y2 - 1 + reach, last);
    std::vector<float> padded(4 * (width + 2 * size_t(reach))), sums(values);
    std::vector<float> across(size_t(bottom - top + 1) * values); // the rows, blurred
    const auto row = [&](int y) { return across.data() + size_t(std::clamp(y, top, bottom) - top) * values; };
    float* middle = padded.data() + 4 * reach;
    for (int y = top; y <= bottom; ++y) {
        IEReadWeighedRow(part, y, middle);
        for (int i = 0; i < 4 * reach; ++i) {
            padded[size_t(i)] = middle[i % 4];
            middle[4 * width + size_t(i)] = middle[4 * width - 4 + size_t(i) % 4];
        }
        for (int i = -reach; i <= reach; ++i)
            AddRow(row(y), middle + 4 * (block.x1 + i), values, weight(i));
    }
    for (int y = block.y1; y < block.y2; ++y) {
        std::ranges::fill(sums, 0.0F);
        for (int i = -reach; i <= reach; ++i)
            AddRow(sums.data(), row(y + i), values, weight(i));
        IEWriteWeighedRow(sums.data(), part, y, block.x1, block.Width());
    }
}

} // namespace

void IEGaussianBlurArea(TIEBitmap& bitmap, const TIEArea& area, double radius, const TIEProgressEvent& onProgress)
{
    const TIEArea part = area.ClippedTo(bitmap);
    if (!(radius > 0) || part.IsEmpty() || !bitmap.CheckFormat({ ie8g, ie24RGB, ie32RGB }, false))
        return;
    const TKernel kernel = MakeKernel(radius);
    if (kernel[0] >= One)
        return;
    const int reach = int(kernel.size()) - 1;
    IEMixByAlpha(
        bitmap, part, part, { reach, reach }, onProgress,
        [&](TIEBitmap& around, const TIEArea& block) { BlurVisible(around, block, kernel); },
        [&](const TIEProgressEvent& onMixed) {
            TIEStages stages(onMixed);
            BlurRows(bitmap, part, kernel, stages.Between(0, 50));
            BlurColumns(bitmap, part, kernel, stages.Between(50, 100));
        });
}

void IEGaussianBlur(TIEBitmap& bitmap, double radius, const TIEProgressEvent& onProgress)
{
    if (bitmap.CheckFormat({ ie8g, ie24RGB }, false))
        IEGaussianBlurArea(bitmap, TIEArea::Of(bitmap), radius, onProgress);
}

void IEGaussianBlurRect8(TIEBitmap& plane, int x1, int y1, int x2, int y2, double radius)
{
    if (plane.PixelFormat() != ie8g || plane.IsEmpty() || radius < 1)
        return;
    const auto column = [&](int x) { return std::clamp(x, 0, plane.Width() - 1); };
    const auto row = [&](int y) { return std::clamp(y, 0, plane.Height() - 1); };
    IEGaussianBlurArea(plane, { column(x1), row(y1), column(x2) + 1, row(y2) + 1 }, radius);
}
