// A PNG photo of 24 megapixels, as libvips writes it: "ratio" is our time over that of libvips without the start of its
// program, "processor" the same for the time of all processors together, which others on the machine disturb less.
#include "benchmarks/support/Photo.h"
#include "controls/files/thumbnails/ThumbnailSource.h"
#include "imaging/io/hub/IO.h"

#include <QGuiApplication>
#include <QProcess>
#include <QTemporaryDir>

#include <benchmark/benchmark.h>

#include <sys/resource.h>

namespace {

struct TTimes
{
    double Clock = 1e9, Processor = 1e9;

    void TakeBest(int who, const std::function<void()>& work)
    {
        const double before = ProcessorOf(who);
        Clock = std::min(Clock, Seconds(work));
        Processor = std::min(Processor, ProcessorOf(who) - before);
    }

private:
    static double ProcessorOf(int who)
    {
        rusage used = {};
        getrusage(who, &used);
        const auto seconds = [](const timeval& time) { return double(time.tv_sec) + double(time.tv_usec) / 1e6; };
        return seconds(used.ru_utime) + seconds(used.ru_stime);
    }
};

struct TWorld
{
    TWorld()
    {
        qputenv("QT_QPA_PLATFORM", "offscreen");
        static int count = 1;
        static char name[] = "PngPhotoBenchmark", *arguments[] = { name, nullptr };
        new QGuiApplication(count, arguments);
        for (const auto& [file, width, height] : { std::tuple("photo", 6000, 4000), { "dot", 8, 8 } }) {
            TIEBitmap picture = MakePhoto(width, height, 4);
            const QString path = Path(file);
            if (!TZidarUdIO(picture).SaveToFile(path + ".ppm"))
                qFatal("Can't write %s", qPrintable(path));
            QProcess::execute("vips", { "copy", path + ".ppm", path + ".v" });
            QProcess::execute("vips", { "copy", path + ".v", path + ".png" });
        }
    }
    QString Path(const char* file) const { return Home.filePath(file); }

    const QTemporaryDir Home;
};

const TWorld& World()
{
    static const TWorld world;
    return world;
}

// `arguments` are those for a photo called "photo". All take turns, so that they meet the same machine.
void Compare(benchmark::State& state, double mostRatio, const std::function<void()>& ours, const QString& tool,
    const QStringList& arguments)
{
    TTimes own, theirs, start;
    const auto run = [&](const QString& file) {
        QStringList names = arguments;
        if (QProcess::execute(tool, names.replaceInStrings("photo", World().Path(qPrintable(file)))) != 0)
            qFatal("%s failed or isn't installed", qPrintable(tool));
    };
    for (auto _ : state) {
        own.TakeBest(RUSAGE_SELF, ours);
        theirs.TakeBest(RUSAGE_CHILDREN, [&] { run("photo"); });
        start.TakeBest(RUSAGE_CHILDREN, [&] { run("dot"); });
    }
    const double ratio = own.Clock / (theirs.Clock - start.Clock);
    state.counters["ms"] = own.Clock * 1000;
    state.counters["ratio"] = ratio;
    state.counters["processor"] = own.Processor / (theirs.Processor - start.Processor);
    if (ratio > mostRatio)
        state.SetLabel("too slow");
}

void Thumbnail(benchmark::State& state)
{
    const auto make = [] {
        const std::atomic<bool> never = false;
        if (ReadThumbnail({ World().Path("photo.png"), { 256, 256 } }, never).Image.width() != 256)
            qFatal("There is no thumbnail");
    };
    Compare(state, 1.0 / 2, make, "vipsthumbnail", { "photo.png", "--size", "256", "-o", "photo.jpg" });
}
BENCHMARK(Thumbnail)->Iterations(9)->Unit(benchmark::kMillisecond);

void Reading(benchmark::State& state)
{
    const auto read = [] { benchmark::DoNotOptimize(TZidarUdIO().LoadFromFile(World().Path("photo.png"))); };
    Compare(state, 1.0 / 2, read, "vips", { "copy", "photo.png", "photo-read.v" });
}
BENCHMARK(Reading)->Iterations(9)->Unit(benchmark::kMillisecond);

void Saving(benchmark::State& state)
{
    TZidarUdIO io;
    io.LoadFromFile(World().Path("photo.png"));
    io.Params().PNG_Filter = ioPNG_FILTER_ALL;
    const auto save = [&] {
        if (!io.SaveToFile(World().Path("photo-own.png")))
            qFatal("%s", qPrintable(io.Error()));
    };
    Compare(state, 1.0 / 3, save, "vips", { "copy", "photo.v", "photo-saved.png" });
}
BENCHMARK(Saving)->Iterations(9)->Unit(benchmark::kMillisecond);

} // namespace
