#include "imaging/processing/resample/AreaResample.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/ThreadPool.h"

#include <array>
#include <cmath>
#include <limits>
#include <vector>

namespace {

using FourWeights = std::array<double, 4>;

double CubicWeight(double x)
{
    x = std::abs(x);
    return x < 1 ? x * x * x - 2 * x * x + 1 : -x * x * x + 5 * x * x - 8 * x + 4;
}

// A piece of an axis that lies in one source pixel and one destination pixel.
struct Segment
{
    std::array<int, 4> pixels; // the source pixels from one before to two behind, repeated at the edges
    double length;
    double end; // where it ends inside the source pixel
    FourWeights cubic; // of `pixels` at that place

    Segment(int source, int sourceSize, double length, double end)
        : length(length)
        , end(end)
        , cubic { CubicWeight(end + 1), CubicWeight(end), CubicWeight(end - 1), CubicWeight(end - 2) }
    {
        const int last = sourceSize - 1;
        source = std::min(source, last);
        pixels = { std::max(source - 1, 0), source, std::min(source + 1, last), std::min(source + 2, last) };
    }
};

struct Axis
{
    std::vector<Segment> segments;
    std::vector<size_t> ends; // of every destination pixel's segments
    bool enlarges;
    double step; // source pixels to a destination pixel

    Axis(int sourceSize, int targetSize)
        : enlarges(sourceSize < targetSize)
        , step(double(sourceSize) / targetSize)
    {
        int source = 0;
        double border = 0, covered = 0;
        while (int(ends.size()) < targetSize) {
            const bool completes = border + step <= source + 1 + 0.0001;
            const double next = completes ? border + step : source + 1;
            segments.emplace_back(source, sourceSize, next - covered, completes ? next - source : 1.0);
            covered = next;
            if (completes) {
                border = next;
                ends.push_back(segments.size());
            } else {
                ++source;
            }
        }
    }

