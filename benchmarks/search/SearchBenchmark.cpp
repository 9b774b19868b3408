// What a user waits for in a search, over a tree of 200,000 files in 2,000 folders. "ratio" is our time over that of
// find or grep; "first", "pause" and "stop" are milliseconds: until the first result shows, the longest time in which
// the window didn't answer, and until Stop has acted.
#include "search/main/SearchFilesForm.h"

#include "imaging/io/hub/IO.h"
#include "search/options/Options.h"
#include "search/results/ResultList.h"
#include "suite/metadata/ImageRecord.h"

#include <QAbstractButton>
#include <QApplication>
#include <QProcess>
#include <QTemporaryDir>

#include <benchmark/benchmark.h>

namespace {

constexpr int Folders = 2000, FilesInFolder = 100, Photos = 10000;

void Write(const QString& path, const QByteArray& content)
{
    QFile file(path);
    if (!file.open(QIODevice::WriteOnly) || file.write(content) != content.size())
        qFatal("Can't write %s", qPrintable(path));
}

QByteArray MakePhoto(const QString& path)
{
    QImage image(160, 120, QImage::Format_RGB32);
    image.fill(Qt::gray);
    image.save(path);
    const TImageRecord record(path);
    record.Params().EXIF_HasEXIFData = true;
    record.Params().EXIF_Make = "Canon";
    QFile file(path);
    return record.IO().InjectJpegEXIF(path) && file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

struct TWorld
{
    TWorld()
    {
        qputenv("QT_QPA_PLATFORM", "offscreen");
        qputenv("XDG_CONFIG_HOME", Home.path().toUtf8());
        static int count = 1;
        static char name[] = "SearchBenchmark";
        static char* arguments[] = { name, nullptr };
        new QApplication(count, arguments);
        const QByteArray photo = MakePhoto(Home.filePath("photo.jpg"));
        const QByteArray text = QByteArray("Some words that stand in a file of text.\n").repeated(90);
        for (int folder = 0; folder < Folders; ++folder) {
            const QString path = Tree + QStringLiteral("/%1/%2/").arg(folder / 50).arg(folder % 50);
            QDir().mkpath(path);
            for (int file = 0; file < FilesInFolder; ++file) {
                const bool isPhoto = file < Photos / Folders;
                Write(path + QStringLiteral("file%1-%2.%3").arg(file).arg(folder).arg(isPhoto ? "jpg" : "txt"),
                    isPhoto ? photo : text);
            }
        }
    }

    QTemporaryDir Home;
    const QString Tree = Home.filePath("tree");
};

const QString& Tree()
{
    static const TWorld world;
    return world.Tree;
}

double Milliseconds(const std::function<void()>& work)
{
    QElapsedTimer clock;
    clock.start();
    work();
    return double(clock.nsecsElapsed()) / 1e6;
}

double TimeOf(const QString& program, const QStringList& arguments)
{
    QProcess process;
    process.setStandardOutputFile(QProcess::nullDevice());
    return Milliseconds([&] {
        process.start(program, arguments);
        process.waitForFinished();
    });
}

// Runs the window's events until `done`. The longest pause between them.
double RunUntil(const std::function<void()>& start, const std::function<bool()>& done)
{
    QEventLoop loop;
    QTimer tick;
    QElapsedTimer clock;
    qint64 pause = 0;
    QObject::connect(&tick, &QTimer::timeout, [&] {
        pause = std::max(pause, clock.restart());
        if (done())
            loop.quit();
    });
    tick.start(1);
    clock.start();
    start();
    loop.exec();
    return double(pause);
}

struct TWindow : TSearchFilesForm
{
    explicit TWindow(const QString& mask)
    {
        Options().Reset();
        Options().Names.Filename = mask;
        Options().Names.IncludeImagesOnly = false;
        Start({ Tree() });
        QCoreApplication::processEvents();
    }

    void Press(const char* button) { findChild<QAbstractButton*>(button)->click(); }

    double Find(benchmark::State& state)
    {
        QElapsedTimer clock;
        clock.start();
        qint64 first = -1;
        state.counters["pause"] = RunUntil([&] { Press("Button_Find"); },
            [&] {
                if (first < 0 && SearchResult().Count() > 0)
                    first = clock.elapsed();
                return !Busy();
            });
        state.counters["first"] = double(first);
        state.counters["found"] = SearchResult().Count();
        return double(clock.elapsed());
    }
};

void ByName(benchmark::State& state, const char* mask)
{
    const double reference = TimeOf("find", { Tree(), "-iname", mask });
    const double detailed = TimeOf("find", { Tree(), "-iname", mask, "-printf", "%p %s %T@\\n" }); // as our list
    TWindow window(mask);
    for (auto _ : state) {
        const double time = window.Find(state);
        state.counters["ratio"] = time / reference;
        state.counters["ratio with details"] = time / detailed;
    }
}

void ByContent(benchmark::State& state)
{
    const double reference = TimeOf("grep", { "-rlF", "needle", Tree() });
    TFindFile finder;
    finder.Criteria.Files.Location = Tree();
    finder.Criteria.Content.SetPhrase("needle");
    for (auto _ : state)
        state.counters["ratio"] = Milliseconds([&] { finder.Execute(); }) / reference;
}

void ByRule(benchmark::State& state)
{
    Tree();
    TWindow window("*.jpg");
    Options().Rules.AddRule();
    Options().Rules.Rows[0].Field = int(RuleFieldLabels().indexOf("Make"));
    Options().Rules.Rows[0].Value = "canon";
    for (auto _ : state)
        window.Find(state);
}

void WithAllListed(benchmark::State& state)
{
    Tree();
    TWindow window("*");
    TResultModel& results = window.SearchResult().Results();
    const auto sort = [&](TResultColumn column) {
        return RunUntil([&] { results.sort(column, Qt::AscendingOrder); }, [&] { return !results.Sorting(); });
    };
    for (auto _ : state) {
        window.Find(state);
        state.counters["pause sorting"] = sort(rcName);
        state.counters["pause selecting"] = RunUntil([&] { window.Commands().Run("SelectAll1"); }, [] { return true; });
        state.counters["pause sorting selected"] = sort(rcPath);
        state.counters["pause again"] =
            RunUntil([&] { window.Press("Button_Find"); }, [&] { return results.Count() > 0; });
        state.counters["stop"] =
            Milliseconds([&] { RunUntil([&] { window.Press("Button_Stop"); }, [&] { return !window.Busy(); }); });
    }
}

BENCHMARK_CAPTURE(ByName, few, "file7-*")->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ByName, all, "*")->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(ByContent)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(ByRule)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(WithAllListed)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
