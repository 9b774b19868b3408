// What a show makes people wait for, and what it takes over a long time.
#include "benchmarks/support/Photo.h"
#include "carrowby/main/CarrowbyForm.h"
#include "imaging/io/hub/IO.h"
#include "platform/IniStore.h"
#include "platform/SettingsFolders.h"

#include <QApplication>
#include <QTemporaryDir>

#include <benchmark/benchmark.h>

#include <unistd.h>

namespace {

// A window with a player of 1920 x 1080 and settings of its own.
struct TStage
{
    TStage()
    {
        static int count = 1;
        static char name[] = "ShowBenchmark", *arguments[] = { name, nullptr };
        qputenv("QT_QPA_PLATFORM", "offscreen");
        qputenv("XDG_CONFIG_HOME", Home.filePath("config").toUtf8());
        qputenv("XDG_DATA_HOME", Home.filePath("data").toUtf8());
        if (!qApp)
            new QApplication(count, arguments);
        CreateSettingsFolders();
        CarrowbyIni().WriteString(DefaultSection, u"Folder", Home.filePath("show"));
    }
    ~TStage() { TIniStore::FlushAll(); }

    // Hard links, a hundred in a folder. A file can have only so many.
    void Fill(int width, int height, int count)
    {
        TIEBitmap photo = MakePhoto(width, height, 4);
        QString file;
        for (int i = 0; i < count; ++i) {
            const QString folder = Home.filePath(QStringLiteral("show/Album %1").arg(i / 100));
            if (i % 100 == 0)
                QDir().mkpath(folder);
            if (i % 50000 == 0 && !TZidarUdIO(photo).SaveToFile(file = Home.filePath(QStringLiteral("%1.jpg").arg(i))))
                throw std::runtime_error("The photo could not be written");
            if (link(qPrintable(file), qPrintable(folder + QStringLiteral("/IMG_%1.jpg").arg(i))) != 0)
                throw std::runtime_error("The photo could not be linked");
        }
    }
    void Open()
    {
        SinceOpening.start();
        Form = std::make_unique<TCarrowbyForm>();
        Form->Options().AutoStartShow = true;
        Form->Options().Auto = false;
        Form->Player().setFixedSize(1920, 1080);
        QObject::connect(&Form->Player(), &TTransitionPlayer::OnComplete, [this] { ++Completed; });
        QObject::connect(&Form->Player(), &TTransitionPlayer::OnStart, [this] { LastStart = SinceOpening.elapsed(); });
        Form->Start({});
        WaitForTransition();
    }
    void WaitForTransition()
    {
        for (const int before = Completed; Completed == before;)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    void Next(int count)
    {
        for (int i = 0; i < count; ++i) {
            Form->Show().ChangeNextImage();
            WaitForTransition();
        }
    }

    QTemporaryDir Home;
    std::unique_ptr<TCarrowbyForm> Form;
    int Completed = 0;
    QElapsedTimer SinceOpening;
    qint64 LastStart = 0; // of a transition, in milliseconds since then
};

double ResidentMegabytes()
{
    QFile file("/proc/self/statm");
    return file.open(QIODevice::ReadOnly) ? file.readAll().split(' ')[1].toDouble() * getpagesize() / 1e6 : 0;
}

// From making the window to the end of the first transition.
void FirstPictureOf100000(benchmark::State& state)
{
    TStage stage;
    stage.Fill(6000, 4000, 100000);
    for (auto _ : state)
        stage.Open();
    state.counters["appears_after_ms"] = double(stage.LastStart);
}
BENCHMARK(FirstPictureOf100000)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();

// Frames are due every 30 ms, and each transition runs beside the load of a photo: for comparison one that
// fits the player, then one of 24 megapixels.
void FramesBesideLoads(benchmark::State& state)
{
    TStage stage;
    stage.Fill(int(state.range(0)), int(state.range(0)) * 2 / 3, 30);
    stage.Open();
    QElapsedTimer frame;
    std::vector<qint64> gaps;
    QObject::connect(&stage.Form->Player(), &TTransitionPlayer::OnStart, [&] { frame.start(); });
    QObject::connect(&stage.Form->Player(), &TTransitionPlayer::OnProgress, [&] { gaps.push_back(frame.restart()); });
    for (auto _ : state)
        stage.Next(20);
    state.counters["frames"] = double(gaps.size());
    state.counters["over_45_ms"] = double(std::ranges::count_if(gaps, [](qint64 gap) { return gap > 45; }));
    state.counters["longest_gap_ms"] = double(std::ranges::max(gaps));
}
BENCHMARK(FramesBesideLoads)->Arg(1620)->Arg(6000)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();

void MemoryOver5000(benchmark::State& state)
{
    TStage stage;
    stage.Fill(320, 240, 100);
    stage.Open();
    stage.Form->Options().Step = 50;
    stage.Form->Options().Delay = 1;
    stage.Next(200);
    state.counters["MB_before"] = ResidentMegabytes();
    for (auto _ : state)
        stage.Next(5000);
    state.counters["MB_after"] = ResidentMegabytes();
}
BENCHMARK(MemoryOver5000)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();

// The column of processor time tells.
void WaitingThreeSeconds(benchmark::State& state)
{
    TStage stage;
    stage.Fill(320, 240, 100);
    stage.Open();
    stage.Form->Options().Auto = true;
    QEventLoop loop;
    QTimer::singleShot(3000, &loop, &QEventLoop::quit);
    for (auto _ : state)
        loop.exec();
}
BENCHMARK(WaitingThreeSeconds)->Iterations(1)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

} // namespace
