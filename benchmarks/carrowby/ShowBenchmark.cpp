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

    // Further names of one file, a hundred in a folder.
    void Fill(int width, int height, int count)
    {
        TIEBitmap photo = MakePhoto(width, height, 4);
        if (!TZidarUdIO(photo).SaveToFile(Home.filePath("photo.jpg")))
            throw std::runtime_error("The photo could not be written");
        for (int i = 0; i < count; ++i) {
            const QString folder = Home.filePath(QStringLiteral("show/Album %1").arg(i / 100));
            if (i % 100 == 0)
                QDir().mkpath(folder);
            QFile::link(Home.filePath("photo.jpg"), folder + QStringLiteral("/IMG_%1.jpg").arg(i));
        }
    }
    void Open()
    {
        Form = std::make_unique<TCarrowbyForm>();
        Form->Options().AutoStartShow = true;
        Form->Options().Auto = false;
        Form->Player().setFixedSize(1920, 1080);
        QObject::connect(&Form->Player(), &TTransitionPlayer::OnComplete, [this] { ++Completed; });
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
}
BENCHMARK(FirstPictureOf100000)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();

// Frames are due every 30 ms, and each transition runs beside the load of a photo of 24 megapixels.
void FramesBesideLoads(benchmark::State& state)
{
    TStage stage;
    stage.Fill(6000, 4000, 30);
    stage.Open();
    QElapsedTimer frame;
    qint64 longest = 0;
    QObject::connect(&stage.Form->Player(), &TTransitionPlayer::OnStart, [&] { frame.start(); });
    QObject::connect(
        &stage.Form->Player(), &TTransitionPlayer::OnProgress, [&] { longest = std::max(longest, frame.restart()); });
    for (auto _ : state)
        stage.Next(20);
    state.counters["longest_gap_ms"] = double(longest);
}
BENCHMARK(FramesBesideLoads)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();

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
