// Batches over 24-megapixel photos. "ratio" is our time over that of vipsthumbnail or jpegtran.
#include "benchmarks/support/Photo.h"
#include "editor/batch/BatchActions.h"
#include "editor/batch/BatchRun.h"
#include "editor/main/MainForm.h"

#include <QApplication>
#include <QProcess>
#include <QSpinBox>
#include <QTemporaryDir>

#include <benchmark/benchmark.h>

namespace {

constexpr int Photos = 16;

struct TWorld
{
    TWorld()
    {
        qputenv("QT_QPA_PLATFORM", "offscreen");
        qputenv("XDG_CONFIG_HOME", Home.path().toUtf8());
        static int count = 1;
        static char name[] = "BatchBenchmark";
        static char* arguments[] = { name, nullptr };
        new QApplication(count, arguments);
        TIEBitmap photo = MakePhoto(6000, 4000, 4);
        TZidarUdIO io(photo);
        io.Params().JPEG_Quality = 92;
        for (int i = 0; i < Photos; ++i)
            if (Files += Home.filePath(QStringLiteral("%1.jpg").arg(i)); !io.SaveToFile(Files.last()))
                qFatal("Can't write the photos");
    }

    QTemporaryDir Home;
    QStringList Files;
};

const TWorld& World()
{
    static const TWorld world;
    return world;
}

void Compare(
    benchmark::State& state, const std::function<void()>& ours, const QString& tool, const QStringList& arguments)
{
    double best = 1e9, theirs = 1e9;
    for (auto _ : state) {
        const double seconds = Seconds(ours);
        state.SetIterationTime(seconds);
        best = std::min(best, seconds);
        int status = 0;
        theirs = std::min(theirs, Seconds([&] { status = QProcess::execute(tool, arguments); }));
        if (status != 0)
            return state.SkipWithError("The other program failed or isn't installed");
    }
    state.counters["ratio"] = best / theirs;
}

void ConvertTo1920Wide(benchmark::State& state)
{
    const TWorld& world = World();
    TMainForm form;
    TBatchActions actions;
    const std::unique_ptr<QWidget> panel(actions.MakePanel(baResize));
    panel->findChild<QSpinBox*>("edtWidth")->setValue(1920);
    const auto convert = [&] {
        const QTemporaryDir out;
        const TBatchOutput output = { out.path(), ".jpg", false, 1,
            [](TIOParams& params) { params.JPEG_Quality = 90; } };
        if (!RunBatch(form.Frame(), { bsFolder, world.Files, actions.StepsOf(baResize), output, {} }).Remarks.isEmpty())
            qFatal("The batch failed");
    };
    Compare(
        state, convert, "vipsthumbnail", world.Files + QStringList { "--size", "1920x", "-o", "small_%s.jpg[Q=90]" });
}
BENCHMARK(ConvertTo1920Wide)->Iterations(3)->UseManualTime()->Unit(benchmark::kMillisecond);

void TurnWithoutLoss(benchmark::State& state)
{
    const QString file = World().Files[0];
    Compare(state, [&] { JpegLosslessTransformFile(file, { iejtRotate90 }); }, "jpegtran",
        { "-copy", "all", "-rotate", "90", "-outfile", file + ".turned", file });
}
BENCHMARK(TurnWithoutLoss)->Iterations(5)->UseManualTime()->Unit(benchmark::kMillisecond);

} // namespace
