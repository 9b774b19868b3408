// Changing the size and the direction of a photo of 24 megapixels. Every line gives the time of our own operation and,
// as `ratio`, its share of the time that the reference named in the line takes in the same run.
#include "benchmarks/support/Photo.h"
#include "imaging/processing/geometry/Flip.h"
#include "imaging/processing/geometry/Rotate.h"
#include "imaging/processing/resample/Resample.h"

#include <benchmark/benchmark.h>

#include <functional>

namespace {

const TIEBitmap& Photo()
{
    static const TIEBitmap photo = [] {
        TIEBitmap bitmap(6000, 4000);
        for (int y = 0; y < bitmap.Height(); ++y) {
            uint8_t* row = bitmap.Scanline(y);
            for (size_t i = 0; i < bitmap.RowLen(); ++i)
                row[i] = uint8_t((i * 7 + size_t(y) * 3) >> 5);
        }
        return bitmap;
    }();
    return photo;
}

void Compare(benchmark::State& state, const std::function<void()>& own, const std::function<void()>& reference)
{
    own();
    reference();
    double ownTime = 0, referenceTime = 0;
    for (auto _ : state) {
        const double time = Seconds(own);
        state.SetIterationTime(time);
        ownTime += time;
        referenceTime += Seconds(reference);
    }
    state.counters["ratio"] = ownTime / referenceTime;
}

void Reduce(benchmark::State& state, TResampleFilter filter)
{
    TIEBitmap target(1920, 1280);
    const QImage image = Photo().PixelsAsQImage();
    Compare(
        state, [&] { IEResampleTo(Photo(), target, filter); },
        [&] { benchmark::DoNotOptimize(image.scaled(1920, 1280, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)); });
}

void Copy()
{
    TIEBitmap copy(Photo());
    benchmark::DoNotOptimize(copy.Scanline(0));
}

void Turn(benchmark::State& state, int quarters)
{
    TIEBitmap bitmap(Photo());
    Compare(
        state, [&] { IETurnBitmap(bitmap, quarters); }, Copy);
}

void Flip(benchmark::State& state, TFlipDir direction)
{
    TIEBitmap bitmap(Photo());
    Compare(
        state, [&] { IEFlipBitmap(bitmap, direction); }, Copy);
}

void Convert(benchmark::State& state, TIEPixelFormat format)
{
    Compare(
        state,
        [&] {
            TIEBitmap converted;
            converted.SetPixelFormat(format);
            converted.CopyAndConvertFormat(Photo());
        },
        Copy);
}

} // namespace

#define COMPARED(...) BENCHMARK_CAPTURE(__VA_ARGS__)->UseManualTime()->Unit(benchmark::kMillisecond)->MinTime(0.3)

COMPARED(Reduce, FastLinear_vs_smooth_scaling, rfFastLinear);
COMPARED(Reduce, Triangle_vs_smooth_scaling, rfTriangle);
COMPARED(Reduce, Lanczos3_vs_smooth_scaling, rfLanczos3);
COMPARED(Reduce, Bicubic_vs_smooth_scaling, rfBicubic);
COMPARED(Turn, Quarter_vs_copy, 1);
COMPARED(Turn, Half_vs_copy, 2);
COMPARED(Flip, Horizontal_vs_copy, fdHorizontal);
COMPARED(Flip, Vertical_vs_copy, fdVertical);
COMPARED(Convert, Gray_vs_copy, ie8g);
COMPARED(Convert, RGBA_vs_copy, ie32RGB);
COMPARED(Convert, Deep_vs_copy, ie48RGB);
