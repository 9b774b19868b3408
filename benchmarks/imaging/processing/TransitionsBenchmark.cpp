// A whole frame of every style. The time is that of its slowest frame along the transition, each the best of some runs.
#include "benchmarks/support/Photo.h"
#include "imaging/processing/transitions/TransitionEffects.h"

#include <benchmark/benchmark.h>

namespace {

struct TPictures
{
    QImage Start, Image, Display;

    TPictures(int width, int height)
        : Start(MakePhoto(width, height, 4).ToQImage().convertToFormat(QImage::Format_RGB32))
        , Image(Start.mirrored())
        , Display(Start.copy())
    { }
};

template <int Width, int Height, int MostMilliseconds> void TransitionFrame(benchmark::State& state)
{
    static TPictures pictures(Width, Height);
    const int style = int(state.range(0));
    double slowest = 0;
    for (auto _ : state) {
        for (int progress : { 10, 33, 50, 75, 95 }) {
            const auto draw = [&] {
                DrawTransitionFrame(pictures.Display, pictures.Start, pictures.Image, style, progress, 1);
            };
            slowest = std::max(slowest, std::min({ Seconds(draw), Seconds(draw), Seconds(draw) }));
        }
        state.SetIterationTime(slowest);
    }
    state.SetLabel(
        TransitionEffects[style - 1].Name + std::string(slowest * 1000 > MostMilliseconds ? ": too slow" : ""));
}

void EveryStyle(benchmark::internal::Benchmark* run)
{
    run->DenseRange(1, TransitionStyleCount)->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);
}

} // namespace

BENCHMARK(TransitionFrame<1920, 1080, 8>)->Apply(EveryStyle);
BENCHMARK(TransitionFrame<3840, 2160, 30>)->Apply(EveryStyle);