    std::span<const Segment> operator[](int target) const
    {
        const size_t begin = target > 0 ? ends[size_t(target) - 1] : 0;
        return { segments.data() + begin, ends[size_t(target)] - begin };
    }
};

template <typename Sample> constexpr double Highest = std::numeric_limits<Sample>::max();

template <typename Sample> double Cubic(const FourWeights& weights, double a, double b, double c, double d)
{
    return std::clamp(a * weights[0] + b * weights[1] + c * weights[2] + d * weights[3], 0.0, Highest<Sample>);
}

// The source rows around one vertical segment, and what a piece of a pixel is worth there.
template <typename Sample, int Channels> struct Surroundings
{
    std::array<const Sample*, 4> rows;
    const uint8_t* upperAlpha = nullptr;
    const uint8_t* lowerAlpha = nullptr;
    const Segment& vertical;

    Surroundings(const TIEBitmap& source, const TIEBitmap* alpha, const Segment& vertical)
        : vertical(vertical)
    {
        for (size_t i = 0; i < 4; ++i)
            rows[i] = source.Scanline<Sample>(vertical.pixels[i]);
        if (alpha) {
            upperAlpha = alpha->Scanline(vertical.pixels[1]);
            lowerAlpha = alpha->Scanline(vertical.pixels[2]);
        }
    }

    double At(int row, int column, int channel) const
    {
        return rows[size_t(row)][size_t(column) * Channels + size_t(channel)];
    }
};

// Value(surroundings, horizontal segment, channel) for each way of interpolating.
struct PlainPixel
{
    template <typename Sample, int Channels>
    static double Value(const Surroundings<Sample, Channels>& at, const Segment& s, int c)
    {
        return at.At(1, s.pixels[1], c);
    }
};

struct CubicAlongRow
{
    template <typename Sample, int Channels>
    static double Value(const Surroundings<Sample, Channels>& at, const Segment& s, int c)
    {
        return Cubic<Sample>(s.cubic, at.At(1, s.pixels[0], c), at.At(1, s.pixels[1], c), at.At(1, s.pixels[2], c),
            at.At(1, s.pixels[3], c));
    }
};

struct CubicAlongColumn
{
    template <typename Sample, int Channels>
    static double Value(const Surroundings<Sample, Channels>& at, const Segment& s, int c)
    {
        const int x = s.pixels[1];
        return Cubic<Sample>(at.vertical.cubic, at.At(0, x, c), at.At(1, x, c), at.At(2, x, c), at.At(3, x, c));
    }
};

struct LinearAlongRow
{
    template <typename Sample, int Channels>
    static double Value(const Surroundings<Sample, Channels>& at, const Segment& s, int c)
    {
        return (1 - s.end) * at.At(1, s.pixels[1], c) + s.end * at.At(1, s.pixels[2], c);
    }
};

struct LinearAlongColumn
{
    template <typename Sample, int Channels>
    static double Value(const Surroundings<Sample, Channels>& at, const Segment& s, int c)
    {
        const double end = at.vertical.end;
        return (1 - end) * at.At(1, s.pixels[1], c) + end * at.At(2, s.pixels[1], c);
    }
};

struct LinearBothWays
{
    template <typename Sample, int Channels>
    static double Value(const Surroundings<Sample, Channels>& at, const Segment& s, int c)
    {
        const int x = s.pixels[1], next = s.pixels[2];
        const double end = at.vertical.end;
        if (Channels == 3 && at.upperAlpha) {
            // Where the four differ in alpha, the most visible colour stands for all of them.
            const uint8_t alphas[4] = { at.upperAlpha[x], at.upperAlpha[next], at.lowerAlpha[x], at.lowerAlpha[next] };
            const uint8_t smallest = std::min({ alphas[0], alphas[1], alphas[2], alphas[3] });
            for (int i = 3; i >= 0; --i)
                if (alphas[i] > smallest)
                    return at.At(i < 2 ? 1 : 2, i % 2 ? next : x, c);
        }
        return ((1 - s.end) * at.At(1, x, c) + s.end * at.At(1, next, c)) * (1 - end)
            + ((1 - s.end) * at.At(2, x, c) + s.end * at.At(2, next, c)) * end;
    }
};

struct CubicBothWays
{ };

// Adds up the segments of one destination row after the other.
template <typename Sample, int Channels, typename Interpolation> class AreaSums
{
public:
    AreaSums(const TIEBitmap& source, const Axis& columns, const TIEBitmap* alpha)
        : fSource(source)
        , fColumns(columns)
        , fAlpha(alpha)
    { }

    void Add(const Segment& vertical, std::vector<double>& sums)
    {
        const Surroundings<Sample, Channels> surroundings(fSource, fAlpha, vertical);
        double* sum = sums.data();
        for (int x = 0; x < int(fColumns.ends.size()); ++x, sum += Channels)
            for (const Segment& horizontal : fColumns[x]) {
                const double area = horizontal.length * vertical.length;
                for (int c = 0; c < Channels; ++c)
                    sum[c] += Interpolation::Value(surroundings, horizontal, c) * area;
            }
    }

private:
    const TIEBitmap& fSource;
    const Axis& fColumns;
    const TIEBitmap* fAlpha;
};

// Cubic both ways: what the rows give is needed for several destination rows, and kept for them.
template <typename Sample, int Channels> class AreaSums<Sample, Channels, CubicBothWays>
{
public:
    AreaSums(const TIEBitmap& source, const Axis& columns, const TIEBitmap*)
        : fSource(source)
        , fColumns(columns)
    { }

    void Add(const Segment& vertical, std::vector<double>& sums)
    {
        std::array<const Sample*, 4> rows;
        for (size_t i = 0; i < 4; ++i)
            rows[i] = InterpolatedRow(vertical.pixels[i]);
        size_t at = 0;
        double* sum = sums.data();
        for (int x = 0; x < int(fColumns.ends.size()); ++x, sum += Channels)
            for (const Segment& horizontal : fColumns[x]) {
                const double area = horizontal.length * vertical.length;
                for (int c = 0; c < Channels; ++c, ++at)
                    sum[c] += Cubic<Sample>(vertical.cubic, rows[0][at], rows[1][at], rows[2][at], rows[3][at]) * area;
            }
    }

private:
    // Rounded values at the end of every horizontal segment.
    const Sample* InterpolatedRow(int y)
    {
        auto& [row, values] = fKept[size_t(y) % fKept.size()];
        if (row == y)
            return values.data();
        row = y;
        values.clear();
        const Sample* pixels = fSource.Scanline<Sample>(y);
        for (const Segment& s : fColumns.segments)
            for (int c = 0; c < Channels; ++c) {
                const auto at = [&](size_t i) { return pixels[s.pixels[i] * Channels + c]; };
                values.push_back(Sample(std::lrint(Cubic<Sample>(s.cubic, at(0), at(1), at(2), at(3)))));
            }
        return values.data();
    }

    const TIEBitmap& fSource;
    const Axis& fColumns;
    std::array<std::pair<int, std::vector<Sample>>, 4> fKept = { std::pair { -1, std::vector<Sample>() }, { -1, {} },
        { -1, {} }, { -1, {} } };
};

template <typename Sample, int Channels, typename Interpolation>
void ResampleArea(const TIEBitmap& source, TIEBitmap& target, const Axis& columns, const Axis& rows,
    const TIEBitmap* alpha, const TIEProgressEvent& onProgress)
{
    const int width = target.Width();
    const double scale = 1 / (columns.step * rows.step);
    const int64_t pixels = std::max(int64_t(source.Width()) * source.Height(), int64_t(width) * target.Height());
    const int threads = IEGlobalSettings().ImageProcThreads(pixels);
    TIEThreadPool::RunStripes(target.Height(), threads, [&](int first, int end, int stripe) {
        TProgressRec progress;
        if (stripe == 0)
            progress.OnProgress = onProgress;
        progress.Start(end - first);
        std::vector<double> sums(size_t(width) * Channels);
        AreaSums<Sample, Channels, Interpolation> segments(source, columns, alpha);
        for (int y = first; y < end; ++y) {
            std::fill(sums.begin(), sums.end(), 0);
            for (const Segment& vertical : rows[y])
                segments.Add(vertical, sums);
            Sample* out = target.Scanline<Sample>(y);
            for (const double sum : sums)
                *out++ = Sample(std::lrint(std::clamp(sum * scale, 0.0, Highest<Sample>)));
            progress.Step(y - first + 1);
        }
    });
}

template <typename Sample, int Channels>
void ResampleArea(const TIEBitmap& source, TIEBitmap& target, bool bicubic, const TIEBitmap* alpha,
    const TIEProgressEvent& onProgress)
{
    const Axis columns(source.Width(), target.Width());
    const Axis rows(source.Height(), target.Height());
    const auto run = [&]<typename Interpolation>(const Interpolation&) {
        ResampleArea<Sample, Channels, Interpolation>(source, target, columns, rows, alpha, onProgress);
    };
    if (!columns.enlarges && !rows.enlarges)
        run(PlainPixel {});
    else if (!rows.enlarges)
        bicubic ? run(CubicAlongRow {}) : run(LinearAlongRow {});
    else if (!columns.enlarges)
        bicubic ? run(CubicAlongColumn {}) : run(LinearAlongColumn {});
    else
        bicubic ? run(CubicBothWays {}) : run(LinearBothWays {});
}

} // namespace

void IEAreaResample(const TIEBitmap& source, TIEBitmap& target, bool bicubic, const TIEBitmap* sourceAlpha,
    const TIEProgressEvent& onProgress)
{
    if (source.IsEmpty() || target.IsEmpty())
        return;
    const TIEPixelFormat format = source.PixelFormat();
    source.CheckFormat_Exception({ ie8g, ie24RGB, ie32RGB, ie16g, ie48RGB }, 6060024, true);
    target.CheckFormat_Exception(format, IEBitsPerPixel(format) / IEChannelCount(format) > 8 ? 6060025 : 6060024, true);
    switch (format) {
    case ie8g:
        return ResampleArea<uint8_t, 1>(source, target, bicubic, nullptr, onProgress);
    case ie32RGB:
        return ResampleArea<uint8_t, 4>(source, target, bicubic, nullptr, onProgress);
    case ie16g:
        return ResampleArea<uint16_t, 1>(source, target, bicubic, nullptr, onProgress);
    case ie48RGB:
        return ResampleArea<uint16_t, 3>(source, target, bicubic, nullptr, onProgress);
    default:
        return ResampleArea<uint8_t, 3>(source, target, bicubic, sourceAlpha, onProgress);
    }
}
