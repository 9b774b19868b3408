// Work on the metadata of many photos, on all cores.
#include "imaging/io/hub/IO.h"
#include "platform/SideBySide.h"
#include "suite/metadata/MetadataEdit.h"
#include "viewer/batch/NameBuilder.h"
#include "viewer/info/InfoExport.h"

#include <QFile>
#include <QTemporaryDir>

#include "benchmarks/support/Photo.h"
#include <benchmark/benchmark.h>

namespace {

struct TPhotos final : TWorker
{
    explicit TPhotos(int64_t count)
    {
        TIEBitmap photo = MakePhoto(640, 480, 4);
        Paths += Folder.filePath("0.jpg");
        if (!TZidarUdIO(photo).SaveToFile(Paths[0]) || !WriteNewExifThumbnail(Paths[0]).isEmpty())
            qFatal("Can't write a photo");
        while (Paths.size() < count) {
            Paths += Folder.filePath(QString::number(Paths.size()) + ".jpg");
            QFile::copy(Paths[0], Paths.last());
        }
    }
    void Report(int, const QString&) override { }
    void Post(std::function<void()>) override { }
    bool Ask(std::function<void()>) override { return false; }

    QTemporaryDir Folder;
    QStringList Paths;
};

void NewNames(benchmark::State& state)
{
    TPhotos photos(state.range());
    for (auto _ : state)
        RunSideBySide(photos, photos.Paths.size(),
            [&](qsizetype i) { BuildNewFileName(photos.Paths.at(i), i, { "<Date & Time> <Model>" }); });
}

void Export(benchmark::State& state)
{
    TPhotos photos(state.range());
    for (auto _ : state)
        WriteImageInfoCsv(photos.Paths, photos.Folder.filePath("info.txt"), photos);
}

void Write(benchmark::State& state)
{
    TPhotos photos(state.range());
    for (auto _ : state)
        RunSideBySide(photos, photos.Paths.size(), [&](qsizetype i) {
            if (!WriteMetadata(photos.Paths.at(i), { { "Artist", "Ann" }, { "City", "Rome" } }).isEmpty())
                qFatal("Can't write metadata");
        });
}

} // namespace

BENCHMARK(NewNames)->Arg(10000)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(Export)->Arg(1000)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(Write)->Arg(1000)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
