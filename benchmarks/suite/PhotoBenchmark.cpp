// Looking at photos of 24 megapixels: the step to the next one, fitted and at 100 %, the way from a fitted photo to its
// own pixels, and thumbnails. "ratio" is the time over that in which all of the file is decoded, "best" milliseconds;
// both take the shortest times, since others may keep the processor busy.
#include "benchmarks/support/Photo.h"
#include "controls/files/thumbnails/ThumbnailSource.h"
#include "imaging/io/hub/IO.h"
#include "suite/picture/PictureView.h"

#include <QApplication>
#include <QTemporaryDir>
#include <QThread>

#include <benchmark/benchmark.h>

namespace {

constexpr int Width = 6000, Height = 4000;

struct TWorld
{
    TWorld()
    {
        qputenv("QT_QPA_PLATFORM", "offscreen");
        static int count = 1;
        static char name[] = "PhotoBenchmark", *arguments[] = { name, nullptr };
        new QApplication(count, arguments);
        TIEBitmap photo = MakePhoto(Width, Height, 4);
        for (int y = 0; y < Height; ++y) // lines that only its own pixels show
            for (int x = 0; x < Width; x += 2)
                photo.Scanline<TRGB>(y)[x].g = 255;
        TZidarUdIO io(photo);
        for (const char* file : { "a.jpg", "b.jpg", "a.png", "a.tif", "a.bmp" })
            if (!io.SaveToFile(Path(file)))
                qFatal("Can't write %s", file);
    }
    QString Path(const char* file) const { return Home.filePath(file); }
    double Reference(const char* file) const
    {
        TZidarUdIO io;
        return Seconds([&] { benchmark::DoNotOptimize(io.LoadFromFile(Path(file))); });
    }

    const QTemporaryDir Home;
};

const TWorld& World()
{
    static const TWorld world;
    return world;
}

struct TShown
{
    TShown()
    {
        View.resize(1920, 1080);
        View.show();
    }
    TPictureWish Wish(const char* file) const { return { World().Path(file), View.ClientSize() }; }
    bool IsSharp()
    {
        const QImage shown = View.Picture();
        int contrast = 0;
        for (int x = 900; x < 1000; ++x)
            contrast += std::abs(qGreen(shown.pixel(x, 500)) - qGreen(shown.pixel(x + 1, 500)));
        return contrast > 100 * 40;
    }

    const TPictureOptions Options;
    TPictureView View { Options };
};

template <typename Prepare, typename Work>
void Measure(benchmark::State& state, const char* file, const Prepare& prepare, const Work& work)
{
    World();
    double reference = 1e9, own = 1e9;
    for (auto _ : state) {
        reference = std::min(reference, World().Reference(file));
        prepare();
        const double seconds = Seconds(work);
        own = std::min(own, seconds);
        state.SetIterationTime(seconds);
    }
    state.counters["best"] = own * 1000;
    state.counters["ratio"] = own / reference;
}

void Step(benchmark::State& state)
{
    World();
    TShown shown;
    const char *now = "a.jpg", *next = "b.jpg";
    shown.View.Load(shown.Wish(now));
    const auto wait = [&] {
        if (state.range(0))
            shown.View.SetZoom(100);
        shown.View.Picture();
        PictureLoader().LookAhead(state.range(0) ? shown.View.Look() : TPhotoLook());
        PictureLoader().DecodeAhead({ shown.Wish(next) });
        QThread::usleep(ulong(5e6 * World().Reference(now))); // while the user looks
        QCoreApplication::processEvents();
    };
    Measure(state, "a.jpg", wait, [&] {
        shown.View.Load(shown.Wish(next));
        if (state.range(0))
            shown.View.SetZoom(100);
        shown.View.Picture();
        while (state.range(0) && !shown.IsSharp())
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        std::swap(now, next);
    });
}
BENCHMARK(Step)->ArgName("at100")->Arg(0)->Arg(1)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(20);

void ZoomTo100(benchmark::State& state)
{
    World();
    TShown shown;
    const auto fit = [&] {
        shown.View.ShowNothing();
        shown.View.Load(shown.Wish("a.jpg"));
        shown.View.Picture();
    };
    Measure(state, "a.jpg", fit, [&] {
        shown.View.SetZoom(100);
        while (!shown.IsSharp())
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    });
}
BENCHMARK(ZoomTo100)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(20);

void Thumbnail(benchmark::State& state, const char* file)
{
    Measure(
        state, file, [] {},
        [&] {
            const std::atomic<bool> never = false;
            if (ReadThumbnail({ World().Path(file), { 256, 256 } }, never).Image.width() != 256)
                state.SkipWithError("There is no thumbnail.");
        });
}
BENCHMARK_CAPTURE(Thumbnail, png, "a.png")->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(5);
BENCHMARK_CAPTURE(Thumbnail, tiff, "a.tif")->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(5);
BENCHMARK_CAPTURE(Thumbnail, bmp, "a.bmp")->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(5);

} // namespace
