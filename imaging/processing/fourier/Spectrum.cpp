#include "imaging/processing/fourier/Spectrum.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/fourier/LineTransform.h"
#include "imaging/processing/pixels/Stages.h"

#include <cmath>
#include <unistd.h>

namespace {

constexpr int Lanes = TIEComplexLanes::Count;
constexpr int RowGap = 3 * Lanes; // rows a power of two apart would push each other out of the cache

// The system promises more memory than it has, and ends the program that then uses it.
int CheckedRowLength(int side, size_t spectra)
{
    const double bytes = double(spectra) * 2 * sizeof(float) * side * side;
    IECheckMemory(bytes < 0.75 * double(sysconf(_SC_PHYS_PAGES)) * double(sysconf(_SC_PAGESIZE)));
    return 2 * side + RowGap;
}

// `work(line, first, count)` for each bundle of the lines `first` to `end`, with room for one line. The count of a
// whole bundle comes as a constant, whose loops the compiler turns into a few vector moves.
template <typename Work> void ForBundles(int side, int first, int end, const TIEProgressEvent& onProgress, Work work)
{
    const TIEArea bundles = { 0, 0, side * Lanes, (end - first + Lanes - 1) / Lanes };
    IEForStripes(bundles, onProgress, [&](int firstBundle, int endBundle, const TIERowDone& bundleDone) {
        std::vector<TIEComplexLanes> line(static_cast<size_t>(side));
        for (int bundle = firstBundle; bundle < endBundle; ++bundle) {
            const int start = first + bundle * Lanes;
            if (end - start >= Lanes)
                IERunVectorised([&] { work(line.data(), start, std::integral_constant<size_t, Lanes>()); });
            else
                work(line.data(), start, size_t(end - start));
            bundleDone(bundle);
        }
    });
}

void TransformRows(const TIESpectrum& from, TIESpectrum& to, int first, int end, const TIELineTransform& transform,
    const TIEProgressEvent& onProgress)
{
    const int side = from.Side();
    ForBundles(side, first, end, onProgress, [&, side](TIEComplexLanes* line, int top, auto rows) {
        for (int x = 0; x < side; ++x) {
            for (size_t row = 0; row < rows; ++row) {
                line[x].Real[row] = from.Reals(top + int(row))[x];
                line[x].Imag[row] = from.Imaginaries(top + int(row))[x];
            }
        }
        transform.Run(line);
        const float scale = transform.Scale();
        for (int x = 0; x < side; ++x) {
            const TIEComplexLanes& value = line[transform.PlaceOf(x)];
            for (size_t row = 0; row < rows; ++row) {
                to.Reals(top + int(row))[x] = value.Real[row] * scale;
                to.Imaginaries(top + int(row))[x] = value.Imag[row] * scale;
            }
        }
    });
}

// `store(real, imaginary, to the real, to the imaginary)` gets each result.
template <typename Store>
void TransformColumns(
    TIESpectrum& spectrum, const TIELineTransform& transform, const TIEProgressEvent& onProgress, Store store)
{
    constexpr int RowsAhead = 16;
    const int side = spectrum.Side();
    ForBundles(side, 0, side, onProgress, [&, side](TIEComplexLanes* line, int left, auto columns) {
        const auto prefetch = [&](int y) {
            __builtin_prefetch(spectrum.Reals(std::min(y + RowsAhead, side - 1)) + left);
            __builtin_prefetch(spectrum.Imaginaries(std::min(y + RowsAhead, side - 1)) + left);
        };
        for (int y = 0; y < side; ++y) {
            prefetch(y);
            std::copy_n(spectrum.Reals(y) + left, size_t(columns), line[y].Real.begin());
            std::copy_n(spectrum.Imaginaries(y) + left, size_t(columns), line[y].Imag.begin());
        }
        transform.Run(line);
        const float scale = transform.Scale();
        for (int y = 0; y < side; ++y) {
            prefetch(y);
            const TIEComplexLanes value = line[transform.PlaceOf(y)];
            float *reals = spectrum.Reals(y) + left, *imaginaries = spectrum.Imaginaries(y) + left;
            for (size_t lane = 0; lane < columns; ++lane)
                store(value.Real[lane] * scale, value.Imag[lane] * scale, reals[lane], imaginaries[lane]);
        }
    });
}

// Every other level is negated, which moves frequency zero to the middle.
template <typename LevelOf> void Fill(TIESpectrum& spectrum, const TIEBitmap& image, LevelOf levelOf)
{
    const int width = image.Width(), side = spectrum.Side();
    const QPoint origin = spectrum.OriginOf(image);
    IEForRows({ 0, 0, side, side }, {}, [&](int y) {
        std::fill_n(spectrum.Reals(y), 2 * side, 0.f);
        if (y < origin.y() || y >= origin.y() + image.Height())
            return;
        IERunVectorised([=, pixels = image.Scanline<TRGB>(y - origin.y()), values = spectrum.Reals(y) + origin.x()] {
            for (int x = 0; x < width; ++x)
                values[x] = float(levelOf(pixels[x]) * (1 - 2 * ((origin.x() + x + y) & 1))) / 255;
        });
    });
}

// The least and the greatest real part.
std::pair<float, float> RangeOf(const TIESpectrum& frame)
{
    const int side = frame.Side();
    std::vector<float> lows(size_t(side), HUGE_VALF), highs(size_t(side), -HUGE_VALF);
    ForBundles(side, 0, side, {}, [&](TIEComplexLanes*, int top, auto rows) {
        std::vector<float> low(lows.size(), HUGE_VALF), high(lows.size(), -HUGE_VALF);
        for (int y = top; y < top + int(rows); ++y) {
            const float* row = frame.Reals(y);
            for (size_t x = 0; x < low.size(); ++x) {
                low[x] = row[x] < low[x] ? row[x] : low[x];
                high[x] = row[x] > high[x] ? row[x] : high[x];
            }
        }
        lows[size_t(top)] = std::ranges::min(low);
        highs[size_t(top)] = std::ranges::max(high);
    });
    return { std::ranges::min(lows), std::ranges::max(highs) };
}

// `valueOf(real part)` from `lowest` to `highest` becomes a level.
template <typename ValueOf>
void Stretch(
    const TIESpectrum& frame, float lowest, float highest, TIEBitmap& bitmap, TIESpectrumOf channel, ValueOf valueOf)
{
    const QPoint origin = frame.OriginOf(bitmap);
    const double scale = highest > lowest ? 255 / (double(highest) - lowest) : 0;
    IEForRows(TIEArea::Of(bitmap), {}, [&](int y) {
        uint8_t* pixel = bitmap.Scanline(y);
        for (const float real : std::span(frame.Reals(origin.y() + y) + origin.x(), size_t(bitmap.Width()))) {
            const uint8_t level = IELimit255(IETrunc((double(valueOf(real)) - lowest) * scale));
            if (channel == TIESpectrumOf::Gray)
                pixel[0] = pixel[1] = pixel[2] = level;
            else
                pixel[int(channel)] = level;
            pixel += 3;
        }
    });
}

} // namespace

TIESpectrum::TIESpectrum(int side, size_t count)
    : fValues(CheckedRowLength(side, count), side)
{ }

QPoint TIESpectrum::OriginOf(const TIEBitmap& image) const
{
    return { (Side() - image.Width()) / 2, (Side() - image.Height()) / 2 };
}

void TIESpectrum::Transform(const TIEBitmap& image, TIESpectrumOf channel, const TIEProgressEvent& onProgress)
{
    if (channel == TIESpectrumOf::Gray)
        Fill(*this, image, TIEGrayWeights());
    else
        Fill(*this, image,
            [channel](const TRGB& color) { return reinterpret_cast<const uint8_t*>(&color)[int(channel)]; });
    const TIELineTransform forward(Side(), TIELineTransform::Forward);
    const int top = OriginOf(image).y();
    TIEStages stages(onProgress);
    TransformRows(*this, *this, top, top + image.Height(), forward, stages.Between(0, 40));
    TransformColumns(
        *this, forward, stages.Between(40, 100), [](float real, float imaginary, float& toReal, float& toImaginary) {
            toReal = real;
            toImaginary = imaginary;
        });
}

void TIESpectrum::TransformBack(
    TIEBitmap& image, TIESpectrumOf channel, TIESpectrum& scratch, const TIEProgressEvent& onProgress) const
{
    const TIELineTransform inverse(Side(), TIELineTransform::Inverse);
    TIEStages stages(onProgress);
    TransformRows(*this, scratch, 0, Side(), inverse, stages.Between(0, 50));
    TransformColumns(scratch, inverse, stages.Between(50, 100),
        [](float real, float imaginary, float& square, float&) { square = real * real + imaginary * imaginary; });
    constexpr float Half = 0.5f / 255; // to round
    Stretch(scratch, 0, 1, image, channel, [](float square) { return std::sqrt(square) + Half; });
}

void TIESpectrum::DrawMagnitudes(TIEBitmap& picture, TIESpectrumOf channel, TIESpectrum& scratch) const
{
    constexpr float AsGoodAsZero = 0.00001f;
    IEForRows({ 0, 0, Side(), Side() }, {}, [&](int y) {
        std::transform(Reals(y), Reals(y) + Side(), Imaginaries(y), scratch.Reals(y), [](float real, float imaginary) {
            const float square = real * real + imaginary * imaginary;
            return square > 0 ? std::log(square) / 4 : 0;
        });
    });
    const auto [lowest, highest] = RangeOf(scratch);
    const bool fromZero = lowest < highest && std::abs(lowest) <= AsGoodAsZero;
    Stretch(scratch, fromZero ? 0 : lowest, highest, picture, channel, std::identity());
}
