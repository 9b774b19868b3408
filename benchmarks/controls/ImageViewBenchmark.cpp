// What a paint of the image view costs on a 4K screen with an image of 100 megapixels: after a change of the zoom, and
// while it is dragged.
#include "controls/imageview/ImageView.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <QApplication>

#include <benchmark/benchmark.h>

#include <cstdlib>

namespace {

TZidarUdView& LargeImage()
{
    static int count = 1;
    static char name[] = "benchmark", *arguments[] = { name, nullptr };
    static QApplication* const application = [] {
        qputenv("QT_QPA_PLATFORM", "offscreen");
        return new QApplication(count, arguments);
    }();
    static TZidarUdView* const view = [] {
        auto* made = new TZidarUdView;
        made->resize(3840, 2160);
        made->show();
        IECheckMemory(made->CurrentBitmap().Allocate(12000, 8400));
        for (int y = 0; y < 8400; ++y) {
            TRGB* row = made->CurrentBitmap().Scanline<TRGB>(y);
            for (int x = 0; x < 12000; ++x)
                row[x] = { uint8_t(x * y >> 12), uint8_t(x / 47), uint8_t(y / 33) };
        }
        return made;
    }();
    Q_UNUSED(application)
    return *view;
}

void FirstPaint(benchmark::State& state) // includes the reduced copy
{
    TZidarUdView& view = LargeImage();
    view.SetAutoShrink(true);
    for (auto _ : state) {
        view.Update();
        benchmark::DoNotOptimize(view.Picture());
    }
}
BENCHMARK(FirstPaint)->Unit(benchmark::kMillisecond)->UseRealTime();

void Zoom(benchmark::State& state)
{
    TZidarUdView& view = LargeImage();
    view.Update();
    view.SetZoomFilter(TResampleFilter(state.range(1)));
    double zoom = double(state.range(0));
    view.SetZoom(zoom);
    view.Picture();
    for (auto _ : state) {
        view.SetZoom(zoom += 0.001);
        benchmark::DoNotOptimize(view.Picture());
    }
}
BENCHMARK(Zoom)
    ->ArgNames({ "percent", "filter" })
    ->ArgsProduct({ { 35, 70, 99, 237, 1600 }, { rfFastLinear, rfLanczos3 } })
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

void Drag(benchmark::State& state)
{
    TZidarUdView& view = LargeImage();
    view.SetZoomFilter(rfFastLinear);
    view.SetZoom(double(state.range(0)));
    int step = 30;
    for (auto _ : state) {
        const QPointF before = view.ToImage({});
        view.ScrollBy(step, step / 2);
        if (view.ToImage({}) == before)
            step = -step;
        benchmark::DoNotOptimize(view.Picture());
    }
}
BENCHMARK(Drag)->ArgName("percent")->Arg(70)->Arg(100)->Arg(237)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace
