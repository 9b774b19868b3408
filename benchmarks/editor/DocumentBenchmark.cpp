// With a 24-megapixel photo: the start, undo and redo, and the memory of a full undo list. Needs an X display.
#include "benchmarks/support/Photo.h"
#include "benchmarks/support/ProgramStart.h"
#include "editor/main/MainForm.h"

#include <QApplication>
#include <QFile>
#include <QStandardPaths>
#include <QThread>

namespace {

constexpr int Steps = 10;

double Megabytes(const QByteArray& field)
{
    QFile status("/proc/self/status");
    status.open(QIODevice::ReadOnly);
    const QByteArray text = status.readAll();
    return std::atof(text.constData() + text.indexOf(field + ':') + field.size() + 1) / 1024;
}

void PhotoOnScreen(benchmark::State& state)
{
    MeasureStart(state, "Editor", QTemporaryDir(), { 0.4, 0.5 });
}

// Each step until it is painted, with the pause of a quick hand before it.
void History(benchmark::State& state, const char* edit)
{
    int argc = 1;
    char name[] = "DocumentBenchmark";
    char* argv[] = { name, nullptr };
    QStandardPaths::setTestModeEnabled(true);
    const QApplication application(argc, argv);
    TMainForm form;
    form.show();
    form.Frame().NewDocument(MakePhoto(6000, 4000, 4));
    const auto meanOf = [&form](const char* command) {
        double sum = 0;
        for (int i = 0; i < Steps; ++i) {
            QApplication::processEvents();
            QThread::msleep(250);
            sum += Seconds([&] {
                form.Frame().Commands().Run(command);
                form.Frame().View().viewport()->repaint();
            });
        }
        return 1000 * sum / Steps;
    };
    for (auto _ : state) {
        state.counters["edit_ms"] = meanOf(edit);
        state.counters["undo_ms"] = meanOf("Undo1");
        state.counters["redo_ms"] = meanOf("Redo1");
        state.counters["resident_MB"] = Megabytes("VmRSS");
        state.counters["peak_MB"] = Megabytes("VmHWM");
    }
    state.counters["copy_ms"] = 1000 * Seconds([&form] { TIEBitmap copy = form.Frame().View().CurrentBitmap(); });
}

BENCHMARK(PhotoOnScreen)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(10);
BENCHMARK_CAPTURE(History, Negative, "Negative1")->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK_CAPTURE(History, Rotate, "RotateCW1")->Unit(benchmark::kMillisecond)->Iterations(1);

} // namespace
