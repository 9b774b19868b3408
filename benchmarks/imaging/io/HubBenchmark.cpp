// What browsing a folder asks of the hub for every file.
#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/registry/FileFormats.h"

#include <QTemporaryDir>

#include <benchmark/benchmark.h>

namespace {

QString Picture(int fileType)
{
    static const QTemporaryDir folder;
    const QString name = folder.filePath("picture." + IEFileFormatInfoOf(fileType)->SuitableExtension());
    if (!QFile::exists(name)) {
        TIEBitmap bitmap(2000, 1500);
        TZidarUdIO io(bitmap);
        io.Params().EXIF_HasEXIFData = true;
        io.Params().EXIF_Orientation = 1;
        if (!io.SaveToFile(name))
            qFatal("%s", qPrintable(io.Error()));
    }
    return name;
}

// 10,000 files are to take seconds.
void ReadParameters(benchmark::State& state, int fileType)
{
    const QString name = Picture(fileType);
    TZidarUdIO io;
    for (auto _ : state)
        if (!io.ParamsFromFile(name))
            state.SkipWithError("not read");
    state.counters["files/s"] = benchmark::Counter(double(state.iterations()), benchmark::Counter::kIsRate);
}
BENCHMARK_CAPTURE(ReadParameters, JPEG, ioJPEG);
BENCHMARK_CAPTURE(ReadParameters, PNG, ioPNG);
BENCHMARK_CAPTURE(ReadParameters, BMP, ioBMP);

void KnowByName(benchmark::State& state)
{
    const QString name = "/home/somebody/Pictures/2024/a longer name of a picture.JPG";
    for (auto _ : state)
        benchmark::DoNotOptimize(IsKnownImageFormat(name));
}
BENCHMARK(KnowByName);

} // namespace
