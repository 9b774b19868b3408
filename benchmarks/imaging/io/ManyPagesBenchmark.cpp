// A document of which one page was changed: how much work it is to save, beside what the library's own program needs to
// copy it. Both in seconds of processor time, which doesn't depend on what else runs.
#include "imaging/io/hub/IO.h"
#include "imaging/io/multiframe/MultiFrameIO.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <QProcess>
#include <QTemporaryDir>

#include <benchmark/benchmark.h>

#include <future>
#include <sys/resource.h>

namespace {

double Worked(int who)
{
    rusage usage = {};
    getrusage(who, &usage);
    const auto seconds = [](const timeval& time) { return double(time.tv_sec) + double(time.tv_usec) / 1e6; };
    return seconds(usage.ru_utime) + seconds(usage.ru_stime);
}

QString WritePage(const QString& path)
{
    TIEBitmap page;
    IECheckMemory(page.Allocate(500, 700, ie24RGB, clWhite));
    for (int y = 100; y < 650; y += 30)
        for (int x = 80; x < 420; x += 12 + (x + y) % 11)
            page.FillRect(x, y, x + 8, y + 16, TColor((x * 7919 + y * 104729) & 0x7f7f7f));
    TZidarUdIO io(page);
    io.Params().TIFF_Compression = ioTIFF_LZW;
    return io.SaveToFile(path) ? path : QString();
}

void SaveChangedDocument(benchmark::State& state)
{
    const QTemporaryDir folder;
    const QString source = folder.filePath("a.tif");
    const QStringList pages(state.range(0), WritePage(folder.filePath("page.tif")));
    QProcess::execute("tiffcp", QStringList { "-c", "lzw" } + pages + QStringList { source });
    const double before = Worked(RUSAGE_CHILDREN);
    QProcess::execute("tiffcp", { "-c", "lzw", source, folder.filePath("copy.tif") });
    const double reference = Worked(RUSAGE_CHILDREN) - before;
    for (auto _ : state) {
        TZidarUdMIO io;
        io.KeepsFiles = true;
        if (!io.LoadFromFileAuto(source))
            return state.SkipWithError("not read");
        io.IEMBitmap()->Frame(0).Bitmap->Fill(clBlack);
        const double start = Worked(RUSAGE_SELF);
        // As in a window, beside its thread.
        const bool isSaved =
            std::async(std::launch::async, [&] { return io.SaveToFile(folder.filePath("b.tif")); }).get();
        const double own = Worked(RUSAGE_SELF) - start;
        state.SetIterationTime(own);
        state.counters["reference"] = reference;
        state.counters["ratio"] = own / reference;
        if (!isSaved)
            state.SkipWithError("not saved");
    }
}
BENCHMARK(SaveChangedDocument)
    ->RangeMultiplier(10)
    ->Range(10, 10'000)
    ->Iterations(1)
    ->UseManualTime()
    ->Unit(benchmark::kSecond);

} // namespace
