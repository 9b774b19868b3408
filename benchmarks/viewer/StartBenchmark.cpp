// From starting the program until a 24-megapixel photo stands on the screen. Needs an X display with a window manager.
#include "platform/IniStore.h"

#include <benchmark/benchmark.h>

#include <QElapsedTimer>
#include <QGuiApplication>
#include <QPixmap>
#include <QProcess>
#include <QRandomGenerator>
#include <QScreen>
#include <QTemporaryDir>

namespace {

// Red, with the noise of a real photo.
QString WritePhoto(const QString& path)
{
    QImage photo(6000, 4000, QImage::Format_RGB32);
    QRandomGenerator random(1);
    for (int y = 0; y < photo.height(); ++y) {
        auto* row = reinterpret_cast<QRgb*>(photo.scanLine(y));
        for (int x = 0; x < photo.width(); ++x)
            row[x] = qRgb(200 + int(random.generate() & 31), 16 + x / 200, 16 + y / 200);
    }
    photo.save(path, "JPEG", 90);
    return path;
}

bool IsRed(QPoint place)
{
    const QImage pixel = QGuiApplication::primaryScreen()->grabWindow(0, place.x(), place.y(), 1, 1).toImage();
    const QColor color = pixel.pixelColor(0, 0);
    return color.red() > 150 && color.green() < 100;
}

void Start(benchmark::State& state, bool fullView)
{
    int argc = 1;
    char name[] = "StartBenchmark";
    char* argv[] = { name, nullptr };
    const QGuiApplication application(argc, argv);
    const QTemporaryDir home;
    const QString photo = WritePhoto(home.filePath("photo.jpg"));
    TIniStore& options = TIniStore::ForFile(home.filePath("Torvane Viewer/Viewer.ini"));
    options.WriteBoolean(u"ViewerOptions", u"FullScreenandExitViewerWhenStartingWithImage_Checked", fullView);
    options.Flush();

    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    for (const char* folder : { "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR" })
        environment.insert(folder, home.path());
    const QSize screen = QGuiApplication::primaryScreen()->size();
    const QPoint place(fullView ? screen.width() / 2 : screen.width() * 3 / 4, screen.height() / 2);
    for (auto _ : state) {
        QProcess viewer;
        viewer.setProcessEnvironment(environment);
        QElapsedTimer clock;
        clock.start();
        viewer.start(QCoreApplication::applicationDirPath() + "/Viewer", { photo });
        while (!IsRed(place) && clock.elapsed() < 10000)
            QCoreApplication::processEvents();
        state.SetIterationTime(double(clock.nsecsElapsed()) / 1e9);
        viewer.terminate();
        viewer.waitForFinished();
        while (IsRed(place) && clock.elapsed() < 20000)
            QCoreApplication::processEvents();
    }
}

void PhotoInMainWindow(benchmark::State& state)
{
    Start(state, false);
}
void PhotoInFullView(benchmark::State& state)
{
    Start(state, true);
}

BENCHMARK(PhotoInMainWindow)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(10);
BENCHMARK(PhotoInFullView)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(10);

} // namespace
