// The mouse tools in the whole main window of 1920 x 1080, on a 24-megapixel photo. The time is that of a frame.
#include "benchmarks/support/Photo.h"
#include "editor/main/MainForm.h"
#include "tests/support/Mouse.h"

#include <QTemporaryDir>
#include <QThread>

#include <benchmark/benchmark.h>

namespace {

double Milliseconds(const std::function<void()>& work)
{
    return 1000 * Seconds([&] {
        work();
        QApplication::processEvents();
    });
}

void Use(benchmark::State& state, const TCommandNames& commands)
{
    const QTemporaryDir home;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("XDG_CONFIG_HOME", home.path().toUtf8());
    int count = 1;
    char name[] = "benchmark", *arguments[] = { name, nullptr };
    const QApplication application(count, arguments);
    static const TIEBitmap photo = MakePhoto(6000, 4000, 4);
    TMainForm form;
    form.resize(1920, 1080);
    form.show();
    TEditorFrame& frame = form.Frame();
    TZidarUdView& view = frame.NewDocument(photo).View();
    if (commands.contains("CreateLayer1"))
        view.SelectBox({ 500, 300, 3000, 2000 });
    for (const QByteArray& command : commands)
        frame.Commands().Run(command);
    QApplication::processEvents();

    const TMouse mouse { view.viewport() };
    if (commands.contains("CloneButton"))
        mouse.Click({ 600, 500 });
    QPoint at(400, 200);
    mouse.Hold({ at });
    QApplication::processEvents();
    int step = 0;
    double slowest = 0;
    for (auto _ : state) {
        at += QPoint(step++ / 25 % 2 ? -25 : 25, 3);
        slowest = std::max(slowest, Milliseconds([&] { mouse.Send(QEvent::MouseMove, at); }));
    }
    state.counters["slowest_ms"] = slowest;
    state.counters["release_ms"] = Milliseconds([&] { mouse.Release(at); });
    for (const char* command : { "Undo1", "Redo1" }) {
        QThread::sleep(1); // the hand goes to the keys
        state.counters[command] = Milliseconds([&] { frame.Commands().Run(command); });
    }
}

const bool Registered = [] {
    const TCommandNames uses[] = { { "Rectangle1" }, { "Lasso1" }, { "CreateLayer1" }, { "NewCircleLayerButton" },
        { "BlurButton" }, { "SmoothTool", "BlurButton" }, { "SharpenButton" }, { "SmudgeButton" }, { "CloneButton" } };
    for (const TCommandNames& commands : uses)
        benchmark::RegisterBenchmark(commands.first().constData(), Use, commands)
            ->Iterations(120)
            ->Unit(benchmark::kMillisecond)
            ->UseRealTime();
    return true;
}();

} // namespace
