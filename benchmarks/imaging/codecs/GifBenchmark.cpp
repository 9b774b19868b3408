// Showing all frames of an animation in turn. "linear" is what a frame takes among 200 for each second that it takes
// among 20: 1 when the time grows with the count of frames only.
#include "imaging/io/hub/IO.h"

#include <QTemporaryDir>

#include <benchmark/benchmark.h>

#include <chrono>

namespace {

QString Animation(const QTemporaryDir& folder, int frames)
{
    const QString path = folder.filePath(QString("%1.gif").arg(frames));
    for (int i = 0; i < frames; ++i) {
        TIEBitmap picture(320, 240);
        for (int y = 0; y < 240; ++y)
            for (int x = 0; x < 320; ++x)
                picture.Scanline<TRGB>(y)[x] = { uint8_t(x / 8 * 6), uint8_t((y + i) / 40 * 40), 0 };
        TZidarUdIO io(picture);
        io.Params().ImageIndex = i;
        if (i == 0 ? !io.SaveToFile(path) : io.InsertToFileGIF(path) == 0)
            qFatal("%s", qPrintable(io.Error()));
    }
    return path;
}

double SecondsForAFrame(const QString& path, int frames)
{
    const auto begin = std::chrono::steady_clock::now();
    TZidarUdIO io;
    for (int i = 0; i < frames; ++i) {
        io.Params().ImageIndex = i;
        benchmark::DoNotOptimize(io.LoadFromFile(path));
    }
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count() / frames;
}

void Playing(benchmark::State& state)
{
    const QTemporaryDir folder;
    const QString shortOne = Animation(folder, 20), longOne = Animation(folder, 200);
    double fewFrames = 1e9, manyFrames = 1e9;
    for (auto _ : state) {
        manyFrames = std::min(manyFrames, SecondsForAFrame(longOne, 200));
        fewFrames = std::min(fewFrames, SecondsForAFrame(shortOne, 20));
    }
    state.counters["linear"] = manyFrames / fewFrames;
    state.counters["frames/s"] = 1 / manyFrames;
}
BENCHMARK(Playing)->Iterations(5)->Unit(benchmark::kMillisecond);

} // namespace
