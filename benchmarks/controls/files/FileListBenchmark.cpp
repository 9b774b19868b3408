// What a user waits for in a folder of 20,000 photos of 24 megapixels: the list, and the first screen of thumbnails,
// none of them from the disk cache. "pause" is the longest time in which the window didn't answer, in milliseconds.
#include "controls/files/list/FileList.h"

#include "imaging/io/hub/IO.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QTemporaryDir>

#include <benchmark/benchmark.h>

#include <unistd.h>

namespace {

constexpr int FileCount = 20000;
constexpr int FirstScreen = 40; // thumbnails on 1400 x 900

QApplication& Application()
{
    static int count = 1;
    static char name[] = "FileListBenchmark";
    static char* arguments[] = { name, nullptr };
    qputenv("QT_QPA_PLATFORM", "offscreen");
    static QApplication& application = *new QApplication(count, arguments); // not ended among statics
    return application;
}

// Noise, since the time goes into the bytes of a photo.
QImage MakePhoto()
{
    QImage image(6000, 4000, QImage::Format_RGB32);
    uint32_t random = 1;
    for (int y = 0; y < image.height(); ++y) {
        auto* row = reinterpret_cast<QRgb*>(image.scanLine(y));
        for (int x = 0; x < image.width(); ++x) {
            random = random * 1664525 + 1013904223;
            int noise = int(random >> 28);
            row[x] = qRgb((x / 40 + noise) & 255, (y / 30 + noise) & 255, ((x + y) / 60 + noise) & 255);
        }
    }
    return image;
}

// Hard links of one photo, with or without the small picture that cameras put into their files.
class TPhotoFolder
{
public:
    explicit TPhotoFolder(bool withExif)
    {
        TZidarUdIO io;
        io.IEBitmap()->FromQImage(MakePhoto());
        if (withExif) {
            io.Params().UpdateEXIFThumbnail(160, 120, rfBilinear, true);
            io.Params().EXIF_HasEXIFData = true;
        }
        QString photo = fFolder.filePath(QStringLiteral("photo.jpg"));
        if (!io.SaveToFile(photo))
            qFatal("no photo could be made");
        QDir().mkdir(Path());
        for (int i = 0; i < FileCount; ++i) {
            QString name = QStringLiteral("%1/IMG_%2.jpg").arg(Path()).arg(i, 5, 10, QLatin1Char('0'));
            if (link(qPrintable(photo), qPrintable(name)) != 0)
                qFatal("no link could be made");
        }
    }

    QString Path() const { return fFolder.filePath(QStringLiteral("photos")); }

private:
    QTemporaryDir fFolder;
};

// Runs the window until the condition holds; answers the longest pause in milliseconds.
double RunUntil(const std::function<bool()>& done)
{
    QElapsedTimer turn;
    qint64 longest = 0;
    while (!done()) {
        turn.start();
        QCoreApplication::processEvents();
        longest = std::max(longest, turn.nsecsElapsed());
    }
    return double(longest) / 1e6;
}

void Browse(benchmark::State& state, bool thumbnails, bool withExif)
{
    Application();
    TPhotoFolder folder(withExif);
    double pause = 0;
    for (auto _ : state) {
        TFolderBrowser browser;
        TFileList list(thumbnails ? elsThumbnail : elsReport);
        list.SetBrowser(&browser);
        list.resize(1400, 900);
        list.show();
        QCoreApplication::processEvents();
        auto firstScreenIsThere = [&] {
            for (int row = 0; row < FirstScreen; ++row)
                if (!list.Thumbnails().Find({ list.PathAt(row) }))
                    return false;
            return true;
        };
        QElapsedTimer clock;
        clock.start();
        browser.BrowseTo(folder.Path());
        pause = std::max(pause, double(clock.nsecsElapsed()) / 1e6);
        pause = std::max(pause,
            RunUntil([&] { return browser.Files().State() == fsReady && (!thumbnails || firstScreenIsThere()); }));
        list.grab();
        state.SetIterationTime(double(clock.nsecsElapsed()) / 1e9);
    }
    state.counters["pause"] = pause;
}

void ListOf20000(benchmark::State& state)
{
    Browse(state, false, true);
}
void FirstScreenOfThumbnails(benchmark::State& state)
{
    Browse(state, true, true);
}
void FirstScreenWithoutExif(benchmark::State& state)
{
    Browse(state, true, false);
}

BENCHMARK(ListOf20000)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(5);
BENCHMARK(FirstScreenOfThumbnails)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(5);
BENCHMARK(FirstScreenWithoutExif)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(5);

} // namespace
