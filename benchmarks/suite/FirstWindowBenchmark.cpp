// From starting each program until its window is painted. Needs an X display with a window manager and a dark desktop.
#include <benchmark/benchmark.h>

#include <QElapsedTimer>
#include <QGuiApplication>
#include <QPixmap>
#include <QProcess>
#include <QScreen>
#include <QTemporaryDir>

namespace {

// In the middle of the screen, or at its right side.
bool WindowIsSeen()
{
    constexpr int MoreThanTitleBars = 100;
    QScreen& screen = *QGuiApplication::primaryScreen();
    int light = 0;
    for (const int percent : { 50, 90 }) {
        const QImage column =
            screen.grabWindow(0, screen.size().width() * percent / 100, 0, 1, screen.size().height()).toImage();
        for (int y = 0; y < column.height(); ++y)
            light += qGray(column.pixel(0, y)) > 100;
    }
    return light > MoreThanTitleBars;
}

void FirstWindow(benchmark::State& state, const char* program)
{
    int argc = 1;
    char name[] = "FirstWindowBenchmark";
    char* argv[] = { name, nullptr };
    const QGuiApplication application(argc, argv);
    const QTemporaryDir home;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    for (const char* folder : { "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR" })
        environment.insert(folder, home.path());
    for (auto _ : state) {
        QElapsedTimer clock;
        for (clock.start(); WindowIsSeen();)
            if (clock.hasExpired(10000))
                return state.SkipWithError("The desktop isn't dark");
        QProcess process;
        process.setProcessEnvironment(environment);
        process.start(QCoreApplication::applicationDirPath() + '/' + program, {});
        for (clock.start(); !WindowIsSeen() && !clock.hasExpired(10000);)
            QCoreApplication::processEvents();
        state.SetIterationTime(double(clock.nsecsElapsed()) / 1e9);
        process.kill();
        process.waitForFinished();
    }
}

[[maybe_unused]] const bool Registered = [] {
    for (const char* program : { "Viewer", "Editor", "Carrowby", "PanoptraViewer", "Search", "Kestrane" })
        benchmark::RegisterBenchmark(program, FirstWindow, program)
            ->UseManualTime()
            ->Unit(benchmark::kMillisecond)
            ->Iterations(10);
    return true;
}();

} // namespace
