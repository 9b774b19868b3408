// A star for all photos of a folder. "growth" is the time for each of 8,000 over that for each of 1,000: it stays at 1.
#include "benchmarks/support/Photo.h"
#include "imaging/io/hub/IO.h"
#include "suite/marks/Marks.h"

#include <QApplication>
#include <QTemporaryDir>
#include <QWidget>

#include <benchmark/benchmark.h>

namespace {

double SecondsForEach(int count)
{
    const QTemporaryDir folder;
    TIEBitmap photo = MakePhoto(320, 240, 4);
    const QString first = folder.filePath("photo.jpg");
    if (!TZidarUdIO(photo).SaveToFile(first))
        qFatal("Can't write a photo");
    QList<TFile> files;
    while (files.size() < count) {
        const QString path = folder.filePath(QStringLiteral("%1.jpg").arg(files.size()));
        QFile::copy(first, path);
        files += IEFileAt(path);
    }
    QWidget window;
    qsizetype done = -1;
    const double time = Seconds([&] {
        SetRating(&window, files, 5, [&done](const QStringList& succeeded) { done = succeeded.size(); });
        while (done < 0)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    });
    if (done != count)
        qFatal("Only %lld photos got their star", done);
    return time / count;
}

void StarForThousands(benchmark::State& state)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    static int count = 1;
    static char name[] = "MarksBenchmark", *arguments[] = { name, nullptr };
    new QApplication(count, arguments); // not ended among statics
    constexpr int Few = 1000, Many = 8000;
    double few = 1e9, many = 1e9; // the shortest, since others may keep the disk busy
    for (auto _ : state) {
        few = std::min(few, SecondsForEach(Few));
        const double time = SecondsForEach(Many);
        many = std::min(many, time);
        state.SetIterationTime(time * Many);
    }
    state.counters["growth"] = many / few;
    if (many / few > 1.5)
        state.SetLabel("too slow");
}

BENCHMARK(StarForThousands)->UseManualTime()->Iterations(3)->Unit(benchmark::kMillisecond);

} // namespace
